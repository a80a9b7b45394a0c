#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "app/stock/chart/chart_row.h"
#include "app/stock/chart/chart_viewport.h"
#include "app/stock/chart/scales.h"

namespace quorli {

// Takes one value from a row.
using RowValue = std::function<float(const ChartRow& row)>;

// What the panels of one candle chart share: the rows, those in view, and the cross-hair.
class ChartView {
 public:
  // Computes their indicators. The view stays where the user has put it.
  void SetRows(std::vector<ChartRow> rows);
  void Reset();

  const std::vector<ChartRow>& rows() const { return rows_; }
  std::span<const ChartRow> GetRowsInView() const;
  // Of the rows in view.
  ValueRange GetRange(const RowValue& value) const;
  // Widens the range by the values of a line, whose gaps are 0.
  void AddLine(const RowValue& value, ValueRange* range) const;

  // The row under the cross-hair.
  std::optional<size_t> GetCrossRow() const;
  // That row, or else the newest. There must be rows.
  const ChartRow& GetReadoutRow() const { return rows_[GetCrossRow().value_or(rows_.size() - 1)]; }

  ChartViewport viewport;
  std::optional<float> cross_x;

 private:
  std::vector<ChartRow> rows_;
};

}  // namespace quorli
