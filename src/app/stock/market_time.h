#pragma once

#include <compare>
#include <optional>
#include <string_view>

namespace quorli {

// The exchange's clock is UTC+8, and it trades from 09:00 to 13:30.
inline constexpr int kMarketZone = 8;
inline constexpr int kOpeningHour = 9;
inline constexpr int kOpeningSecond = kOpeningHour * 3600;
inline constexpr int kTradingSeconds = 16200;

struct MarketDate {
  // Takes a text that begins with YYYYMMDD.
  static std::optional<MarketDate> Parse(std::string_view digits);
  friend auto operator<=>(const MarketDate&, const MarketDate&) = default;

  int year = 0;
  int month = 0;
  int day = 0;
};

struct MarketTime {
  // Takes YYYYMMDDhhmmss; the seconds may be missing.
  static std::optional<MarketTime> Parse(std::string_view digits);
  friend auto operator<=>(const MarketTime&, const MarketTime&) = default;

  int hour() const { return second_of_day / 3600; }
  int minute() const { return second_of_day / 60 % 60; }

  MarketDate date;
  int second_of_day = 0;
};

}  // namespace quorli
