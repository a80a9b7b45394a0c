/*
 * Writes the date and the time of a schedule in the words of the text table.
 */
#include "app/core/schedule_text.h"

#include "kit/base/date_time.h"
#include "kit/base/text_table.h"

namespace quorli {

std::string FormatScheduleDate(const std::tm& time) {
  if (!IsTimeSet(time) || time.tm_mday < 0) return GetText(Text::DateOpen);
  // A tm counts years from 1900 and months from 0: 125 and 6 become 2025 and 7.
  return GetText(Text::LongDate, time.tm_year + 1900, time.tm_mon + 1, time.tm_mday);
}

std::string FormatScheduleTime(const std::tm& time) {
  const int32_t form = time.tm_hour < 12 ? Text::MorningTime : Text::AfternoonTime;
  return GetText(form, GetClockHour(time.tm_hour), time.tm_min);
}

// 0 and 12 give 12, and 20 gives 8.
int GetClockHour(int hour) { return hour % 12 == 0 ? 12 : hour % 12; }

}  // namespace quorli
