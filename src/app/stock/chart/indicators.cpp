/*
 * Fills the indicator fields of the rows in place. The averages and cost lines share
 * ComputeMovingMean, and differ in how a row is weighed and where its mean is stored. RSI, KD and
 * MACD carry smoothed values from row to row through Interpolate, so their results depend on the
 * rows before. ComputeIndicators has to average the closes before it computes the Bollinger bands,
 * which read the 20-row mean.
 */
#include "app/stock/chart/indicators.h"

#include <algorithm>
#include <cmath>

namespace quorli {
namespace {

using Rows = std::span<ChartRow>;

struct WeightedSum {
  // A window without any weight gives 0, which a line takes as no point.
  float GetMean() const { return weight > 0 ? static_cast<float>(sum / weight) : 0; }

  double sum = 0;
  double weight = 0;
};

// Calls `store(row, mean)` for each row whose window is full. `weigh(row)` returns a WeightedSum.
void ComputeMovingMean(Rows rows, size_t window, auto weigh, auto store) {
  WeightedSum total;
  for (size_t i = 0; i < rows.size(); ++i) {
    const WeightedSum entering = weigh(rows[i]);
    total = {total.sum + entering.sum, total.weight + entering.weight};
    // With a window of 5, rows 0 to 3 only add to the total. Row 4 stores the first mean, and then
    // row 0 leaves.
    if (i + 1 < window) continue;
    store(rows[i], total.GetMean());
    // The leaving row is weighed a second time, so `store` must not change anything that `weigh`
    // reads.
    const WeightedSum leaving = weigh(rows[i + 1 - window]);
    total = {total.sum - leaving.sum, total.weight - leaving.weight};
  }
}

template <typename T>
void ComputeAverages(Rows rows, T ChartRow::* value, ChartRow::Averages ChartRow::* averages) {
  for (size_t k = 0; k < kAverageWindows.size(); ++k) {
    ComputeMovingMean(
        rows, kAverageWindows[k],
        [=](const ChartRow& row) { return WeightedSum{static_cast<double>(row.*value), 1}; },
        [=](ChartRow& row, float mean) { (row.*averages)[k] = mean; });
  }
}

// The mean of the main force's costs, over the days that have one.
void ComputeMainForceAverages(Rows rows) {
  for (size_t k = 0; k < kCostWindows.size(); ++k) {
    ComputeMovingMean(
        rows, kCostWindows[k],
        [](const ChartRow& row) {
          const float cost = row.costs.main_force_cost;
          // A day without a cost weighs nothing: costs of 0, 100 and 102 have a mean of 101.
          return cost > 0 ? WeightedSum{cost, 1} : WeightedSum();
        },
        [=](ChartRow& row, float mean) {
          // A day without a cost of its own gets no point, even if others in its window have one.
          row.main_force_avg[k] = row.costs.main_force_cost > 0 ? mean : 0;
        });
  }
}

// Each day's mean price for a share, weighted by the lots that the group traded on it.
void ComputeCosts(Rows rows, int32_t CostFigures::* lots, ChartRow::Costs ChartRow::* costs) {
  constexpr double kSharesOfLot = 1000;
  for (size_t k = 0; k < kCostWindows.size(); ++k) {
    ComputeMovingMean(
        rows, kCostWindows[k],
        [=](const ChartRow& row) {
          if (row.volume <= 0) return WeightedSum();
          const double weight = row.costs.*lots;
          // A turnover of 200,000,000 over 2,000 lots is 100 a share. The weight is multiplied in
          // here because GetMean divides by the sum of weights. Days without volume were left out
          // above, as they would divide by 0.
          return WeightedSum{weight * row.trade_value / (row.volume * kSharesOfLot), weight};
        },
        [=](ChartRow& row, float mean) { (row.*costs)[k] = mean; });
  }
}

// Unlike the textbook, the first value leaves out its own row's change and still divides by the
// whole window.
void ComputeRsi(Rows rows, size_t window, float ChartRow::* rsi) {
  const float factor = 1.0f / static_cast<float>(window);
  float gain = 0, loss = 0;
  for (size_t i = 1; i < rows.size(); ++i) {
    const float change = rows[i].close - rows[i - 1].close;
    if (i < window) {
      gain += std::max(change, 0.0f) * factor;
      loss += std::max(-change, 0.0f) * factor;
      continue;
    }
    if (i > window) {
      gain = Interpolate(std::max(change, 0.0f), gain, factor);
      loss = Interpolate(std::max(-change, 0.0f), loss, factor);
    }
    // Average gains of 3 and losses of 1 give 75. If the price hasn't moved at all, the result is
    // 0 instead of 0 / 0.
    rows[i].*rsi = gain + loss > 0 ? gain / (gain + loss) * 100 : 0;
  }
}

void ComputeKd(Rows rows) {
  constexpr size_t kWindow = 9;
  // Both lines start from the middle, and the first values are on the ninth row.
  float k = 50, d = 50;
  for (size_t end = kWindow; end <= rows.size(); ++end) {
    ChartRow& row = rows[end - 1];
    float high = row.high, low = row.low;
    for (const ChartRow& earlier : rows.subspan(end - kWindow, kWindow)) {
      high = std::max(high, earlier.high);
      low = std::min(low, earlier.low);
    }
    const float position = high == low ? 0 : (row.close - low) / (high - low) * 100;
    // D smooths the new K, so K must come first. From 50 and 50, a position of 80 gives a K of 60
    // and a D of about 53.3.
    row.k = k = Interpolate(position, k, 1.0f / 3);
    row.d = d = Interpolate(k, d, 1.0f / 3);
  }
}

// Needs the averages of the close.
void ComputeBollinger(Rows rows) {
  constexpr size_t kWindow = kAverageWindows[kAverage20];
  for (size_t end = kWindow; end <= rows.size(); ++end) {
    ChartRow& row = rows[end - 1];
    const float mean = row.close_ma[kAverage20];
    float squares = 0;
    for (const ChartRow& earlier : rows.subspan(end - kWindow, kWindow)) {
      squares += (earlier.close - mean) * (earlier.close - mean);
    }
    // Divides by the whole window, not by one less. If closes alternate between 98 and 102, the
    // deviation is 2 and the bands are at 96 and 104.
    const float deviation = std::sqrt(squares / kWindow);
    row.boll_upper = mean + 2 * deviation;
    row.boll_lower = mean - 2 * deviation;
  }
}

void ComputeMacd(Rows rows) {
  const auto typical_price = [](const ChartRow& row) {
    return (2 * row.close + row.high + row.low) * 0.25f;
  };
  if (rows.empty()) return;
  // Both averages start at the first price, so that the first row has a MACD of 0.
  float fast = typical_price(rows[0]), slow = fast, signal = 0;
  for (ChartRow& row : rows) {
    // The factors are 2 / (n + 1) for the usual 12, 26 and 9 rows.
    fast = Interpolate(typical_price(row), fast, 2.0f / 13);
    slow = Interpolate(typical_price(row), slow, 2.0f / 27);
    row.macd = signal = Interpolate(fast - slow, signal, 0.2f);
    // Uses the signal just updated, so that ChartRow::dif() gets back fast - slow by adding the
    // two.
    row.macd_osc = fast - slow - signal;
  }
}

}  // namespace

void ComputeIndicators(Rows rows) {
  ComputeAverages(rows, &ChartRow::close, &ChartRow::close_ma);
  ComputeAverages(rows, &ChartRow::volume, &ChartRow::volume_ma);
  ComputeRsi(rows, 5, &ChartRow::rsi5);
  ComputeRsi(rows, 10, &ChartRow::rsi10);
  ComputeKd(rows);
  ComputeBollinger(rows);
  ComputeMacd(rows);
  ComputeMainForceAverages(rows);
  ComputeCosts(rows, &CostFigures::foreign_volume, &ChartRow::foreign_cost);
  ComputeCosts(rows, &CostFigures::credit_volume, &ChartRow::credit_cost);
  ComputeCosts(rows, &CostFigures::financing_volume, &ChartRow::financing_cost);
}

}  // namespace quorli
