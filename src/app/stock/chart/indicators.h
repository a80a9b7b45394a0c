#pragma once

#include <span>

#include "app/stock/chart/chart_row.h"

namespace quorli {

// Computes all indicators of rows that are ordered oldest first. Before a window is full, a row
// keeps the averages that it came with.
void ComputeIndicators(std::span<ChartRow> rows);

// One step of an exponential average.
inline float Interpolate(float value, float previous, float factor) {
  return previous + (value - previous) * factor;
}

}  // namespace quorli
