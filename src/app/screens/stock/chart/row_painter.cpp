#include "app/screens/stock/chart/row_painter.h"

#include <algorithm>

#include "app/stock/chart/chart_colors.h"
#include "app/stock/chart/number_formats.h"

namespace quorli {

// An odd number, so that the wick has the middle pixel, and small enough to leave a gap.
int RowPainter::GetBodyWidth() const {
  const float bar = view_.viewport.bar_width();
  const int width = static_cast<int>(bar * 0.75f) | 1;
  return width >= static_cast<int>(bar) ? std::max(width - 2, 1) : width;
}

void RowPainter::DrawCandles() const {
  const int body = GetBodyWidth(), wick = body > 14 ? 3 : 1;
  ForEachRow([&](float x, const ChartRow& row) {
    const Color color = PriceColor(row.open, row.close);
    DrawBar(x, wick, row.low, row.high, color);
    DrawBar(x, body, row.open, row.close, color);
  });
}

void RowPainter::DrawVolumes() const {
  const int width = GetBodyWidth();
  ForEachRow([&](float x, const ChartRow& row) {
    if (row.volume > 0)
      DrawBar(x, width, 0, static_cast<float>(row.volume), PriceColor(row.open, row.close));
  });
}

void RowPainter::DrawSignedBars(const RowValue& value) const {
  const int width = GetBodyWidth();
  ForEachRow([&](float x, const ChartRow& row) {
    if (const float height = value(row); height != 0)
      DrawBar(x, width, 0, height, PriceColor(0, height));
  });
}

std::vector<Vertex> RowPainter::GetPoints(const RowValue& value, Zero zero) const {
  const size_t first = std::max<size_t>(view_.viewport.first(), 1) - 1;
  const size_t end = std::min(view_.viewport.end() + 1, view_.rows().size());
  std::vector<Vertex> points;
  points.reserve(end - first);
  for (size_t i = first; i < end; ++i) {
    const float point = value(view_.rows()[i]);
    if (point > 0 || zero == Zero::kIsValue) points.push_back(GetPoint(GetCenter(i), point));
  }
  return points;
}

void RowPainter::DrawSeries(const RowValue& value, const Color& color, Zero zero) const {
  DrawLine(GetPoints(value, zero), color);
}

void RowPainter::DrawBand(const RowValue& upper, const RowValue& lower, const Color& color) const {
  const auto has_band = [&](const ChartRow& row) { return lower(row) > 0 ? upper(row) : 0; };
  const std::vector<Vertex> top = GetPoints(has_band, Zero::kIsGap);
  const std::vector<Vertex> bottom = GetPoints(lower, Zero::kIsGap);
  if (top.size() < 2 || top.size() != bottom.size()) return;
  const PackedColor fill = PackColor(color);
  std::vector<ColoredVertex> strip;
  for (size_t i = 0; i < top.size(); ++i)
    strip.insert(strip.end(), {{top[i], fill}, {bottom[i], fill}});
  GetRenderDevice()->DrawColoredVertices(strip, Primitive::kTriangleStrip);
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
  if (low != high) DrawMark(Extreme::kLow, get_x(low), low->low, FormatPrice(low->low));
}

void RowPainter::DrawWindowMarker(size_t window, const Color& color) const {
  if (window > view_.rows().size()) return;
  const auto [x, y] = GetPoint(GetCenter(view_.rows().size() - window), scale().bottom);
  const auto size = static_cast<float>(ScaleLength(8));
  GetRenderDevice()->SetColor(PackColor(color));
  GetRenderDevice()->FillPolygon({{{x, y - 1.5f * size}, {x - size, y}, {x + size, y}}});
}

void RowPainter::DrawTimeLabels() {
  ForEachRow([&](float x, const ChartRow& row) {
    if (!row.axis_label.empty()) DrawTimeLabel(x, row.axis_label);
  });
}

void RowPainter::DrawCross() const {
  if (const std::optional<size_t> row = view_.GetCrossRow()) DrawCrossColumn(GetCenter(*row));
}

}  // namespace quorli
