/*
 * Paints one trading day as a price line with its average, and as volume bars. The horizontal
 * place comes from a row's seconds since the opening, not from its index, so minutes without a row
 * leave their room empty. The price line is worked out in pixels: it is split where it crosses the
 * reference, grouped into stretches of one colour, and each stretch is drawn with a fading area.
 * FindIntradayRow goes the other way, from a place on the time axis to a row.
 */
#include "app/screens/stock/chart/intraday_panels.h"

#include <algorithm>
#include <cmath>

#include "app/screens/stock/chart/panel_painter.h"
#include "app/screens/stock/chart/readouts.h"
#include "app/stock/chart/number_formats.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

constexpr int kGridSteps = 10;
constexpr int kHour = 3600;

float GetX(const Rect& area, int time_key) {
  // One less than the width, so that the end of trading falls on the last pixel: in an area 301
  // wide, half the session is at 150 and all of it at 300.
  return static_cast<float>(time_key) * static_cast<float>(area.width() - 1) / kTradingSeconds;
}

// The labels of the limits stand on plates, and around the opening price that price does.
void DrawGrid(PanelPainter& painter, const IntradayAxis& axis, bool shows_limits) {
  for (int step = 0; step <= kGridSteps; ++step) {
    const float price = axis.GetValueAt(static_cast<float>(step) / kGridSteps);
    // The colour comes from comparing the step with the middle one, 5, and not from the price
    // itself.
    const Color color = GetPriceTextColor(static_cast<float>(step), kGridSteps / 2);
    const bool has_plate = shows_limits ? step % kGridSteps == 0 : step == kGridSteps / 2;
    painter.DrawGridLine(price, axis.Format(price), has_plate ? look::kWhite : color,
                         has_plate ? color : look::kClear);
  }
  for (int time = 0; time < kTradingSeconds; time += kHour) {
    painter.DrawTimeLine(GetX(painter.area(), time));
    painter.DrawTimeLabel(GetX(painter.area(), time),
                          Printf("%02d:00", kOpeningHour + time / kHour));
  }
  // The closing line stands apart from the loop, which stops short of it, and has no label.
  painter.DrawTimeLine(GetX(painter.area(), kTradingSeconds));
}

// Adds a point wherever the line crosses a level.
std::vector<Vertex> SplitAt(float level, std::span<const Vertex> points) {
  std::vector<Vertex> split;
  for (const Vertex& point : points) {
    // The product is negative only if the two points lie on opposite sides, so the division below
    // can't be by zero. With the level at 100, points at y 90 and 110 and x 0 and 10 get a new
    // point at x 5. A point right on the level needs none.
    if (!split.empty() && (split.back().y - level) * (point.y - level) < 0) {
      const Vertex last = split.back();
      split.push_back({std::lerp(last.x, point.x, (level - last.y) / (point.y - last.y)), level});
    }
    split.push_back(point);
  }
  return split;
}

// The area between the line and the reference fades towards the reference.
void DrawStretch(const PanelPainter& painter, std::span<const Vertex> points, float level,
                 const Color& color) {
  std::vector<ColoredVertex> ribbon;
  for (const Vertex& point : points) {
    // The depth is a share of the panel's height. In a panel 200 high, a point 20 from the level
    // gets an alpha of 0.2; the cap of 0.45 is reached at 45.
    const float depth = std::abs(point.y - level) / static_cast<float>(painter.area().height());
    ribbon.push_back({point, PackColor(color.WithAlpha(std::min(2 * depth, 0.45f)))});
    ribbon.push_back({{point.x, level}, PackColor(color.WithAlpha(0))});
  }
  painter.picture().AddRibbon(ribbon, 2);
  painter.DrawLine(points, color);
}

// Red above the reference and green below it, one stretch after the other.
void DrawPriceLine(const PanelPainter& painter, std::span<const Vertex> line, float level) {
  const std::vector<Vertex> points = SplitAt(level, line);
  const auto get_color = [&](size_t from) {
    // Compares the middle of a segment with the level, both doubled to save the halving: y 100 and
    // 120 at level 100 give 220 against 200. One colour fits the whole segment, because SplitAt
    // has left none that crosses.
    return PriceColor(points[from].y + points[from + 1].y, 2 * level);
  };
  for (size_t first = 0, last = 1; last < points.size(); ++last) {
    // A stretch goes on while the next segment has the same colour. At the last point there is no
    // next segment, so the final stretch is always drawn.
    if (last + 1 < points.size() && get_color(last) == get_color(first)) continue;
    DrawStretch(painter, std::span(points).subspan(first, last - first + 1), level,
                get_color(first));
    // The next stretch starts at the point where this one ended, which leaves no gap in the line.
    first = last;
  }
}

void DrawMarks(const PanelPainter& painter, std::span<const ChartRow> rows, float reference) {
  // Needs at least one row. Among equal extremes the earliest in the rows is marked.
  const ChartRow& high = *std::ranges::max_element(rows, {}, &ChartRow::high);
  const ChartRow& low = *std::ranges::min_element(rows, {}, &ChartRow::low);
  // The mark never lies on the inner side of the reference, where the shaded area would be behind
  // it. With a reference of 50 and a high of 48 it stands at 50 but still reads 48.
  painter.DrawMark(PanelPainter::Extreme::kHigh, GetX(painter.area(), high.time_key),
                   std::max(high.high, reference), FormatPrice(high.high));
  painter.DrawMark(PanelPainter::Extreme::kLow, GetX(painter.area(), low.time_key),
                   std::min(low.low, reference), FormatPrice(low.low));
}

}  // namespace

void PaintIntradayPrices(const IntradayPanel& panel, const LiveQuote& quote, IntradayZoom zoom) {
  const IntradayAxis axis = FitIntradayAxis(panel.rows, quote, zoom);
  PanelPainter painter(panel.picture, panel.area, axis, panel.font);
  DrawGrid(painter, axis, zoom == IntradayZoom::kLimits && quote.HasLimits());
  // The grid is already drawn, so a day without trades still shows its axis.
  if (panel.rows.empty()) return;

  std::vector<Vertex> prices, averages;
  for (const ChartRow& row : panel.rows) {
    // A negative time would lie left of the panel.
    if (row.time_key < 0) continue;
    prices.push_back(painter.GetPoint(GetX(panel.area, row.time_key), row.close));
    averages.push_back(painter.GetPoint(GetX(panel.area, row.time_key), row.avg_price));
  }
  painter.DrawLine(averages, look::kRing);
  DrawPriceLine(painter, prices, painter.GetY(axis.reference));
  DrawMarks(painter, panel.rows, axis.reference);
  if (const ChartRow* row = panel.cross_row) {
    painter.DrawCrossColumn(GetX(panel.area, row->time_key));
    painter.DrawTimeTag(GetX(panel.area, row->time_key), row->date.substr(0, 5));
    painter.DrawCrossRow(row->close,
                         row->close < 1000 ? FormatPrice(row->close) : axis.Format(row->close));
  }
}

void PaintIntradayVolumes(const IntradayPanel& panel) {
  // At least 10 lots high, so that a few lots early in the day don't fill the panel, and no volume
  // at all still gives a usable scale.
  const PanelPainter painter(panel.picture, panel.area,
                             {std::max(GetVolumeTop(panel.rows, 10), 10.0f), 0}, panel.font);
  painter.DrawGrid(1, [](float lots) { return FormatBigNumber(lots, 1); });
  // As wide as 45 seconds on the time axis, but at least one pixel, or bars would vanish in a
  // narrow panel.
  const int width = std::max(static_cast<int>(GetX(panel.area, 45)), 1);
  for (const ChartRow& row : panel.rows) {
    if (row.volume <= 0 || row.time_key < 0) continue;
    painter.DrawBar(GetX(panel.area, row.time_key), width, 0, static_cast<float>(row.volume),
                    look::kSeries07);
  }
  if (panel.cross_row) painter.DrawCrossColumn(GetX(panel.area, panel.cross_row->time_key));
}

// The share runs from 0 at the opening to 1 at the close. For 0.5, a row at 0.55 of the session
// wins over one at 0.4, and of two equally near the first is taken. There must be rows, and the
// result refers into them, so it lasts only as long as they do.
const ChartRow& FindIntradayRow(std::span<const ChartRow> rows, float share) {
  return *std::ranges::min_element(rows, {}, [=](const ChartRow& row) {
    return std::abs(static_cast<float>(row.time_key) - share * kTradingSeconds);
  });
}

}  // namespace quorli
