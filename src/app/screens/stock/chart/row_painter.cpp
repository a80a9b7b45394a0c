/*
 * Draws the rows in view as candles, bars, lines, bands and marks, using the pixel work of the
 * panel painter. Bars are drawn by column, and as a column can stand for several rows, each method
 * has its own way to sum them up. Lines and bands instead take their points from GetPoints, which
 * thins out rows that lie too close together. Time labels are placed in order of importance,
 * because the painter drops those that touch an earlier one.
 */
#include "app/screens/stock/chart/row_painter.h"

#include <algorithm>
#include <cmath>

#include "app/stock/chart/chart_colors.h"
#include "app/stock/chart/number_formats.h"
#include "kit/graphics/shapes.h"

namespace quorli {

// An odd number, so that the wick has the middle pixel, and small enough to leave a gap.
int RowPainter::GetBodyWidth() const {
  const float bar = view_.viewport.bar_width();
  // Setting the lowest bit makes the width odd. A bar of 8 gives 6 and then 7, which leaves a gap;
  // a bar of 3 gives 2 and then 3, which fills it, so the width drops to 1.
  const int width = static_cast<int>(bar * 0.75f) | 1;
  return width >= static_cast<int>(bar) ? std::max(width - 2, 1) : width;
}

void RowPainter::DrawCandles() const {
  const int body = GetBodyWidth(), wick = body > 14 ? 3 : 1;
  ForEachColumn([&](float x, std::span<const ChartRow> rows) {
    // Rows that share a column merge into one candle: the first open, the last close, the lowest
    // low and the highest high.
    const float open = rows.front().open, close = rows.back().close;
    const Color color = PriceColor(open, close);
    DrawBar(x, wick, std::ranges::min_element(rows, {}, &ChartRow::low)->low,
            std::ranges::max_element(rows, {}, &ChartRow::high)->high, color);
    // When the body is no wider than the wick, the wick alone stands for the candle.
    if (body > wick) DrawBar(x, body, open, close, color);
  });
}

void RowPainter::DrawVolumes() const {
  const int width = GetBodyWidth();
  ForEachColumn([&](float x, std::span<const ChartRow> rows) {
    // The busiest row stands for the column, with its own colour. Volumes of 300 and 500 give a
    // bar of 500, not 800, so the bar stays comparable with those of single rows.
    const ChartRow& row = *std::ranges::max_element(rows, {}, &ChartRow::volume);
    if (row.volume > 0)
      DrawBar(x, width, 0, static_cast<float>(row.volume), PriceColor(row.open, row.close));
  });
}

void RowPainter::DrawSignedBars(const RowValue& value) const {
  const int width = GetBodyWidth();
  ForEachColumn([&](float x, std::span<const ChartRow> rows) {
    // Starting from zero lets a column show both directions: -3, 5 and 2 give one bar down to -3
    // and one up to 5. If all values are positive, the low stays 0 and gets no bar.
    ValueRange range{0, 0};
    for (const ChartRow& row : rows) range.Add(value(row));
    for (const float height : {range.low, range.high}) {
      if (height != 0) DrawBar(x, width, 0, height, PriceColor(0, height));
    }
  });
}

std::vector<Vertex> RowPainter::GetPoints(const RowValue& value, Zero zero) const {
  constexpr float kDistance = 2;  // a line is too wide to show points that are closer together
  // With bars half a pixel wide every fourth row gives a point; with bars of 5 pixels the quotient
  // rounds to 0 and is raised to 1.
  const size_t step = std::max(std::lround(kDistance / view_.viewport.bar_width()), 1L);
  const size_t count = view_.rows().size();
  // The points reach one step beyond the view on both sides, so that the line runs on to the
  // edges. At the start the step is subtracted only after raising the index to at least that much,
  // as an unsigned index would wrap below zero.
  const size_t end = std::min(view_.viewport.end() + step, count);
  std::vector<Vertex> points;
  // Counted from the newest row, which is always one of them, so that panning changes no line.
  for (size_t i = std::max(view_.viewport.first(), step) - step; i < end; ++i) {
    if ((count - 1 - i) % step != 0) continue;
    const float height = value(view_.rows()[i]);
    // With kIsGap a row at 0 or below gives no point, and the line runs straight between its
    // neighbours.
    if (height > 0 || zero == Zero::kIsValue) points.push_back(GetPoint(GetCenter(i), height));
  }
  return points;
}

void RowPainter::DrawSeries(const RowValue& value, const Color& color, Zero zero) const {
  DrawLine(GetPoints(value, zero), color);
}

void RowPainter::DrawBand(const RowValue& upper, const RowValue& lower, const Color& color) const {
  // Where the lower line has no value the upper one is dropped as well, so that both lists hold
  // the same rows and can be paired by index.
  const auto has_band = [&](const ChartRow& row) { return lower(row) > 0 ? upper(row) : 0; };
  const std::vector<Vertex> top = GetPoints(has_band, Zero::kIsGap);
  const std::vector<Vertex> bottom = GetPoints(lower, Zero::kIsGap);
  if (top.size() < 2 || top.size() != bottom.size()) return;
  const PackedColor fill = PackColor(color);
  std::vector<ColoredVertex> ribbon;
  for (size_t i = 0; i < top.size(); ++i)
    ribbon.insert(ribbon.end(), {{top[i], fill}, {bottom[i], fill}});
  picture().AddRibbon(ribbon, 2);
}

void RowPainter::DrawMarks() const {
  const std::span<const ChartRow> rows = view_.GetRowsInView();
  if (rows.empty()) return;
  const auto high = std::ranges::max_element(rows, {}, &ChartRow::high);
  const auto low = std::ranges::min_element(rows, {}, &ChartRow::low);
  const auto get_x = [&](auto row) {
    return GetCenter(view_.viewport.first() + (row - rows.begin()));
  };
  DrawMark(Extreme::kHigh, get_x(high), high->high, FormatPrice(high->high));
  // If one row has both extremes, as when a single row is in view, only its high is marked.
  if (low != high) DrawMark(Extreme::kLow, get_x(low), low->low, FormatPrice(low->low));
}

void RowPainter::DrawWindowMarker(size_t window, const Color& color) const {
  // A window longer than the history has no first row to mark. Otherwise a window of 5 among 100
  // rows marks row 95, the oldest of the last five.
  if (window > view_.rows().size()) return;
  const auto [x, y] = GetPoint(GetCenter(view_.rows().size() - window), scale().bottom);
  const auto size = static_cast<float>(ScaleLength(8));
  Shape shape;
  // The triangle stands on the bottom of the scale and points up, 16 design pixels wide and 12
  // high.
  FillShape({{{x, y - 1.5f * size}, {x - size, y}, {x + size, y}}}, shape);
  std::vector<ColoredVertex> triangles;
  for (const auto& [position, is_clear] : shape)
    triangles.push_back({position, PackColor(is_clear ? color.WithAlpha(0) : color)});
  picture().AddTriangles(triangles);
}

void RowPainter::DrawTimeLabels() {
  const auto& rows = view_.rows();
  // Labels that begin a year go first, so that they win over the others where space is short. The
  // very first row has no row before it and counts among the others.
  for (const bool begins_year : {true, false}) {
    for (size_t i = view_.viewport.first(); i < view_.viewport.end(); ++i) {
      const bool is_first = i > 0 && rows[i].day.year != rows[i - 1].day.year;
      if (!rows[i].axis_label.empty() && is_first == begins_year) {
        DrawTimeLabel(GetCenter(i), rows[i].axis_label);
      }
    }
  }
}

void RowPainter::DrawCross() const {
  if (const std::optional<size_t> row = view_.GetCrossRow()) DrawCrossColumn(GetCenter(*row));
}

}  // namespace quorli
