#pragma once

#include <span>

#include "app/screens/stock/chart/panel_picture.h"
#include "app/stock/chart/scales.h"
#include "kit/base/geometry.h"
#include "kit/graphics/font.h"

namespace quorli {

// The two panels of a trading day, whose width is that of the trading hours.
struct IntradayPanel {
  std::span<const ChartRow> rows;
  const ChartRow* cross_row;  // null without a cross-hair
  Rect area;
  const KW_Font& font;
  PanelPicture& picture;
};

void PaintIntradayPrices(const IntradayPanel& panel, const LiveQuote& quote, IntradayZoom zoom);
void PaintIntradayVolumes(const IntradayPanel& panel);

// Returns the row nearest to a share of the panels' width. There must be rows.
const ChartRow& FindIntradayRow(std::span<const ChartRow> rows, float share);

}  // namespace quorli
