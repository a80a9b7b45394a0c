#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "app/stock/candle_chart_data.h"
#include "app/stock/chart/chart_colors.h"

namespace quorli {

// The averages are means over so many rows.
inline constexpr std::array kAverageWindows{5, 10, 20, 60, 120, 240};
// Those of the close that come with a report.
inline constexpr std::array kReportedAverages{kAverage5, kAverage20, kAverage60};
inline constexpr std::array kCostWindows{22, 67};

// One bar of any chart. A line's value is 0 where the line has no point.
struct ChartRow {
  using Averages = std::array<float, kAverageWindows.size()>;
  using Costs = std::array<float, kCostWindows.size()>;

  float dif() const { return macd + macd_osc; }

  MarketDate day = {};
  std::string date = {};        // as the cross-hair shows it
  std::string axis_label = {};  // empty for most bars
  int32_t time_key = 0;         // intraday: seconds since the opening

  float open = 0;
  float high = 0;
  float low = 0;
  float close = 0;
  int32_t volume = 0;
  int32_t total_volume = 0;  // intraday: of the day so far
  double trade_value = 0;
  float avg_price = 0;  // intraday: the mean of the day's prices so far
  InvestorFigures investors = {};
  CostFigures costs = {};
  MarginFigures margin = {};

  // Set by ComputeIndicators.
  Averages close_ma{};
  Averages volume_ma{};
  Costs main_force_avg{};
  Costs foreign_cost{};
  Costs credit_cost{};
  Costs financing_cost{};
  float macd = 0;  // the signal line
  float macd_osc = 0;
  float rsi5 = 0;
  float rsi10 = 0;
  float k = 0;
  float d = 0;
  float boll_upper = 0;
  float boll_lower = 0;
};

}  // namespace quorli
