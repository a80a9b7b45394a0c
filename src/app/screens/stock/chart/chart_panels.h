#pragma once

#include <span>

#include "app/screens/stock/chart/chart_panel.h"
#include "app/screens/stock/chart/overlays.h"

namespace quorli {

// The panels that candle charts are put together from. Each fits its scale to the rows in view, and
// paints its grid, its labels and its part of the cross-hair.

struct CandleOptions {
  int grid_steps = 7;
  std::span<const PriceLine> lines = {};
  bool has_band = false;
  std::span<const ChartSeries> marked_averages = {};
};
void PaintCandlePanel(const ChartPanel& panel, const CandleOptions& options);

void PaintVolumePanel(const ChartPanel& panel, float top, int grid_steps,
                      std::span<const ChartSeries> averages = {});
// KD or RSI.
void PaintOscillatorPanel(const ChartPanel& panel, const RowValue& fast, const RowValue& slow);
void PaintMacdPanel(const ChartPanel& panel);
// Lots bought less lots sold, and optionally a line of the lots held, which has its own scale.
void PaintNetPanel(const ChartPanel& panel, const RowValue& net, const RowValue& held = {});

enum class InvestorGroup { kMainForce, kForeign, kCredit, kSelf };
int32_t GetNet(const ChartRow& row, InvestorGroup group);

}  // namespace quorli
