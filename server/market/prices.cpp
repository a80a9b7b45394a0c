/*
 * Calculates the prices and volumes of any day from the listing, the day and the trade number
 * alone. Nothing is stored, so the same question gets the same answer after a restart and in each
 * report. GetClose sets the closes; TradingDay draws a course between two of them at a limited
 * number of points, and its methods fill in single trades. The noise behind it all is a hash of a
 * seed and an index.
 */
#include "server/market/prices.h"

#include <algorithm>
#include <cmath>

namespace quorli {
namespace {

constexpr double kDailyLimit = 0.1;

// Scatters the bits, so that neighbouring inputs give unrelated results. Overflow just wraps.
// Another constant would change all prices, past ones included.
uint64_t Mix(uint64_t bits) {
  bits = (bits ^ bits >> 32) * 0x9E3779B97F4A7C15;
  bits = (bits ^ bits >> 29) * 0xD1B54A32D192ED03;
  return bits ^ bits >> 32;
}

double RoundToTick(const Listing& listing, double price) {
  const double tick = GetTickSize(listing, price);
  // The second rounding removes what the floating-point tick leaves behind: 3 * 0.1 is slightly
  // more than 0.3, and becomes 0.3 again.
  return std::round(std::round(price / tick) * tick * 100) / 100;
}

// Waves of all lengths from a day to years, each as high as a random walk gets in that time.
double GetClose(const Listing& listing, int day) {
  const Noise waves(listing, "close");
  double level = 0;
  // From one day to the next a wave moves by at most 2 / sqrt(period), which is about 6.6 for all
  // ten together. With the highest volatility, 0.013, that is exp(0.086), or 9 %, just inside the
  // daily limit.
  for (int period = 1; period <= 512; period *= 2) {
    // The offset is a multiple of the period, so it leaves the place within the wave alone but
    // gives each period noise values of its own.
    level += std::sqrt(period) * waves.Smooth(day + int64_t{100'003} * period * period, period);
  }
  return RoundToTick(listing, listing.price * std::exp(listing.volatility * level));
}

}  // namespace

Noise::Noise(const Listing& listing, std::string_view series) {
  for (const std::string_view name : {listing.code, series}) {
    for (const char letter : name) seed_ = Mix(seed_ + letter);
  }
}

double Noise::At(int64_t index) const {
  // The upper 53 bits, as many as a double holds, become a number from -1 up to but not including
  // 1.
  return static_cast<double>(Mix(seed_ + Mix(index)) >> 11) * 0x1p-52 - 1;
}

double Noise::Smooth(int64_t index, int period) const {
  // The index must not be negative. With a period of 4, index 10 lies halfway between the values 2
  // and 3.
  const double part = static_cast<double>(index % period) / period;
  return std::lerp(At(index / period), At(index / period + 1), part);
}

void Candle::Extend(const Candle& later) {
  high = std::max(high, later.high);
  low = std::min(low, later.low);
  close = later.close;
  volume += later.volume;
}

double GetTickSize(const Listing& listing, double price) {
  if (listing.is_index() || price < 10) return 0.01;
  if (price < 50) return 0.05;
  if (price < 100) return 0.1;
  if (price < 500) return 0.5;
  return price < 1000 ? 1 : 5;
}

// Shifting the day by 16 bits gives it 65,536 noise values, more than its 55,969 trades, so days
// don't share any.
TradingDay::TradingDay(const Listing& listing, int day)
    : listing_(listing),
      first_index_(int64_t{day} << 16),
      flicker_(listing, "flicker"),
      reference_(GetClose(listing, day - 1)) {
  // The limits are the last whole ticks inside the allowed range.
  const double top = reference_ * (1 + kDailyLimit), bottom = reference_ * (1 - kDailyLimit);
  // Taking off almost half a tick turns rounding to the nearest into rounding down: a reference of
  // 72.3 allows 79.53, which gives 79.5. A full half could lose a limit that is itself a whole
  // tick.
  limit_up_ = RoundToTick(listing, top - GetTickSize(listing, top) * 0.499);
  limit_down_ = RoundToTick(listing, bottom + GetTickSize(listing, bottom) * 0.499);

  const double close = GetClose(listing, day);
  const double gap = 0.5 * listing.volatility * Noise(listing, "gap").At(day);
  DrawPrices(RoundToTick(listing, std::lerp(reference_, close, 0.25) * (1 + gap)), close);

  // Days that move much are busy.
  const double move = std::abs(close / reference_ - 1) / listing.volatility;
  const Noise interest(listing, "volume");
  const double activity =
      0.6 * move * move + std::exp(interest.Smooth(day, 9) + 0.6 * interest.At(-day));
  // Set after DrawPrices, which replaces the whole candle. The first part gives each trade its one
  // lot.
  candle_.volume = kLastTrade + 1 + std::llround(listing.volume * 0.6 * activity);
  DrawVolumes();
}

// A random walk, tilted so that it ends at the close.
void TradingDay::DrawPrices(double open, double close) {
  const Noise steps(listing_, "steps");
  prices_[0] = open;
  for (int i = 1; i <= kSegments; ++i) {
    prices_[i] = prices_[i - 1] + 0.12 * open * listing_.volatility * steps.At(first_index_ + i);
  }
  // Spread evenly over the day: the first point keeps the opening price, the middle gets half of
  // the miss and the last one all of it.
  const double miss = close - prices_.back();
  for (int i = 0; i <= kSegments; ++i) {
    prices_[i] = std::clamp(prices_[i] + miss * i / kSegments, limit_down_, limit_up_);
  }
  const auto [low, high] = std::ranges::minmax(prices_);
  candle_ = {open, RoundToTick(listing_, high), RoundToTick(listing_, low), close};
}

// Trading is heaviest after the opening and before the close, and comes in bursts.
void TradingDay::DrawVolumes() {
  const Noise bursts(listing_, "bursts");
  volume_shares_[0] = 0;
  for (int i = 1; i <= kSegments; ++i) {
    const double from_noon = 2.0 * i / kSegments - 1.15;
    const double burst = bursts.At(first_index_ + i) + 1;
    // The first factor falls from about 1.6 to 0.3 and rises to 1.0 at the close; the second lies
    // between 0.2 and 8.2. Both are positive, so the total volume never falls.
    const double weight = (0.3 + from_noon * from_noon) * (0.2 + burst * burst * burst);
    volume_shares_[i] = volume_shares_[i - 1] + weight;
  }
  const double total = volume_shares_.back();
  for (double& share : volume_shares_) share /= total;
}

double TradingDay::Interpolate(const Course& course, int trade) {
  // The cap keeps segment + 1 inside the course at the end of the day.
  const int segment = std::min(trade / kTradesOfSegment, kSegments - 1);
  const double part = static_cast<double>(trade - segment * kTradesOfSegment) / kTradesOfSegment;
  return std::lerp(course[segment], course[segment + 1], part);
}

double TradingDay::GetPrice(int trade) const {
  double price = Interpolate(prices_, trade);
  // Between its points the price swings and flickers from bid to ask, within the day's range.
  if (trade % kTradesOfSegment != 0) {
    const double spread = std::max(GetTickSize(listing_, price), price * 0.00005);
    const double swing = 0.05 * price * listing_.volatility;
    price += 0.7 * spread * flicker_.At(first_index_ + trade) +
             swing * flicker_.Smooth(first_index_ + trade, 50);
  }
  // Keeps each trade inside the high and low that the day's candle shows.
  return std::clamp(RoundToTick(listing_, price), candle_.low, candle_.high);
}

int64_t TradingDay::GetTotalVolume(int trade) const {
  // Lets Summarize ask for the volume before the first trade.
  if (trade < 0) return 0;
  // Every trade has at least one lot.
  const auto further_lots = static_cast<double>(candle_.volume - kLastTrade - 1);
  return trade + 1 + std::llround(further_lots * Interpolate(volume_shares_, trade));
}

bool TradingDay::IsAtAsk(int trade) const {
  const double mood = (Interpolate(prices_, trade) / reference_ - 1) / listing_.volatility;
  // Uses the same flicker as GetPrice, so trades that it lifts tend to count as made at the ask. A
  // rising day tips the balance a little further that way.
  return flicker_.At(first_index_ + trade) + 0.1 * mood > 0;
}

Candle TradingDay::Summarize(int first_trade, int last_trade) const {
  const double open = GetPrice(first_trade);
  Candle candle{open, open, open, open,
                GetTotalVolume(last_trade) - GetTotalVolume(first_trade - 1)};
  // Visits each trade, as the high and low can lie anywhere. The volume is already counted above.
  for (int trade = first_trade + 1; trade <= last_trade; ++trade) {
    const double price = GetPrice(trade);
    candle.Extend({price, price, price, price});
  }
  return candle;
}

// Gives nothing for an unknown code or an index, which has a level but can't be traded as a stock.
std::optional<double> FindStockPrice(std::string_view code, MarketMoment moment) {
  const Listing* const listing = FindListing(code);
  if (!listing || listing->is_index()) return std::nullopt;
  return TradingDay(*listing, moment.day).GetPrice(moment.trade);
}

}  // namespace quorli
