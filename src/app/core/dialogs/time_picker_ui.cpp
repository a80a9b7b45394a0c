/*
 * Lets the user pick a time with two wheels, one for 24 hours and one for 60 minutes, and shows
 * the result in a label. BindControls must run first, since the other methods use the wheels
 * without a check. Update moves both wheels, then reads them back through GetTime, so the caption
 * follows a wheel while it still turns.
 */
#include "app/core/dialogs/time_picker_ui.h"

#include "app/backend/date_text.h"
#include "app/core/redraw.h"
#include "kit/ui/controls/label.h"

namespace quorli {
namespace {

constexpr int kHours = 24;
constexpr int kMinutes = 60;
constexpr int kNoon = 12;  // and midnight

// The hours 0 and 12 both read "12", and 13 reads "1".
std::string FormatHour(int hour) {
  return std::to_string(hour % kNoon == 0 ? kNoon : hour % kNoon);
}

std::string FormatMinute(int minute) {
  std::string text = std::to_string(minute);
  return minute < 10 ? "0" + text : text;
}

}  // namespace

void TimePickerUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("HourPanel");
  time_ = Require<KW_Label>("TimeLabel");
  hours_ = MakeWheel("HourPanel", kHours, FormatHour);
  minutes_ = MakeWheel("MinutePanel", kMinutes, FormatMinute);
}

std::unique_ptr<PickerWheel> TimePickerUI::MakeWheel(const char* panel, int count,
                                                     std::string (*format)(int)) {
  auto* const sample = Require<KW_Label>("ValueLabel");
  sample->Hide();
  // Both wheels take their font from the same hidden label.
  auto wheel = std::make_unique<PickerWheel>(*Require(panel), count, sample->font(), format);
  // Keys that the wheel passes on come here, so left and right change the wheel and the rest goes
  // to ConfirmOnEnter.
  wheel->on_other_key = [this](KeyCode key) { return OnKey(key); };
  return wheel;
}

bool TimePickerUI::OnKey(KeyCode key) {
  if (key == KeyCode::kLeft) return hours_->SetFocus(), true;
  if (key == KeyCode::kRight) return minutes_->SetFocus(), true;
  return ConfirmOnEnter(key);
}

void TimePickerUI::SetTime(const std::tm& time) {
  hours_->SetValue(time.tm_hour);
  minutes_->SetValue(time.tm_min);
}

void TimePickerUI::GetTime(std::tm* time) const {
  time->tm_hour = hours_->value();
  time->tm_min = minutes_->value();
  time->tm_sec = 0;
}

void TimePickerUI::Update(float seconds) {
  DialogUI::Update(seconds);
  hours_->Update(seconds);
  minutes_->Update(seconds);
  // A turning wheel needs further frames even without input.
  if (hours_->IsMoving() || minutes_->IsMoving()) AppRequestRedraw();
  std::tm time{};
  GetTime(&time);
  time_->SetCaption(FormatTimeOfDay(time, kNoon));
}

}  // namespace quorli
