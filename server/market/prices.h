#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "server/market/listings.h"
#include "server/market/market_clock.h"

namespace quorli {

// Prices are a pure function of a listing and a time, so that restarts and all clients agree.

// Repeatable chance: one of a listing's endless series of numbers from -1 to 1.
class Noise {
 public:
  Noise(const Listing& listing, std::string_view series);

  double At(int64_t index) const;
  // Moves in a straight line to a new value once in a period.
  double Smooth(int64_t index, int period) const;

 private:
  uint64_t seed_ = 0;
};

struct Candle {
  // Appends what was traded later.
  void Extend(const Candle& later);

  double open = 0;
  double high = 0;
  double low = 0;
  double close = 0;
  int64_t volume = 0;
};

// The smallest step of a price at that level.
double GetTickSize(const Listing& listing, double price);

class TradingDay {
 public:
  TradingDay(const Listing& listing, int day);

  double reference() const { return reference_; }  // the previous close
  double limit_up() const { return limit_up_; }
  double limit_down() const { return limit_down_; }
  const Candle& candle() const { return candle_; }

  double GetPrice(int trade) const;
  // The lots of all trades up to that one; 0 for trade -1.
  int64_t GetTotalVolume(int trade) const;
  // Whether the trade was made at the seller's price.
  bool IsAtAsk(int trade) const;
  Candle Summarize(int first_trade, int last_trade) const;

 private:
  // The day's course is drawn through a point about every minute.
  static constexpr int kSegments = 264;
  static constexpr int kTradesOfSegment = kLastTrade / kSegments;
  static_assert(kTradesOfSegment * kSegments == kLastTrade);
  using Course = std::array<double, kSegments + 1>;

  static double Interpolate(const Course& course, int trade);
  void DrawPrices(double open, double close);
  void DrawVolumes();

  const Listing& listing_;
  const int64_t first_index_;  // of this day in the series of noise
  const Noise flicker_;
  double reference_ = 0;
  double limit_up_ = 0;
  double limit_down_ = 0;
  Candle candle_;
  Course prices_;
  Course volume_shares_;
};

// Returns nothing for a code that is no stock's.
std::optional<double> FindStockPrice(std::string_view code, MarketMoment moment);

}  // namespace quorli
