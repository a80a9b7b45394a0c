/*
 * Computes the indicators for a table of 125 days and compares them with the values stored beside
 * the inputs. A line of the table supplies a row's inputs first and then its expected results, in
 * the order in which ListIndicators collects them.
 */
#include "app/stock/chart/indicators.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <sstream>

#include "tests/support/paths.h"

namespace quorli {
namespace {

// In the order of the table's columns.
std::vector<float> ListIndicators(const ChartRow& row) {
  std::vector<float> values;
  const auto add = [&](std::span<const float> more) {
    values.insert(values.end(), more.begin(), more.end());
  };
  add(row.close_ma);
  add(row.volume_ma);
  add({{row.rsi5, row.rsi10, row.k, row.d, row.boll_upper, row.boll_lower, row.macd,
        row.macd_osc}});
  for (const auto& costs :
       {row.main_force_avg, row.foreign_cost, row.credit_cost, row.financing_cost}) {
    add(costs);
  }
  return values;
}

TEST(Indicators, AgreeWithIndependentlyComputedValues) {
  std::ifstream table(SourceFile("tests/app/stock/indicators.tsv"));
  std::vector<ChartRow> rows;
  std::vector<std::vector<double>> expected;
  for (std::string line; std::getline(table, line);) {
    // Skips headings and remarks. An empty line is skipped too, as line[0] is then the NUL.
    if (!std::isdigit(line[0])) continue;
    std::istringstream cells(line);
    ChartRow& row = rows.emplace_back();
    cells >> row.high >> row.low >> row.close >> row.volume >> row.trade_value >>
        row.costs.main_force_cost >> row.costs.foreign_volume >> row.costs.credit_volume >>
        row.costs.financing_volume;
    // Takes the rest of the line after the nine inputs.
    expected.emplace_back(std::istream_iterator<double>(cells), std::istream_iterator<double>());
  }
  // Without this, a missing table would leave no rows and the test would pass unnoticed.
  ASSERT_EQ(rows.size(), 125u);

  ComputeIndicators(rows);
  for (size_t day = 0; day < rows.size(); ++day) {
    const std::vector<float> values = ListIndicators(rows[day]);
    ASSERT_EQ(values.size(), expected[day].size());
    for (size_t i = 0; i < values.size(); ++i) {
      // The allowance is 0.001 up to a value of 50 and grows from there: 20 for 1,000,000.
      ASSERT_NEAR(values[i], expected[day][i],
                  std::max(0.001, 0.00002 * std::abs(expected[day][i])))
          << "row " << day << ", indicator " << i;
    }
  }
}

}  // namespace
}  // namespace quorli
