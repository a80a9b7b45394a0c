#pragma once

#include <ctime>
#include <string>

namespace quorli {

enum DateTextFlags {
  kPlainDate = 0,
  kWholeDays = 1,  // "today", not how long ago
  kWithWeekday = 2,
  kWithTime = 4,
};

// A date as one would say it today: "3 minutes ago", "yesterday", "5/7".
std::string FormatDateText(const std::tm& time, int flags);

// "下午8:05". Schedules call the hour after midnight 12.
std::string FormatTimeOfDay(const std::tm& time, int midnight = 0);

}  // namespace quorli
