/*
 * Turns prices and volumes into the edges of chart panels. Price axes grow upward from the bottom
 * price in whole ticks, which PriceAxisStep picks by price band, and FitPriceAxis adds margins to
 * that result. The intraday axis starts instead from an equal reach on both sides of a reference,
 * and volume tops are rounded up.
 */
#include "app/stock/chart/scales.h"

#include <cmath>

#include "app/stock/chart/number_formats.h"

namespace quorli {
namespace {

// Gives 0 without rows. The wide type lets callers add their rounding term without overflowing 32
// bits.
int64_t GetLargestVolume(std::span<const ChartRow> rows) {
  int32_t largest = 0;
  for (const ChartRow& row : rows) largest = std::max(largest, row.volume);
  return largest;
}

}  // namespace

ValueScale ValueScale::AroundZero(ValueRange range) {
  const float largest = range.IsEmpty() ? 0 : std::max(std::abs(range.low), std::abs(range.high));
  // Plain negation would turn 0 into negative zero, which prints with a minus sign.
  return {largest, 0 - largest};
}

std::string PriceAxis::Format(float price) const { return Printf("%.*f", decimals, price); }

PriceStep PriceAxisStep(float price) {
  if (price < 10) return {1, 2};
  if (price < 50) return {5, 2};
  if (price < 100) return {10, 1};
  if (price < 500) return {50, 1};
  return {price < 1000 ? 100 : 500, 0};
}

PriceAxis PriceAxisTop(float top, float bottom, int grid_steps) {
  // Keeps a label from being rounded down.
  constexpr float kNudge = 0.000005f;
  const PriceStep step = PriceAxisStep(top);
  const int64_t unit = step.hundredths * grid_steps;
  // For 52.3 over 50.1 with 4 grid steps the unit is 40 hundredths, and the span of 220 rounds up
  // to 6 units, so the top is 52.5. Rounding both prices to hundredths first keeps float errors
  // from adding a unit.
  const int64_t span = std::llround(top * 100) - std::llround(bottom * 100);
  const int64_t units = std::max<int64_t>((span + unit - 1) / unit, 1);
  return {{static_cast<float>(units * unit) / 100 + bottom + kNudge, bottom + kNudge},
          step.decimals};
}

PriceAxis FitPriceAxis(ValueRange prices, int grid_steps) {
  if (prices.IsEmpty()) prices.Add(0);
  PriceAxis axis = PriceAxisTop(prices.high, prices.low, grid_steps);
  const float margin = (axis.top - axis.bottom) / static_cast<float>(grid_steps);
  axis.top += margin;
  axis.bottom -= margin;
  // The grid's lines lie between the ticks now, so on a narrow axis a tick's decimals would name
  // prices that are beside them.
  const float step = (axis.top - axis.bottom) / static_cast<float>(grid_steps);
  // Four steps of 0.1 span 0.4, or 0.6 with the margins. The lines are then 0.15 apart and need a
  // second decimal.
  if (step * std::pow(10.0f, static_cast<float>(axis.decimals)) < 5) ++axis.decimals;
  return axis;
}

IntradayAxis FitIntradayAxis(std::span<const ChartRow> rows, const LiveQuote& quote,
                             IntradayZoom zoom) {
  constexpr float kBand = 0.03f, kLeastReach = 0.05f;
  const bool shows_limits = zoom == IntradayZoom::kLimits;
  const float wanted = shows_limits ? quote.reference : quote.open;
  // Stands in while the wanted reference is still 0, as the opening price is before the first
  // trade.
  const float known = quote.price > 0 ? quote.price : quote.reference;
  const float reference = wanted > 0 ? wanted : known;
  // With limits known, an opening price of 100 gives 97 to 103, and a high of 104.5 widens that to
  // 95.5 and 104.5.
  float reach = quote.HasLimits() && !shows_limits ? reference * kBand : kLeastReach;
  for (const ChartRow& row : rows) {
    reach = std::max({reach, row.high - reference, reference - row.low});
  }
  ValueScale scale{reference + reach, reference - reach};
  if (quote.HasLimits() && shows_limits) {
    scale = {std::max(scale.top, quote.limit_up), std::min(scale.bottom, quote.limit_down)};
  }
  return {{scale, PriceAxisStep(scale.top).decimals}, reference};
}

float GetVolumeTop(std::span<const ChartRow> rows, int multiple) {
  // With a multiple of 500, 1234 gives 1500, 1500 stays, and no volume gives 0.
  return static_cast<float>((GetLargestVolume(rows) + multiple - 1) / multiple * multiple);
}

float GetRoundVolumeTop(std::span<const ChartRow> rows) {
  const int64_t largest = GetLargestVolume(rows);
  const int64_t unit = largest < 1000 ? 100 : 1000;
  // The result lies above the largest volume even when that is a full unit: 900 gives 1000, and
  // 1000 gives 2000.
  return static_cast<float>((largest / unit + 1) * unit);
}

}  // namespace quorli
