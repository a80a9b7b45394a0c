/*
 * Opens the calendar, time picker and evaluation dialogs over a plain form. MakeDialog creates and
 * opens the form and returns the dialog as its child, so a sample only sets its values and calls
 * ShowModal last. MakeTime supplies the dates as std::tm.
 */
#include "app/core/dialogs/calendar_ui.h"
#include "app/core/dialogs/evaluate_ui.h"
#include "app/core/dialogs/time_picker_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// What lies behind the dialogs.
class SampleForm : public CustomUI {
 public:
  const char* GetClassName() const override { return "SampleForm"; }
  std::string GetLayoutFile() const override { return "gallery_form.xml"; }
};

template <typename Dialog>
Dialog& MakeDialog(UIManager& manager) {
  auto& form = manager.Create<SampleForm>();
  form.Open();
  return MakeChild<Dialog>(form);
}

std::tm MakeTime(int year, int month, int day, int hour, int minute) {
  std::tm time{};
  // std::tm counts years from 1900 and months from 0, so 2025, 7, 12 is stored as 125, 6, 12. The
  // weekday is not worked out and stays 0.
  time.tm_year = year - 1900;
  time.tm_mon = month - 1;
  time.tm_mday = day;
  time.tm_hour = hour;
  time.tm_min = minute;
  return time;
}

void OpenCalendar(UIManager& manager) {
  auto& calendar = MakeDialog<CalendarUI>(manager);
  calendar.SetMinDate(2025, 7, 9);
  calendar.SetTime(MakeTime(2025, 7, 12, 0, 0));
  for (const int day : {12, 15, 19, 26}) calendar.MarkDay(day, true);
  calendar.ShowModal();
}

// A month of six weeks.
void OpenLongMonth(UIManager& manager) {
  auto& calendar = MakeDialog<CalendarUI>(manager);
  calendar.SetMinDate(2025, 1, 1);
  // March 2025 starts on a Saturday, so with weeks from Sunday the 1st has a row to itself and the
  // 30th and 31st fall into a sixth.
  calendar.SetTime(MakeTime(2025, 3, 31, 0, 0));
  calendar.ShowModal();
}

void OpenTimePicker(UIManager& manager) {
  auto& picker = MakeDialog<TimePickerUI>(manager);
  picker.SetTime(MakeTime(2025, 7, 12, 20, 5));
  picker.ShowModal();
}

const SampleRegistration kSamples({
    {"calendarui", OpenCalendar},
    {"calendarui_long", OpenLongMonth},
    {"timepickerui", OpenTimePicker},
    {"evaluateui", [](UIManager& manager) { MakeDialog<EvaluateUI>(manager).ShowModal(); }},
});

}  // namespace
}  // namespace quorli
