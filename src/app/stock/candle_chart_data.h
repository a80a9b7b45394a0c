#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

#include "app/stock/market_time.h"

namespace quorli {

class DocNode;

enum class ChartPeriod { kDay, kWeek, kMonth };

// Lots that each group of investors bought, less those that it sold.
struct InvestorFigures {
  int32_t main_force = 0;
  int32_t foreign = 0;
  int32_t credit = 0;  // investment trusts
  int32_t self = 0;    // dealers, on their own account
  int32_t self_holding = 0;
};

// What the cost lines are computed from. Only days have them.
struct CostFigures {
  float main_force_cost = 0;
  int32_t foreign_volume = 0;
  int32_t credit_volume = 0;
  int32_t financing_volume = 0;
};

// Trading on credit, in lots. Only days have them.
struct MarginFigures {
  int32_t margin_change = 0;
  int32_t short_change = 0;
  int32_t offset_volume = 0;
  int32_t lending_change = 0;
  int32_t margin_balance = 0;
};

// Columns that no chart draws and that the service doesn't explain, in the order of their reports.
struct OtherFigures {
  std::array<float, 2> of_candle{};
  float of_day = 0;
  std::array<int32_t, 3> of_groups{};  // one for each group of institutions
  // Only days have these, from the investor report.
  std::array<int32_t, 13> investor_counts{};
  std::array<float, 4> investor_decimals{};
};

// One day, week or month of a chart report.
struct CandleChartData {
  // Each takes a row of its report, and returns false for one that is too short or lacks its date
  // or a price.
  bool ReadChartRow(const DocNode& row);
  bool ReadWeekRow(const DocNode& row) { return ReadLongRow(row, 0); }
  bool ReadMonthRow(const DocNode& row) { return ReadLongRow(row, 1); }
  // Adds the figures of the investor report to a day.
  bool ReadInvestorRow(const DocNode& row);

  MarketDate date;
  float open = 0;
  float high = 0;
  float low = 0;
  float close = 0;
  float average5 = 0;  // these three are 0 where there is none
  float average20 = 0;
  float average60 = 0;
  int32_t volume = 0;
  double turnover = 0;  // in millions
  InvestorFigures investors;
  CostFigures costs;
  MarginFigures margin;
  OtherFigures others;

 private:
  bool ReadLongRow(const DocNode& row, size_t first_column);
};

// Writes a small PNG of the latest 5-day averages, coloured by the last day's direction.
bool SaveChartSparkline(std::span<const CandleChartData> days, const std::string& path,
                        int width = 64, int height = 34, int margin = 2);

}  // namespace quorli
