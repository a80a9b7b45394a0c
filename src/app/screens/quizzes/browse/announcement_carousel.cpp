/*
 * Shows announcements as a row of cards that turns by itself, by dragging or by the wheel. The
 * pointer handlers and the timer in Update only steer pager_; DrawCard asks it for each card's
 * offset and draws there. All cards share one set of controls, which get their captions anew for
 * each card. SetAnnouncements replaces the cards and starts the pager and the timer afresh.
 */
#include "app/screens/quizzes/browse/announcement_carousel.h"

#include <cstdlib>
#include <initializer_list>
#include <utility>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/look.h"
#include "kit/ui/motion/tap_slop.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

constexpr float kSecondsBetweenTurns = 3;
constexpr float kSecondsAfterTouch = 6;
constexpr float kAutoTurnSpeed = 2;

}  // namespace

AnnouncementCarousel::AnnouncementCarousel(CustomUI& screen)
    : panel_(*screen.Require("AnnouncementPanel")),
      picture_(*screen.Require("PicturePanel")),
      plate_(*screen.Require("TitlePanel")),
      title_(*screen.Require<KW_Label>("TitleLabel")),
      second_line_(*screen.Require<KW_Label>("SecondLabel")),
      page_number_(*screen.Require<KW_Button>("PageButton")) {
  BindPointer();
  panel_.on_after_draw = [this] {
    for (int i = 0; i < std::ssize(announcements_); ++i) DrawCard(i);
  };
  screen.EachFrame([this](float seconds) { Update(seconds); });
  screen.Listen(UIEventId::kImageDownloaded, [this] { LoadPictures(); });
}

void AnnouncementCarousel::BindPointer() {
  panel_.on_mouse_down = [this](MouseButton button, int x, int) {
    if (button != MouseButton::kLeft) return false;
    // Keeps the place of the press as well, against which later moves are measured to tell a tap
    // from a drag.
    pager_.Press(press_x_ = x);
    is_tap_ = true;
    return true;
  };
  panel_.on_mouse_move = [this](int x, int) {
    // Once false, it stays false until the next press. With a slop of 8, going from 100 to 112 and
    // back to 101 is still a drag.
    is_tap_ &= std::abs(x - press_x_) <= TapSlop();
    pager_.Move(x);
    return pager_.IsHeld();
  };
  panel_.on_mouse_up = [this](MouseButton, int, int) { OnRelease(); };
  panel_.on_mouse_wheel = [this](int steps) {
    pager_.TurnBy(steps < 0 ? 1 : -1);
    seconds_to_turn_ = kSecondsAfterTouch;
    // With fewer than two cards there is nothing to turn, and the wheel is reported as unused.
    return announcements_.size() > 1;
  };
}

void AnnouncementCarousel::OnRelease() {
  // The button may come up without a press that the pager holds; that must neither count as a tap
  // nor delay the next turn.
  if (!pager_.IsHeld()) return;
  pager_.Release();
  seconds_to_turn_ = kSecondsAfterTouch;
  if (is_tap_) on_tap(*announcements_[pager_.page()]);
}

void AnnouncementCarousel::SetAnnouncements(std::vector<RefPtr<QuizAnnouncement>> announcements) {
  panel_.SetVisible(!announcements.empty());
  // The same announcements again leave the page and the timer alone, so a refresh doesn't disturb
  // what the user is looking at.
  if (announcements == announcements_) return;
  announcements_ = std::move(announcements);
  pager_.Reset(static_cast<int>(announcements_.size()), /*loops=*/true);
  seconds_to_turn_ = kSecondsBetweenTurns;
  LoadPictures();
}

int AnnouncementCarousel::GetHeight() const { return announcements_.empty() ? 0 : panel_.height(); }

void AnnouncementCarousel::MoveTo(int top) {
  // Everything moves by the panel's distance, which keeps the controls' places relative to each
  // other. From 100 to a top of 40, each moves by -60.
  const int distance = top - panel_.top();
  for (KW_Control* control : std::initializer_list<KW_Control*>{
           &panel_, &picture_, &plate_, &title_, &second_line_, &page_number_}) {
    control->MoveBy(0, distance);
  }
}

void AnnouncementCarousel::Update(float seconds) {
  // Makes the gap between two pictures equal to the margin left of the first. With the panel at 20
  // and the picture from 30 to 320, a page is 300 wide, so the next picture starts at 330.
  pager_.SetPageWidth(picture_.right() - panel_.left());
  // Lets go of the cards when the press has ended without on_mouse_up, and doesn't count it as a
  // tap.
  if (!panel_.pressed()) pager_.Release();
  pager_.Update(seconds);
  // The timer stands still while a card is held or the panel is hidden.
  if (pager_.IsHeld() || !panel_.visible()) return;
  seconds_to_turn_ -= seconds;
  if (seconds_to_turn_ > 0) return;
  // Set anew instead of added to, so a very long frame causes one turn and not several.
  seconds_to_turn_ = kSecondsBetweenTurns;
  pager_.TurnBy(1, kAutoTurnSpeed);
}

void AnnouncementCarousel::LoadPictures() {
  for (const auto& announcement : announcements_) announcement->LoadImage();
}

void AnnouncementCarousel::DrawCard(int index) {
  const int offset = pager_.GetOffset(index);
  if (std::abs(offset) >= panel_.width()) return;
  const QuizAnnouncement& announcement = *announcements_[index];
  const Color tint = announcement.bitmap ? look::kWhite : look::kSoft;
  DrawRoundImage(picture_.bounds().MovedBy(offset, 0), 0, announcement.bitmap,
                 tint.WithAlpha(panel_.opacity()), kCardCorner);
  // The captions must be set before the labels are drawn, as the same labels have just served the
  // card before.
  title_.SetCaption(announcement.title);
  second_line_.SetCaption(announcement.title1);
  page_number_.SetCaption(GetText(Text::AnnouncementPage, index + 1, announcements_.size()));
  DrawMovedBy(plate_, offset, 0);
  // Without a second line the title moves down by half that line's height, 10 for a height of 20,
  // to sit nearer the middle.
  DrawMovedBy(title_, offset, announcement.title1.empty() ? second_line_.height() / 2 : 0);
  DrawMovedBy(second_line_, offset, 0);
  DrawMovedBy(page_number_, offset, 0);
}

}  // namespace quorli
