/*
 * Shows study cards as full pages that slide sideways and scroll when too long. SetPages fills the
 * deck, and showing or resizing the screen lays it out: two shared HTML viewers borrow a page's
 * own documents in turn, for layout, drawing and finding links. Buttons, keys, wheel and swipes
 * just move the pager; Update notices that its page differs from scrolled_page_ and then resets
 * the scroll bar and the arrows. Pages must be set before the screen is shown, since layout ends
 * by indexing the current page.
 */
#include "app/screens/study_cards/study_card_view_ui.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/links.h"
#include "app/core/markup_links.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/motion/tap_slop.h"
#include "texts/study_cards.h"

namespace quorli {

namespace {

constexpr float kFadeSpeed = 5;
constexpr size_t kMostCentredLines = 2;  // as on the card of a word

// Returns the height of the text.
int LayOutText(KW_HTMLViewer& viewer, HTMLDocument& document, const std::string& markup,
               const Color& color) {
  const KW_HTMLViewer::Loan loan(viewer, document);
  KW_Font font = viewer.font();
  font.color = color;
  viewer.SetFont(font);
  viewer.SetText(markup);
  return viewer.content_height();
}

void DrawText(KW_HTMLViewer& viewer, HTMLDocument& document, Point offset) {
  const KW_HTMLViewer::Loan loan(viewer, document);
  viewer.SetHeight(viewer.content_height());
  viewer.MoveBy(offset.x, offset.y);
  viewer.Draw();
}

}  // namespace

void StudyCardViewUI::SetPages(const std::vector<RefPtr<StudyCardContentList>>& cards) {
  pages_.clear();
  for (const RefPtr<StudyCardContentList>& card : cards) {
    Page& page = pages_.emplace_back();
    page.card = card;
    page.wallpaper = CardWallpaper(card->wallpaperId);
  }
  pager_.Reset(static_cast<int>(pages_.size()));
  has_reached_end_ = false;
}

void StudyCardViewUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = context.focus = project().FindObject("BgPanel");
  SetFlag(kTopMost, true);
  panel_ = Require("BgPanel");
  title_ = Require<KW_HTMLViewer>("titleHTML");
  content_ = Require<KW_HTMLViewer>("contentHTML");
  ornament_ = Require("ImagePanel");
  page_label_ = Require<KW_Label>("PageLabel");
  scroll_bar_ = Require<KW_Scrollbar>("ScrollBar");
  scroll_bar_->SetOrientation(KW_Scrollbar::Orientation::kVertical);
  panel_->on_after_draw = [this] {
    for (int i = 0; i < std::ssize(pages_); ++i) DrawPage(i);
  };
  BindInput();
}

void StudyCardViewUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  FadeIn(kFadeSpeed);
  LayOutPages();
}

void StudyCardViewUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  if (IsVisible()) LayOutPages();
}

void StudyCardViewUI::Update(float seconds) {
  CustomUI::Update(seconds);
  if (!IsVisible()) return;
  // A press that ended without reaching on_mouse_up must not leave the pager held.
  if (!panel_->pressed()) pager_.Release();
  pager_.Update(seconds);
  if (pager_.page() != scrolled_page_) OnPageChanged();
}

// --- Pages ---

void StudyCardViewUI::LayOutPages() {
  pager_.SetPageWidth(panel_->width());
  for (Page& page : pages_) {
    const Color& color = page.wallpaper.text_color;
    const std::string title = "<center>" + MarkupLinks(page.card->title) + "</center>";
    const std::string content = MarkupLinks(page.card->content);
    page.title_height = LayOutText(*title_, page.title, title, color);
    page.content_height = LayOutText(*content_, page.content, content, color);
    // A first layout counts the lines. Up to two are laid out again in the centre; three or more
    // stay as they are, and content_height keeps the first result.
    if (page.content.lines().size() > kMostCentredLines) continue;
    LayOutText(*content_, page.content, "<center>" + content + "</center>", color);
  }
  OnPageChanged();
}

int StudyCardViewUI::GetPictureOverlap(const Page& page) const {
  const int picture_bottom = panel_->top() + page.wallpaper.GetPictureHeight(panel_->width());
  return std::max(picture_bottom - title_->top(), 0);
}

// How far everything below the title moves down. An overlap of 50 and a title 80 high in a control
// of 60 give 50 + 20 = 70.
int StudyCardViewUI::GetTitleGrowth(const Page& page) const {
  return GetPictureOverlap(page) + std::max(page.title_height - title_->height(), 0);
}

// What the page lacks in height, and so its scroll range: growth 70 and a text of 500 in a control
// of 400 give 170. A page that fits gives 0.
int StudyCardViewUI::GetOverflow(const Page& page) const {
  return std::max(GetTitleGrowth(page) + page.content_height - content_->height(), 0);
}

void StudyCardViewUI::OnPageChanged() {
  scrolled_page_ = pager_.page();
  scroll_bar_->SetRange(0, GetOverflow(pages_[scrolled_page_]));
  scroll_bar_->SetPageSize(panel_->height());
  scroll_bar_->SetValue(0);
  GetScrollCtrl().Attach(scroll_bar_);
  const bool is_last = scrolled_page_ + 1 == std::ssize(pages_);
  // Once set it stays set when the reader turns back, until SetPages. A deck of one page sets it
  // at the first layout.
  has_reached_end_ |= is_last;
  Require("PrevPagePanel")->SetVisible(scrolled_page_ > 0);
  Require("NextPagePanel")->SetVisible(!is_last);
}

void StudyCardViewUI::DrawPage(int index) {
  const int x = pager_.GetOffset(index);
  if (std::abs(x) >= panel_->width()) return;
  Page& page = pages_[index];
  // The scroll value belongs to one page; a neighbour sliding in shows its top.
  const int y = index == scrolled_page_ ? -scroll_bar_->value() : 0;
  const float opacity = panel_->opacity();
  FillRoundRect(panel_->bounds().MovedBy(x, 0), 0, page.wallpaper.background.WithAlpha(opacity), 0);
  page.wallpaper.DrawPicture(panel_->bounds().MovedBy(x, y), opacity);

  const int growth = GetTitleGrowth(page);
  // The overlap counts twice because halving centres the title: with an overlap of 50, growth 70
  // and a title 80 high in a control of 60, the room is 180 and the shift 50, so the title starts
  // just below the picture and ends where the grown room does, at 130.
  const int title_room = title_->height() + growth + GetPictureOverlap(page);
  DrawText(*title_, page.title, {x, y + (title_room - page.title_height) / 2});
  DrawMovedBy(*ornament_, x, y + growth);
  DrawText(*content_, page.content, {x, y + growth});
  page_label_->SetCaption(GetText(Text::DeckPagePosition, index + 1, pages_.size()));
  page_label_->SetTextColor(page.wallpaper.text_color);
  // The number sits below a long text, and reaches its usual place when the page is scrolled to
  // its end.
  DrawMovedBy(*page_label_, x, y + GetOverflow(page));
}

// --- Input ---

void StudyCardViewUI::BindInput() {
  panel_->on_mouse_down = [this](MouseButton button, int x, int y) {
    if (button != MouseButton::kLeft) return false;
    gesture_ = Gesture::kUndecided;
    press_point_ = {x, y};
    return true;
  };
  panel_->on_mouse_move = [this](int x, int y) {
    if (panel_->pressed()) OnMove({x, y});
    return panel_->pressed();
  };
  panel_->on_mouse_up = [this](MouseButton, int x, int y) { OnRelease({x, y}); };
  // The wheel scrolls a long page, and turns one that has nothing to scroll.
  panel_->on_mouse_wheel = [this](int steps) {
    if (scroll_bar_->HasRange()) return false;
    pager_.TurnBy(steps < 0 ? 1 : -1);
    return true;
  };
  panel_->SetFocusable(true);
  panel_->on_key_down = [this](KeyCode key) { return OnKey(key); };
  OnClick("PrevPagePanel", [this] { pager_.TurnBy(-1); });
  OnClick("NextPagePanel", [this] { pager_.TurnBy(1); });
  OnClick("SharePanel", [this] { Share(); });
  OnClick("ClosePanel", [this] { FadeOut(kFadeSpeed); });
  Handle(UIEventId::kBackRequested, [this](const UIEvent&) {
    FadeOut(kFadeSpeed);
    return true;
  });
}

void StudyCardViewUI::OnMove(Point point) {
  const int across = std::abs(point.x - press_point_.x);
  const int down = std::abs(point.y - press_point_.y);
  // Within the slop the press may still be a tap. Beyond it the larger distance decides for the
  // rest of the gesture, a tie going to scrolling. Both ways are told the press point first, not
  // the current one.
  if (gesture_ == Gesture::kUndecided && std::max(across, down) > TapSlop()) {
    gesture_ = across > down ? Gesture::kTurn : Gesture::kScroll;
    if (gesture_ == Gesture::kTurn) pager_.Press(press_point_.x);
    if (gesture_ == Gesture::kScroll) GetScrollCtrl().TouchDown(press_point_.x, press_point_.y);
  }
  if (gesture_ == Gesture::kTurn) pager_.Move(point.x);
  if (gesture_ == Gesture::kScroll) GetScrollCtrl().TouchMove(point.x, point.y);
}

void StudyCardViewUI::OnRelease(Point point) {
  // The release may lie further away than the last move, and so can still turn a tap into a swipe.
  OnMove(point);
  if (gesture_ == Gesture::kTurn) pager_.Release();
  if (gesture_ == Gesture::kScroll) GetScrollCtrl().TouchUp(point.x, point.y);
  if (gesture_ == Gesture::kUndecided) OpenLinkAt(point);
  gesture_ = Gesture::kNone;
}

void StudyCardViewUI::OpenLinkAt(Point point) {
  Page& page = pages_[scrolled_page_];
  const KW_HTMLViewer::Loan loan(*content_, page.content);
  // Matches DrawPage: with the control at 300, growth 70 and scroll value 100, the text starts at
  // 270, and a tap at 290 is 20 into it.
  const int top = content_->top() + GetTitleGrowth(page) - scroll_bar_->value();
  content_->SetHeight(page.content_height);
  const HTMLRun* const run =
      content_->ElementAt(point.x - content_->left(), point.y - top, /*links_only=*/true);
  if (run) OpenLink(run->link);
}

bool StudyCardViewUI::OnKey(KeyCode key) {
  if (key != KeyCode::kLeft && key != KeyCode::kRight) return false;
  pager_.TurnBy(key == KeyCode::kLeft ? -1 : 1);
  return true;
}

void StudyCardViewUI::Share() {
  const StudyCardContentList& card = *pages_[pager_.page()].card;
  ChatMessageDraft draft;
  draft.text = GetText(Text::SharedCard, MarkupLinks(card.title), MarkupLinks(card.content));
  // The draft is copied into the callbacks because the choice comes later, when the page may have
  // changed.
  channels_.Pick(Text::ShareCardWith, ChannelPicker::GetShareTargets(),
                 [this, draft](const ChannelPicker::Channels& chosen) {
                   channels_.SendToRooms(chosen, [draft](const OutboxAddress& address) {
                     return MakeEntries(address, draft);
                   });
                 });
}

}  // namespace quorli
