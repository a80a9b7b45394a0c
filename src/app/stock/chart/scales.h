#pragma once

#include <algorithm>
#include <limits>
#include <span>
#include <string>

#include "app/stock/chart/chart_row.h"
#include "app/stock/live_quote.h"

namespace quorli {

// The lowest and the highest of some values.
struct ValueRange {
  void Add(float value) {
    low = std::min(low, value);
    high = std::max(high, value);
  }
  bool IsEmpty() const { return low > high; }

  float low = std::numeric_limits<float>::max();
  float high = std::numeric_limits<float>::lowest();
};

// The values at the two edges of a panel.
struct ValueScale {
  // From the largest magnitude of the range to its negative.
  static ValueScale AroundZero(ValueRange range);

  bool IsFlat() const { return top <= bottom; }
  // 0 at the top and 1 at the bottom; on a flat scale, the middle.
  float GetDepth(float value) const { return IsFlat() ? 0.5f : (top - value) / (top - bottom); }
  float GetValueAt(float depth) const { return top - depth * (top - bottom); }

  float top = 0;
  float bottom = 0;
};

struct PriceAxis : ValueScale {
  std::string Format(float price) const;

  int decimals = 2;
};

// The exchange's tick at a price, and the decimals that such a price needs.
struct PriceStep {
  int hundredths;
  int decimals;
};
PriceStep PriceAxisStep(float price);

// An axis from the bottom price upward whose grid steps are whole ticks, at least one each.
PriceAxis PriceAxisTop(float top, float bottom, int grid_steps);
// The same with a step of margin at both ends.
PriceAxis FitPriceAxis(ValueRange prices, int grid_steps);

// The intraday chart is symmetric about a reference: the previous close, with the day's limits at
// the edges, or the opening price with a narrow band. It widens for prices beyond that.
enum class IntradayZoom { kLimits, kAroundOpen };
struct IntradayAxis : PriceAxis {
  float reference = 0;
};
IntradayAxis FitIntradayAxis(std::span<const ChartRow> rows, const LiveQuote& quote,
                             IntradayZoom zoom);

// The top of a volume panel: the largest volume rounded up to a multiple.
float GetVolumeTop(std::span<const ChartRow> rows, int multiple);
// The next full hundred above the largest volume, or from 1000 on the next full thousand.
float GetRoundVolumeTop(std::span<const ChartRow> rows);

}  // namespace quorli
