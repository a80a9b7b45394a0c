#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

namespace quorli {

// Reads year, month, day, hour, minute and second, with any one character between them; what is
// missing keeps 1900/1/1 0:0:0. The rest of the text behind the last number.
std::string_view ReadDateTime(std::string_view text, std::tm* time);

// 2024/5/6 7:8:9
std::string WriteDateTime(const std::tm& time);

// Records leave a date that was never set at the year 1900.
inline bool IsTimeSet(const std::tm& time) { return time.tm_year > 0; }
// Both as the user's clock shows them.
bool IsEarlier(const std::tm& a, const std::tm& b);

std::tm LocalTimeNow();
// The present time at a fixed number of hours from UTC, whatever the system's own zone.
std::tm ZoneTimeNow(int hours);
// Between the user's clock and one that is so many hours ahead of UTC.
std::tm FromZone(std::tm time, int hours);
std::tm ToZone(const std::tm& time, int hours);
std::tm AddSeconds(std::tm time, int64_t seconds);
// Both ends belong to the range.
bool IsTimeInRange(std::tm time, std::tm from, std::tm to);
// a minus b.
double SecondsBetween(std::tm a, std::tm b);

}  // namespace quorli
