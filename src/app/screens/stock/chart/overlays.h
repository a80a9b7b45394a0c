#pragma once

#include <span>
#include <vector>

#include "app/screens/stock/chart/chart_view.h"
#include "app/stock/chart/chart_colors.h"

namespace quorli {

// A line over the candles.
struct PriceLine {
  ChartSeries series;
  RowValue value;
};

// The average of the close.
PriceLine GetAverageLine(ChartSeries average);

// What the check boxes of the candle chart add to it.
enum class Overlay { kShort, kLong, kBollinger, kMainForce, kForeign, kCredit, kFinancing };

std::vector<PriceLine> GetPriceLines(std::span<const Overlay> overlays);
std::vector<ChartSeries> GetAverages(std::span<const Overlay> overlays);

}  // namespace quorli
