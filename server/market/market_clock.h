#pragma once

#include <chrono>
#include <cstdint>
#include <string>

namespace quorli {

// The market never closes. Each calendar day, from 09:00 in UTC+8, is one trading day: it begins
// with an hour of history and is stretched to end at 13:24. A trade is made every two seconds.
inline constexpr int kSecondsBetweenTrades = 2;
inline constexpr int kHistoryTrades = 12'769;
inline constexpr int kLastTrade = kHistoryTrades + 86'400 / kSecondsBetweenTrades - 1;

struct MarketMoment {
  static MarketMoment At(int64_t unix_time);
  static MarketMoment Now();
  friend bool operator==(const MarketMoment&, const MarketMoment&) = default;

  int day = 0;    // since 1970
  int trade = 0;  // the number of the day's latest trade
};

// Returns the second of the day that the exchange's clock shows at a trade.
int GetTradeSecond(int trade);

std::chrono::year_month_day ToDate(int day);
// "20260711"
std::string FormatDay(int day);
// "20260711093005"
std::string FormatMoment(MarketMoment moment);

}  // namespace quorli
