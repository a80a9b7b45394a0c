/*
 * Turns kNoticeRequested events into a strip of text that fades in, stays for kSeconds and fades
 * out again. Show sets seconds_left_, which Update counts down frame by frame, so a new notice
 * replaces the text on screen and starts the time anew. A request whose value isn't zero goes to
 * Tell instead.
 */
#include "app/core/overlays/notice_ui.h"

#include <algorithm>

#include "kit/ui/controls/label.h"

namespace quorli {
namespace {

constexpr float kSeconds = 2.5f;
constexpr float kFadeInSpeed = 8;
constexpr float kFadeOutSpeed = 4;

}  // namespace

void NoticeUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  text_ = project().Find<KW_Label>("TextLabel");
  SetFlag(kFocusable, false);
  SetFlag(kTopMost | kOverlay, true);
}

void NoticeUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  FitStripToText();
}

bool NoticeUI::OnEvent(const UIEvent& event) {
  const auto* const text = event.Data<std::string>();
  if (event.id != UIEventId::kNoticeRequested || !text) return false;
  event.value != 0 ? Tell(*text) : Show(*text);
  return true;
}

void NoticeUI::Show(const std::string& text) {
  text_->SetCaption(text);
  FitStripToText();
  SetVisible(true);
  FadeIn(kFadeInSpeed);
  seconds_left_ = kSeconds;
}

// The background is as large as a strip with one line can be. A longer text makes it higher.
void NoticeUI::FitStripToText() {
  const Rect& largest = project().Find("BasePanel")->bounds();
  const int margin = largest.height() / 2;
  // The width has to be set before the height is asked for, since it decides where the text wraps.
  text_->SetSize(largest.width() - 2 * margin, text_->height());
  const int text_height = text_->GetTextHeight();
  const Size line = text_->canvas().TextExtent(text_->caption());
  const int width = std::min(line.width, text_->width()) + 2 * margin;
  // In a panel 40 high, two lines of 20 give 40 + 40 - 20 = 60. The bottom stays where it is, so
  // the strip grows upwards.
  const int height = largest.height() + text_height - line.height;

  const int left = largest.left + (largest.width() - width) / 2;
  const Rect strip = Rect::At(left, largest.bottom - height, width, height);
  project().Find("BgPanel")->SetBounds(strip);
  text_->SetBounds({largest.left + margin, strip.top, largest.right - margin, strip.bottom});
}

void NoticeUI::Update(float seconds) {
  CustomUI::Update(seconds);
  BringToFront();
  if (seconds_left_ <= 0) return;
  seconds_left_ -= seconds;
  // The check above lets this run once for a notice, in the frame in which its time runs out.
  if (seconds_left_ <= 0) FadeOut(kFadeOutSpeed);
}

}  // namespace quorli
