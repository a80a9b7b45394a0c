/*
 * Checks the simulated market: its clock, the candles of its days, the trades within a day and the
 * investor report. A moment gives a day number and a trade, the day number and a listing give a
 * TradingDay, and its candle has to agree with the day before and with its own trades. Prices are
 * compared exactly, so neighbouring days and repeated sums must give identical numbers.
 */
#include "server/market/prices.h"

#include <gtest/gtest.h>

#include <cmath>

#include "kit/base/string_list.h"
#include "server/market/reports.h"

namespace quorli {
namespace {

// Divided by 86400 this leaves 3600, which is 1:00 UTC and so 9:00 at UTC+8.
constexpr int64_t kNineInTaiwan = 1'783'731'600;  // on 11 July 2026

TEST(MarketClock, ADayRunsFromNineToNineAndNeverCloses) {
  // A real day is squeezed into the shown time from 10:00:00 to 13:24:00, which is 12240 seconds.
  // After 120 real seconds 120 * 12240 / 86400 = 17 have passed, and after 15 hours 7650, which is
  // 2:07:30. One second before nine still belongs to the day before. The 11th and 12th are a
  // Saturday and a Sunday, and they have their trades too.
  const std::pair<int64_t, const char*> kCases[] = {{-1, "20260710132359"},
                                                    {0, "20260711100000"},
                                                    {120, "20260711100017"},
                                                    {15 * 3600, "20260711120730"},
                                                    {24 * 3600, "20260712100000"}};
  for (const auto& [seconds, shown] : kCases) {
    EXPECT_EQ(FormatMoment(MarketMoment::At(kNineInTaiwan + seconds)), shown);
  }
  EXPECT_EQ(MarketMoment::At(kNineInTaiwan - 1).trade, kLastTrade);
  EXPECT_EQ(GetTradeSecond(0), 9 * 3600);
}

TEST(MarketPrices, EveryDayKeepsToTheTicksAndTheLimits) {
  const int today = MarketMoment::At(kNineInTaiwan).day;
  for (const Listing& listing : GetListings()) {
    double previous_close = TradingDay(listing, today - 1001).candle().close;
    int rises = 0;
    for (int number = today - 1000; number < today + 1000; ++number) {
      const TradingDay day(listing, number);
      const Candle& candle = day.candle();
      ASSERT_EQ(day.reference(), previous_close);
      for (const double price : {candle.open, candle.high, candle.low, candle.close}) {
        ASSERT_LE(std::abs(price / previous_close - 1), 0.1001) << listing.code << " " << number;
        // The remainder is the signed distance to the nearest multiple of the tick, so a price
        // just below a tick passes as well as one just above it.
        ASSERT_NEAR(std::remainder(price, GetTickSize(listing, price)), 0, 1e-6) << price;
        ASSERT_TRUE(candle.low <= price && price <= candle.high);
      }
      // The exchange hands out the old close for the comparison and stores the new one for the
      // next day. It has to come after the checks above, which need the close of the day before.
      rises += candle.close > std::exchange(previous_close, candle.close);
    }
    // Days with an unchanged close don't count as rises. Between 650 and 1150 of the 2000 days may
    // rise.
    EXPECT_NEAR(rises, 900, 250) << listing.code;
  }
}

TEST(MarketPrices, TheTradesOfADayAddUpToItsCandle) {
  for (const Listing& listing : GetListings()) {
    const TradingDay day(listing, MarketMoment::At(kNineInTaiwan).day);
    const auto [open, high, low, close, volume] = day.Summarize(0, kLastTrade);
    const Candle& candle = day.candle();
    EXPECT_EQ(std::tie(open, high, low, close, volume),
              std::tie(candle.open, candle.high, candle.low, candle.close, candle.volume));
    for (int trade = 0; trade <= kLastTrade; ++trade) {
      // For trade 0 this asks for the total before the first trade, so -1 must be accepted. Strict
      // growth means that no trade is without volume.
      ASSERT_GT(day.GetTotalVolume(trade), day.GetTotalVolume(trade - 1));
    }
  }
}

TEST(MarketReports, DealersHoldWhatTheyHaveBought) {
  constexpr size_t kBought = 19, kHeld = 23;
  const int today = MarketMoment::At(kNineInTaiwan).day;
  const std::string report = WriteInvestorReport(GetListings().front(), today, 30);
  int held = 0;
  for (const std::string& row : SplitText(report, '[')) {
    const std::vector<std::string> cells = SplitText(row, ',');
    // Splitting at brackets also yields pieces that are no rows of the table. They are too short
    // to have the last column and are passed over.
    if (cells.size() <= kHeld) continue;
    const auto read = [&](size_t column) { return std::stoi(cells[column].substr(1)); };
    // Rows must run from the oldest day to the newest, as each is compared with the one before it.
    // Going from 500 held to 620, for example, column 19 must say 120. A row that follows a
    // holding of 0 isn't compared.
    const int held_before = std::exchange(held, read(kHeld));
    if (held_before > 0) EXPECT_EQ(read(kBought), held - held_before);
  }
  // Without this the test would also pass if no row had been read at all.
  EXPECT_GT(held, 0);
}

}  // namespace
}  // namespace quorli
