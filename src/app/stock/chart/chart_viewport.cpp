/*
 * Derives the rows in view from the row count, the rows wanted and the rows hidden at the right.
 * Panning and zooming work out a new left edge, which SetLeft limits and turns back into hidden
 * rows.
 */
#include "app/stock/chart/chart_viewport.h"

#include <algorithm>
#include <cmath>

namespace quorli {

void ChartViewport::Reset() {
  wanted_rows_ = kDefaultRows;
  rows_right_of_view_ = 0;
}

void ChartViewport::SetWidth(int width) { width_ = static_cast<float>(std::max(width, 1)); }

void ChartViewport::SetRowCount(size_t count) {
  // Must be read before the count changes. With 100 rows, 45 in view and 10 hidden, left is 45; at
  // 101 rows, 11 are hidden and left stays 45.
  const float old_left = left();
  count_ = static_cast<float>(count);
  if (rows_right_of_view_ > 0) SetLeft(old_left);
}

void ChartViewport::PanBy(float pixels) { SetLeft(left() - pixels / bar_width()); }

void ChartViewport::ZoomTo(float new_bar_width, float x) {
  const float held = left() + x / bar_width();
  const float rows = width_ / std::max(new_bar_width, 0.001f);
  wanted_rows_ = std::clamp(rows, kFewestRows, std::max(count_, kFewestRows));
  // bar_width() has changed since `held` was computed.
  SetLeft(held - x / bar_width());
}

size_t ChartViewport::GetRowAt(float x) const {
  const float row = std::clamp(left() + x / bar_width(), 0.0f, count_);
  // The right edge itself would give the row after the last.
  return std::clamp(static_cast<size_t>(row), first(), end() - 1);
}

size_t ChartViewport::first() const { return static_cast<size_t>(left()); }

size_t ChartViewport::end() const {
  return static_cast<size_t>(std::ceil(count_ - rows_right_of_view_));
}

// Few rows fill the chart, but never grow wider than the largest zoom makes them.
float ChartViewport::rows_in_view() const {
  return std::min(wanted_rows_, std::max(count_, kFewestRows));
}

float ChartViewport::left() const {
  return std::max(count_ - rows_right_of_view_ - rows_in_view(), 0.0f);
}

void ChartViewport::SetLeft(float left) {
  const float last_left = std::max(count_ - rows_in_view(), 0.0f);
  rows_right_of_view_ = last_left - std::clamp(left, 0.0f, last_left);
}

}  // namespace quorli
