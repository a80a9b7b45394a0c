#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kit/graphics/color.h"

namespace quorli {

// Red above the reference, green below it, grey on it.
Color PriceColor(float reference, float price);

// Takes "#rrggbb"; any other text is black.
Color HexColor(std::string_view text);

// The lines over a chart, in the order of their colours. The averages also number those of a row.
enum ChartSeries : uint8_t {
  kAverage5,
  kAverage10,
  kAverage20,
  kAverage60,
  kAverage120,
  kAverage240,
  kBollinger,
  kMainForce22,
  kMainForce67,
  kForeign22,
  kForeign67,
  kCredit22,
  kCredit67,
  kFinancing22,
  kFinancing67,
};
std::string GetSeriesColorText(ChartSeries series);
inline Color GetSeriesColor(ChartSeries series) { return HexColor(GetSeriesColorText(series)); }

}  // namespace quorli
