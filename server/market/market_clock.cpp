/*
 * Turns real time into the market's days and trade numbers, and those into the dates and times
 * that the exchange shows.
 */
#include "server/market/market_clock.h"

#include <ctime>

#include "kit/base/printf.h"

namespace quorli {
namespace {

constexpr int kHour = 3600, kDay = 24 * kHour;
constexpr int kZone = 8 * kHour, kOpening = 9 * kHour;

}  // namespace

MarketMoment MarketMoment::At(int64_t unix_time) {
  // Moves the start of a day to 09:00 in UTC+8, which is 01:00 UTC: a unix_time of 3600 gives day
  // 0 and its first live trade, 12,769.
  const int64_t time = unix_time + kZone - kOpening;
  return {static_cast<int>(time / kDay),
          kHistoryTrades + static_cast<int>(time % kDay / kSecondsBetweenTrades)};
}

MarketMoment MarketMoment::Now() { return At(std::time(nullptr)); }

int GetTradeSecond(int trade) {
  if (trade < kHistoryTrades) return kOpening + trade * kHour / kHistoryTrades;
  // Squeezes 86,400 real seconds into 12,240, from 10:00 to 13:24. The last trade gives 86,398 *
  // 17 / 120 = 12,239, which is 13:23:59.
  return kOpening + kHour + (trade - kHistoryTrades) * kSecondsBetweenTrades * 17 / 120;
}

std::chrono::year_month_day ToDate(int day) {
  return std::chrono::sys_days(std::chrono::days(day));
}

std::string FormatDay(int day) {
  const std::chrono::year_month_day date = ToDate(day);
  return Printf("%04d%02u%02u", int{date.year()}, unsigned{date.month()}, unsigned{date.day()});
}

std::string FormatMoment(MarketMoment moment) {
  const int second = GetTradeSecond(moment.trade);
  return FormatDay(moment.day) +
         Printf("%02d%02d%02d", second / kHour, second / 60 % 60, second % 60);
}

}  // namespace quorli
