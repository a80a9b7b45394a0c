#pragma once

#include <ctime>
#include <string>

namespace quorli {

// The two halves of a time as forms show them: "2025年7月12日" and "下午8:05". A date that wasn't
// chosen yet says so.
std::string FormatScheduleDate(const std::tm& time);
std::string FormatScheduleTime(const std::tm& time);

// As clocks with twelve hours count: 12, 1 to 11, and again.
int GetClockHour(int hour);

}  // namespace quorli
