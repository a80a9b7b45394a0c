#pragma once

#include "app/screens/stock/chart/chart_panel.h"
#include "app/screens/stock/chart/panel_painter.h"

namespace quorli {

// Draws the rows that a chart has in view into one of its panels.
class RowPainter : public PanelPainter {
 public:
  RowPainter(const ChartPanel& panel, const ValueScale& scale)
      : PanelPainter(panel.picture, panel.area, scale, panel.font), view_(panel.view) {}

  // From now on, cuts off rows that are partly in view.
  void Clip() const {
    picture().SetClip(Rect{area().left, area().top - 1, area().right, area().bottom + 2});
  }

  void DrawCandles() const;
  // In the colours of their candles.
  void DrawVolumes() const;
  // Red above zero, green below.
  void DrawSignedBars(const RowValue& value) const;
  enum class Zero { kIsGap, kIsValue };
  void DrawSeries(const RowValue& value, const Color& color, Zero zero = Zero::kIsGap) const;
  void DrawBand(const RowValue& upper, const RowValue& lower, const Color& color) const;
  // The highest and the lowest price.
  void DrawMarks() const;
  // A triangle at the bottom, under the oldest row of an average's window.
  void DrawWindowMarker(size_t window, const Color& color) const;
  void DrawTimeLabels();
  // The vertical line, if the cross-hair is on.
  void DrawCross() const;

 private:
  int GetBodyWidth() const;
  float GetCenter(size_t row) const { return view_.viewport.GetCenter(row); }
  // Calls `draw(x, rows)` with the rows whose middles share a column of pixels.
  void ForEachColumn(auto draw) const {
    const std::span<const ChartRow> rows = view_.rows();
    const size_t end = view_.viewport.end();
    for (size_t first = view_.viewport.first(), last = first; first < end; first = last) {
      const float x = GetCenter(first);
      while (last < end && GetColumn(GetCenter(last)) == GetColumn(x)) ++last;
      draw(x, rows.subspan(first, last - first));
    }
  }
  // Reaches one point beyond the view on both sides, so that lines run to the edges.
  std::vector<Vertex> GetPoints(const RowValue& value, Zero zero) const;

  const ChartView& view_;
};

}  // namespace quorli
