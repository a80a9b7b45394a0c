#pragma once

#include <deque>
#include <vector>

#include "app/backend/records/quiz.h"
#include "app/core/list/sideways_pager.h"
#include "app/core/screen/custom_ui.h"
#include "app/screens/chat/compose/channel_picker.h"
#include "app/screens/study_cards/card_wallpaper.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

class KW_HTMLViewer;
class KW_Label;

// A deck, page by page, in the whole window. A swipe turns the page; a long page scrolls.
class StudyCardViewUI final : public CustomUI {
 public:
  // At least one.
  void SetPages(const std::vector<RefPtr<StudyCardContentList>>& cards);
  int page() const { return pager_.page(); }
  bool HasReachedEnd() const { return has_reached_end_; }

  const char* GetClassName() const override { return "StudyCardViewUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;

 private:
  struct Page {
    RefPtr<StudyCardContentList> card;
    CardWallpaper wallpaper;
    HTMLDocument title;
    HTMLDocument content;
    int title_height = 0;
    int content_height = 0;
  };
  // The first direction in which the pointer leaves the tap slop takes the gesture.
  enum class Gesture { kNone, kUndecided, kTurn, kScroll };

  void LayOutPages();
  // How far the picture of a wide card reaches into the title, which then begins lower.
  int GetPictureOverlap(const Page& page) const;
  int GetTitleGrowth(const Page& page) const;
  int GetOverflow(const Page& page) const;
  void OnPageChanged();
  void DrawPage(int index);

  void BindInput();
  void OnMove(Point point);
  void OnRelease(Point point);
  void OpenLinkAt(Point point);
  bool OnKey(KeyCode key);
  void Share();

  KW_Control* panel_ = nullptr;
  KW_HTMLViewer* title_ = nullptr;
  KW_HTMLViewer* content_ = nullptr;
  KW_Control* ornament_ = nullptr;
  KW_Label* page_label_ = nullptr;
  KW_Scrollbar* scroll_bar_ = nullptr;

  std::deque<Page> pages_;
  SidewaysPager pager_;
  int scrolled_page_ = 0;  // the one that the scroll bar belongs to
  bool has_reached_end_ = false;
  Gesture gesture_ = Gesture::kNone;
  Point press_point_;
  ChannelPicker channels_{*this};
};

}  // namespace quorli
