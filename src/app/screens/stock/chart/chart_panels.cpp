/*
 * Paints the price, volume, oscillator, MACD and investor panels of a candle chart. Each painter
 * first settles a scale from the rows in view or from fixed limits, then builds a RowPainter on it
 * and draws from back to front: grid and labels, the clipped bars and lines, and the cross-hair
 * over them. The panels share the view's rows and viewport, so their columns line up.
 */
#include "app/screens/stock/chart/chart_panels.h"

#include "app/screens/stock/chart/row_painter.h"
#include "app/stock/chart/number_formats.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

// The readouts name these lines in the same colours.
constexpr Color kFastLine = look::kSeries01, kSlowLine = look::kSeries02;

// A flat scale has no room for edges apart from zero, so only the zero line is drawn.
void DrawZeroGrid(const RowPainter& painter, auto format) {
  painter.DrawGridLine(0, "0");
  if (painter.scale().IsFlat()) return;
  for (const float edge : {painter.scale().top, painter.scale().bottom}) {
    painter.DrawGridLine(edge, format(edge));
  }
}

std::string FormatLots(float lots) { return FormatBigNumber(lots, 1); }

}  // namespace

void PaintCandlePanel(const ChartPanel& panel, const CandleOptions& options) {
  const ChartView& view = panel.view;
  // Highs go in as they are, but lows and lines through AddLine, which skips values of 0. A line
  // that has no value yet would otherwise pull the axis down to zero.
  ValueRange prices = view.GetRange(&ChartRow::high);
  view.AddLine(&ChartRow::low, &prices);
  for (const PriceLine& line : options.lines) view.AddLine(line.value, &prices);
  const PriceAxis axis = FitPriceAxis(prices, options.grid_steps);

  RowPainter painter(panel, axis);
  painter.DrawGrid(options.grid_steps, [&](float price) { return axis.Format(price); });
  painter.DrawTimeLabels();
  // The grid and time labels come before the clip, and the candles and lines after it, so that
  // these can't run out of the panel.
  painter.Clip();
  if (options.has_band) {
    painter.DrawBand(&ChartRow::boll_upper, &ChartRow::boll_lower,
                     GetSeriesColor(kBollinger).WithAlpha(0.1f));
  }
  painter.DrawCandles();
  for (const PriceLine& line : options.lines)
    painter.DrawSeries(line.value, GetSeriesColor(line.series));
  for (const ChartSeries average : options.marked_averages) {
    painter.DrawWindowMarker(kAverageWindows[average], GetSeriesColor(average));
  }
  painter.DrawMarks();
  painter.DrawCross();
  // The tags of the cross-hair are drawn without the clip, which would cut them off at the panel's
  // edge.
  panel.picture.SetClip(std::nullopt);
  if (const std::optional<size_t> index = view.GetCrossRow()) {
    const ChartRow& row = view.rows()[*index];
    painter.DrawTimeTag(view.viewport.GetCenter(*index), row.date);
    painter.DrawCrossRow(row.close,
                         row.close < 1000 ? FormatPrice(row.close) : axis.Format(row.close));
  }
}

void PaintVolumePanel(const ChartPanel& panel, float top, int grid_steps,
                      std::span<const ChartSeries> averages) {
  // The top is never less than the number of steps, so a step is at least one lot. With four steps
  // and no volume the scale runs from 0 to 4.
  const RowPainter painter(panel, {std::max<float>(top, grid_steps), 0});
  painter.DrawGrid(grid_steps, FormatLots);
  painter.Clip();
  painter.DrawVolumes();
  for (const ChartSeries average : averages) {
    painter.DrawSeries([=](const ChartRow& row) { return row.volume_ma[average]; },
                       GetSeriesColor(average));
  }
  painter.DrawCross();
}

void PaintOscillatorPanel(const ChartPanel& panel, const RowValue& fast, const RowValue& slow) {
  // These indicators run from 0 to 100 whatever the rows hold, so the scale isn't fitted.
  const RowPainter painter(panel, {100, 0});
  for (const int level : {80, 50, 20})
    painter.DrawGridLine(static_cast<float>(level), std::to_string(level));
  painter.Clip();
  // The slow line goes first, to leave the fast one on top. Zero is a real reading here and not a
  // gap.
  painter.DrawSeries(slow, kSlowLine, RowPainter::Zero::kIsValue);
  painter.DrawSeries(fast, kFastLine, RowPainter::Zero::kIsValue);
  painter.DrawCross();
}

void PaintMacdPanel(const ChartPanel& panel) {
  // Both lines and the bars go into one range, as they share the scale and its zero line.
  ValueRange range;
  for (const ChartRow& row : panel.view.GetRowsInView()) {
    for (const float value : {row.macd, row.dif(), row.macd_osc}) range.Add(value);
  }
  const RowPainter painter(panel, ValueScale::AroundZero(range));
  DrawZeroGrid(painter, FormatPrice);
  painter.Clip();
  painter.DrawSignedBars(&ChartRow::macd_osc);
  painter.DrawSeries(&ChartRow::macd, kSlowLine, RowPainter::Zero::kIsValue);
  painter.DrawSeries(&ChartRow::dif, kFastLine, RowPainter::Zero::kIsValue);
  painter.DrawCross();
}

void PaintNetPanel(const ChartPanel& panel, const RowValue& net, const RowValue& held) {
  const ChartView& view = panel.view;
  const RowPainter painter(panel, ValueScale::AroundZero(view.GetRange(net)));
  DrawZeroGrid(painter, FormatLots);
  painter.Clip();
  painter.DrawSignedBars(net);
  ValueRange holdings;
  // An empty function means that no holdings are wanted. Gaps of 0 are skipped, so rows without
  // holdings leave the range empty and nothing is drawn.
  if (held) view.AddLine(held, &holdings);
  if (!holdings.IsEmpty()) {
    // A second painter over the same area, as holdings can be far larger than a day's net and
    // would flatten the bars on a common scale. Its labels are in the line's colour to tell the
    // two scales apart.
    const RowPainter line(panel, {holdings.high, holdings.low});
    line.DrawSeries(held, kSlowLine);
    for (const float edge : {holdings.high, holdings.low})
      line.DrawInnerLabel(edge, FormatLots(edge), kSlowLine);
  }
  painter.DrawCross();
}

int32_t GetNet(const ChartRow& row, InvestorGroup group) {
  const InvestorFigures& net = row.investors;
  // The array must keep the order of InvestorGroup: kCredit is 2 and picks the third figure.
  return std::array{net.main_force, net.foreign, net.credit, net.self}[static_cast<size_t>(group)];
}

}  // namespace quorli
