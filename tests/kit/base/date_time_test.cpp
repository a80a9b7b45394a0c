/*
 * Tests reading, writing and calculating with std::tm values. Most tests build their times through
 * Date and compare the text that WriteDateTime gives, which has no leading zeros. Those about
 * summer time first set a zone of their own through ZoneScope, so the results don't hang on the
 * machine's zone.
 */
#include "kit/base/date_time.h"

#include <gtest/gtest.h>

#include "tests/zone_scope.h"

namespace quorli {
namespace {

// Drops the unread rest, so a mistyped text gives defaults instead of a failure.
std::tm Date(std::string_view text) {
  std::tm time = {};
  ReadDateTime(text, &time);
  return time;
}

TEST(DateTime, ReadsAnySeparatorAndKeepsDefaultsForTheRest) {
  const struct {
    const char* text;
    const char* date;
    const char* rest;
  } kCases[] = {
      {"2024/5/6 7:8:9", "2024/5/6 7:8:9", ""},
      {"2024-05-06T07:08:09Z", "2024/5/6 7:8:9", "Z"},
      {"2024/5", "2024/5/1 0:0:0", ""},
      {"2024/5/6 soon", "2024/5/6 0:0:0", " soon"},
      {"", "1900/1/1 0:0:0", ""},
      {"soon", "1900/1/1 0:0:0", ""},
      {"99999999999/1", "1900/1/1 0:0:0", ""},
  };
  for (const auto& test : kCases) {
    std::tm time = {};
    // Starts with the wrong flag to show that reading resets it, even when the text holds no date.
    // In that case the returned rest is empty as well, as for "soon", while "2024/5/6 soon" gives
    // back " soon".
    time.tm_isdst = 1;
    EXPECT_EQ(ReadDateTime(test.text, &time), test.rest) << test.text;
    EXPECT_EQ(WriteDateTime(time), test.date) << test.text;
    EXPECT_EQ(time.tm_isdst, 0);
  }
}

TEST(DateTime, AddsSecondsAcrossTheYear) {
  // 45 seconds from 23:59:30 is 15 seconds into a Monday, so the weekday has to be worked out anew
  // as well.
  const std::tm time = AddSeconds(Date("2023/12/31 23:59:30"), 45);
  EXPECT_EQ(WriteDateTime(time), "2024/1/1 0:0:15");
  EXPECT_EQ(time.tm_wday, 1);
}

TEST(DateTime, RangesHoldBothEnds) {
  const std::tm from = Date("2024/5/6"), to = Date("2024/5/7");
  EXPECT_TRUE(IsTimeInRange(from, from, to));
  EXPECT_TRUE(IsTimeInRange(to, from, to));
  EXPECT_FALSE(IsTimeInRange(Date("2024/5/5 23:59:59"), from, to));
  EXPECT_FALSE(IsTimeInRange(Date("2024/5/7 0:0:1"), from, to));
  // The result is the first argument minus the second, so it is negative when the first is
  // earlier.
  EXPECT_EQ(SecondsBetween(to, from), 86400);
  EXPECT_EQ(SecondsBetween(from, to), -86400);
}

TEST(DateTime, SummerTimeMovesNothing) {
  const ZoneScope zone("CET-1CEST,M3.5.0,M10.5.0/3");
  // Date leaves tm_isdst at 0 although July has summer time. A plain mktime would take this for
  // winter time and move it to 13:00.
  const std::tm written = Date("2024/7/1 12:0:0");
  EXPECT_EQ(WriteDateTime(AddSeconds(written, 60)), "2024/7/1 12:1:0");
  EXPECT_EQ(SecondsBetween(AddSeconds(written, 0), written), 0);
}

TEST(DateTime, TheHourThatRepeatsTakesTwo) {
  const ZoneScope zone("CET-1CEST,M3.5.0,M10.5.0/3");
  // Adding nothing lets the zone settle whether this is summer time. From there the hours run 1:30
  // and 2:30 in summer time, then 2:30 and 3:30 in winter time: three hours, though the clock
  // moves by two. Both 2:30s print alike, so the difference has to live in the tm itself.
  std::tm time = AddSeconds(Date("2024/10/27 1:30:0"), 0);
  const std::tm start = time;
  for (const char* next : {"2:30:0", "2:30:0", "3:30:0"}) {
    const std::tm before = time;
    time = AddSeconds(time, 3600);
    EXPECT_EQ(WriteDateTime(time), std::string("2024/10/27 ") + next);
    EXPECT_EQ(SecondsBetween(time, before), 3600);
  }
  EXPECT_EQ(SecondsBetween(time, start), 3 * 3600);
}

TEST(DateTime, ZoneTimeDoesNotDependOnTheSystemsZone) {
  // Further from UTC, it would be winter for some hours around New Year.
  const ZoneScope always_summer("STD0DST,0/0,J365/25");
  ASSERT_EQ(LocalTimeNow().tm_isdst, 1);
  const std::time_t before = std::time(nullptr) + 8 * 3600;
  std::tm taipei = ZoneTimeNow(8);
  const std::time_t after = std::time(nullptr) + 8 * 3600;
  // timegm reads the fields as UTC, which gives the present time plus eight hours. The two clock
  // readings around the call bound it.
  const std::time_t seconds = timegm(&taipei);
  EXPECT_LE(before, seconds);
  EXPECT_LE(seconds, after);
}

}  // namespace
}  // namespace quorli
