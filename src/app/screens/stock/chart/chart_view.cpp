/*
 * Holds the rows of a chart and answers the panels' questions about the part that the viewport
 * shows.
 */
#include "app/screens/stock/chart/chart_view.h"

#include "app/stock/chart/indicators.h"

namespace quorli {

void ChartView::SetRows(std::vector<ChartRow> rows) {
  rows_ = std::move(rows);
  ComputeIndicators(rows_);
  // The viewport's first and end index rows_, so it must learn the new count before anyone asks
  // for the rows in view.
  viewport.SetRowCount(rows_.size());
}

// Leaves cross_x set; GetCrossRow gives nothing while there are no rows.
void ChartView::Reset() {
  viewport.Reset();
  SetRows({});
}

std::span<const ChartRow> ChartView::GetRowsInView() const {
  return std::span(rows_).subspan(viewport.first(), viewport.end() - viewport.first());
}

ValueRange ChartView::GetRange(const RowValue& value) const {
  ValueRange range;
  for (const ChartRow& row : GetRowsInView()) range.Add(value(row));
  return range;
}

void ChartView::AddLine(const RowValue& value, ValueRange* range) const {
  for (const ChartRow& row : GetRowsInView()) {
    if (const float point = value(row); point > 0) range->Add(point);
  }
}

std::optional<size_t> ChartView::GetCrossRow() const {
  if (!cross_x || rows_.empty()) return std::nullopt;
  return viewport.GetRowAt(*cross_x);
}

}  // namespace quorli
