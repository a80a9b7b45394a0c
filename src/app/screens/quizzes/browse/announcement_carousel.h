#pragma once

#include <functional>
#include <vector>

#include "app/backend/records/quiz.h"
#include "app/core/list/sideways_pager.h"

namespace quorli {

class CustomUI;
class KW_Button;
class KW_Control;
class KW_Label;

// The announcements of the quiz section, one at a time. They turn by themselves, by a swipe and by
// the wheel, and a tap follows the link. Made in BindControls.
class AnnouncementCarousel {
 public:
  explicit AnnouncementCarousel(CustomUI& screen);

  // Without any, the carousel is hidden and has no height.
  void SetAnnouncements(std::vector<RefPtr<QuizAnnouncement>> announcements);
  int GetHeight() const;
  void MoveTo(int top);

  std::function<void(const QuizAnnouncement&)> on_tap;

 private:
  void BindPointer();
  void OnRelease();
  void Update(float seconds);
  void LoadPictures();
  void DrawCard(int index);

  KW_Control& panel_;
  KW_Control& picture_;
  KW_Control& plate_;
  KW_Label& title_;
  KW_Label& second_line_;
  KW_Button& page_number_;
  std::vector<RefPtr<QuizAnnouncement>> announcements_;
  SidewaysPager pager_;
  int press_x_ = 0;
  bool is_tap_ = false;
  float seconds_to_turn_ = 0;
};

}  // namespace quorli
