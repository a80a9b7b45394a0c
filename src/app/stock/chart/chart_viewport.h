#pragma once

#include <cstddef>

namespace quorli {

// Which rows of a chart are in view, and where. Positions are pixels from the chart's left edge.
// While the newest row is at the right edge, it stays there when rows are added or the width
// changes.
class ChartViewport {
 public:
  // Shows the newest 45 rows.
  void Reset();
  void SetWidth(int width);
  void SetRowCount(size_t count);

  void PanBy(float pixels);
  // Keeps what is at x in place. The view shows at least ten rows, and at most all.
  void ZoomTo(float bar_width, float x);

  float bar_width() const { return width_ / rows_in_view(); }
  float GetCenter(size_t row) const {
    return (static_cast<float>(row) + 0.5f - left()) * bar_width();
  }
  // Returns the row in view that is nearest to x. There must be rows.
  size_t GetRowAt(float x) const;
  // The rows from `first` up to `end` are at least partly in view.
  size_t first() const;
  size_t end() const;

  friend bool operator==(const ChartViewport&, const ChartViewport&) = default;

 private:
  float rows_in_view() const;
  float left() const;
  void SetLeft(float left);

  static constexpr float kDefaultRows = 45;
  static constexpr float kFewestRows = 10;

  float width_ = 1;
  float count_ = 0;
  // In rows, so that the view survives a change of width.
  float wanted_rows_ = kDefaultRows;
  float rows_right_of_view_ = 0;
};

}  // namespace quorli
