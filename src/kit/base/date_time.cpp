/*
 * Reads, writes, compares and converts calendar times. Conversions go through seconds since 1970:
 * a local time is turned into them by ToLocalSeconds, shifted or compared there, and split into
 * fields again. Zones are whole hours ahead of UTC and know no summer time.
 */
#include "kit/base/date_time.h"

#include <charconv>
#include <tuple>

#include "kit/base/value_text.h"

namespace quorli {
namespace {

// Texts don't say whether summer time holds, so the system's zone decides. Only in the hour that
// repeats when it ends, the flag tells which one is meant.
std::time_t ToLocalSeconds(const std::tm& time) {
  // mktime changes what it is given, so it works on a copy.
  std::tm told = time;
  const std::time_t seconds = std::mktime(&told);
  // A differing flag means that the given one was wrong for that date. With summer time in force,
  // 12:00 marked as winter time comes back as 13:00 with the flag set; the second try with -1
  // takes 12:00 as the clock showed it.
  if (told.tm_isdst == time.tm_isdst) return seconds;
  told = time;
  told.tm_isdst = -1;
  return std::mktime(&told);
}

constexpr std::time_t kHour = 3600;

std::tm TimeInZone(std::time_t seconds, int hours) {
  seconds += hours * kHour;
  std::tm time = {};
  gmtime_r(&seconds, &time);
  return time;
}

}  // namespace

std::string_view ReadDateTime(std::string_view text, std::tm* time) {
  int16_t numbers[] = {1900, 1, 1, 0, 0, 0};
  std::string_view rest;
  for (int16_t& number : numbers) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // A number too large for int16_t stops the reading as well, and its field keeps the default.
    if (error != std::errc()) break;
    text.remove_prefix(end - text.data());
    // Taken before the separator is removed, so "2024/5/6 x" leaves " x". Without a first number
    // the rest is empty.
    rest = text;
    if (!text.empty()) text.remove_prefix(1);
  }
  time->tm_year = numbers[0] - 1900;
  time->tm_mon = numbers[1] - 1;
  time->tm_mday = numbers[2];
  time->tm_hour = numbers[3];
  time->tm_min = numbers[4];
  time->tm_sec = numbers[5];
  // Only a guess, which ToLocalSeconds corrects where summer time holds.
  time->tm_isdst = 0;
  return rest;
}

std::string WriteDateTime(const std::tm& time) { return ValueText(time); }

// Compares the fields from year to second as they stand; the summer time flag plays no part.
bool IsEarlier(const std::tm& a, const std::tm& b) {
  const auto parts = [](const std::tm& t) {
    return std::tie(t.tm_year, t.tm_mon, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec);
  };
  return parts(a) < parts(b);
}

std::tm LocalTimeNow() {
  const std::time_t now = std::time(nullptr);
  std::tm time = {};
  localtime_r(&now, &time);
  return time;
}

std::tm ZoneTimeNow(int hours) { return TimeInZone(std::time(nullptr), hours); }

std::tm FromZone(std::tm time, int hours) {
  // timegm reads the fields as if they were UTC, so the zone's lead is taken off: 8:00 in zone 8
  // is 0:00 UTC.
  const std::time_t seconds = timegm(&time) - hours * kHour;
  localtime_r(&seconds, &time);
  return time;
}

std::tm ToZone(const std::tm& time, int hours) { return TimeInZone(ToLocalSeconds(time), hours); }

std::tm AddSeconds(std::tm time, int64_t seconds) {
  // Adds elapsed time, so the clock may show an hour more or less when summer time starts or ends
  // in between.
  const std::time_t moved = ToLocalSeconds(time) + seconds;
  localtime_r(&moved, &time);
  return time;
}

bool IsTimeInRange(std::tm time, std::tm from, std::tm to) {
  const std::time_t seconds = ToLocalSeconds(time);
  return ToLocalSeconds(from) <= seconds && seconds <= ToLocalSeconds(to);
}

double SecondsBetween(std::tm a, std::tm b) {
  return std::difftime(ToLocalSeconds(a), ToLocalSeconds(b));
}

}  // namespace quorli
