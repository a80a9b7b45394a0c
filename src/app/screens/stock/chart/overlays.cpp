/*
 * Turns the chosen overlays of the candle chart into lines to draw. Each line pairs a series,
 * which also picks the colour of its figures, with a function that reads one value from a row. The
 * cost lines and averages index arrays in the row, so the order of the series must match the order
 * of those arrays.
 */
#include "app/screens/stock/chart/overlays.h"

namespace quorli {
namespace {

// Adds one line for each cost window. The series of a kind must follow each other in the order of
// kCostWindows: for i = 1 the line gets the series after `first` and reads element 1 of the row's
// costs.
void AddCostLines(ChartSeries first, ChartRow::Costs ChartRow::* costs,
                  std::vector<PriceLine>* lines) {
  for (size_t i = 0; i < kCostWindows.size(); ++i) {
    lines->push_back({static_cast<ChartSeries>(first + i),
                      [=](const ChartRow& row) { return (row.*costs)[i]; }});
  }
}

}  // namespace

PriceLine GetAverageLine(ChartSeries average) {
  return {average, [=](const ChartRow& row) { return row.close_ma[average]; }};
}

std::vector<ChartSeries> GetAverages(std::span<const Overlay> overlays) {
  std::vector<ChartSeries> averages;
  for (const Overlay overlay : overlays) {
    if (overlay == Overlay::kShort)
      averages.insert(averages.end(), {kAverage5, kAverage10, kAverage20});
    if (overlay == Overlay::kLong)
      averages.insert(averages.end(), {kAverage60, kAverage120, kAverage240});
  }
  return averages;
}

std::vector<PriceLine> GetPriceLines(std::span<const Overlay> overlays) {
  std::vector<PriceLine> lines;
  for (const Overlay overlay : overlays) {
    if (overlay == Overlay::kMainForce)
      AddCostLines(kMainForce22, &ChartRow::main_force_avg, &lines);
    if (overlay == Overlay::kForeign) AddCostLines(kForeign22, &ChartRow::foreign_cost, &lines);
    if (overlay == Overlay::kCredit) AddCostLines(kCredit22, &ChartRow::credit_cost, &lines);
    if (overlay == Overlay::kFinancing)
      AddCostLines(kFinancing22, &ChartRow::financing_cost, &lines);
    if (overlay != Overlay::kBollinger) continue;
    lines.push_back({kBollinger, &ChartRow::boll_upper});
    lines.push_back({kBollinger, &ChartRow::boll_lower});
    // The middle line is not stored in the row but halfway between the bands: 110 and 90 give 100.
    lines.push_back(
        {kBollinger, [](const ChartRow& row) { return (row.boll_upper + row.boll_lower) / 2; }});
  }
  // The averages come after all other lines, whatever the order of the overlays.
  for (const ChartSeries average : GetAverages(overlays)) lines.push_back(GetAverageLine(average));
  return lines;
}

}  // namespace quorli
