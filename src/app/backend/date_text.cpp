/*
 * Puts dates and times into the words of the user's language. FormatDateText compares calendar
 * days in local time: today becomes "today" or how long ago, the day before "yesterday", and
 * others a day and month. The flags then add a weekday or the time of day, which FormatTimeOfDay
 * also gives on its own.
 */
#include "app/backend/date_text.h"

#include "kit/base/date_time.h"
#include "kit/base/text_table.h"

namespace quorli {
namespace {

constexpr int kMinute = 60;
constexpr int kHour = 60 * kMinute;
constexpr int kDay = 24 * kHour;

// 59 seconds are "just now", 119 one minute, 3599 are 59 minutes and 7200 two hours. A time later
// today gives a negative number and so "just now".
std::string HowLongAgo(int64_t seconds) {
  if (seconds < kMinute) return GetText(Text::JustNow);
  if (seconds < 2 * kMinute) return GetText(Text::OneMinuteAgo);
  if (seconds < kHour) return GetText(Text::MinutesAgo, seconds / kMinute);
  if (seconds < 2 * kHour) return GetText(Text::OneHourAgo);
  return GetText(Text::HoursAgo, seconds / kHour);
}

std::string DayText(const std::tm& time) {
  if (IsChineseLocale()) {
    return std::to_string(time.tm_mon + 1) + "/" + std::to_string(time.tm_mday);
  }
  // `tm_mon` counts from 0, so the texts of the months must follow January in order.
  return std::to_string(time.tm_mday) + " " + GetText(Text::January + time.tm_mon);
}

}  // namespace

std::string FormatDateText(const std::tm& when, int flags) {
  const std::tm now = LocalTimeNow();
  // Fills in the weekday and the day of the year.
  const std::tm time = AddSeconds(when, 0);
  std::string text;
  // The calendar day decides, not the distance: 23:50 seen at 0:10 is "yesterday", not 20 minutes
  // ago.
  if (IsSameDay(time, now)) {
    text = flags & kWholeDays ? GetText(Text::Today)
                              : HowLongAgo(static_cast<int64_t>(SecondsBetween(now, time)));
  } else if (IsSameDay(time, AddSeconds(now, -kDay))) {
    text = GetText(Text::Yesterday);
  } else {
    text = DayText(time);
    if (flags & kWithWeekday) text += " (" + GetText(Text::Sunday + time.tm_wday) + ")";
  }
  if (flags & kWithTime) text += " " + FormatTimeOfDay(time);
  return text;
}

std::string FormatTimeOfDay(const std::tm& time, int midnight) {
  const int hour = time.tm_hour;
  // Hour 0 shows as `midnight`, 12 stays 12, and 20 becomes 8.
  if (hour < 12) return GetText(Text::MorningTime, hour == 0 ? midnight : hour, time.tm_min);
  return GetText(Text::AfternoonTime, hour == 12 ? hour : hour - 12, time.tm_min);
}

}  // namespace quorli
