#pragma once

#include <optional>
#include <string>

#include "app/core/list/custom_list_ui.h"
#include "app/screens/quizzes/browse/announcement_carousel.h"

namespace quorli {

class ChatQuizUI;
class QuizChooseUI;

struct QuizTypeItem : ItemInfo {
  std::string type_id;  // empty for the activities
  std::string name;
  int position = 0;
};

// The first page of the quiz section: announcements, and a card for each type of quiz.
class QuizTypeUI final : public CustomListUI<QuizTypeItem> {
 public:
  // The numbers are the server's. Only knowledge has announcements and activities.
  enum class Mode { kKnowledge = 0, kLessons = 1 };
  void SetMode(Mode mode) { mode_ = mode; }

  const char* GetClassName() const override { return "QuizTypeUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void Update(float seconds) override;

 private:
  CallHandle Fetch();
  void FillItems() override;
  void AddCard(std::string type_id, std::string name);
  void DrawItem(QuizTypeItem& item, const ItemPainter& painter) override;
  void OnItemClick(QuizTypeItem& item, int part) override;
  void OpenAnnounced(const QuizAnnouncement& announcement);

  // The figure and the name change sides from card to card.
  struct Arrangement {
    KW_Control* figure;
    KW_Label* name;
  };

  Mode mode_ = Mode::kKnowledge;
  KW_Control* card_ = nullptr;
  Arrangement arrangements_[2] = {};
  std::optional<AnnouncementCarousel> carousel_;
  LazyScreen<QuizChooseUI> banks_{*this};
  LazyScreen<ChatQuizUI> quiz_{*this};
};

}  // namespace quorli
