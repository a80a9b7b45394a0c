#pragma once

#include <ctime>
#include <string>

#include "kit/base/date_time.h"
#include "kit/base/text_table.h"

namespace quorli {

enum DateTextFlags {
  kPlainDate = 0,
  kWholeDays = 1,  // "today", not how long ago
  kWithWeekday = 2,
  kWithTime = 4,
};

inline bool IsSameDay(const std::tm& a, const std::tm& b) {
  return a.tm_year == b.tm_year && a.tm_mon == b.tm_mon && a.tm_mday == b.tm_mday;
}
inline bool IsSameTime(const std::tm& a, const std::tm& b) {
  return !IsEarlier(a, b) && !IsEarlier(b, a);
}

// A date as one would say it today: "3 minutes ago", "yesterday", "5/7".
std::string FormatDateText(const std::tm& time, int flags);

// A text that takes the year, the month and the day.
inline std::string FormatDay(TextId<3> text, const std::tm& day) {
  return GetText(text, day.tm_year + 1900, day.tm_mon + 1, day.tm_mday);
}

// "下午8:05". Schedules call the hour after midnight 12.
std::string FormatTimeOfDay(const std::tm& time, int midnight = 0);

}  // namespace quorli
