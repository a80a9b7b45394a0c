/*
 * Reads the rows of chart reports into candles, and draws a small picture from finished candles. A
 * row reader wraps its cells in ReportColumns, checks their number once with Has, and then reads
 * columns by fixed numbers. ReadChartRow and ReadLongRow get the date and prices through
 * ReadCandle, while ReadInvestorRow adds figures to a candle that has them. A full day therefore
 * takes two rows: financing_volume and short_change come from the chart row, the other cost and
 * margin figures from the investor row.
 */
#include "app/stock/candle_chart_data.h"

#include <algorithm>
#include <cstring>

#include "app/stock/chart/chart_colors.h"
#include "app/stock/figures.h"
#include "kit/base/documents/doc_node.h"
#include "kit/graphics/image_file.h"

namespace quorli {
namespace {

// The cells of a report row, counted from one of its columns.
class ReportColumns {
 public:
  // A first column past the end gives an empty span, so that Has fails instead of subspan being
  // out of range.
  explicit ReportColumns(const DocNode& row, size_t first = 0)
      : cells_(std::span(row.children()).subspan(std::min(first, row.children().size()))) {}

  bool Has(size_t count) const { return cells_.size() >= count; }
  // Doesn't check the column, so Has must have covered it.
  template <typename T>
  void Read(size_t column, T* figure) const {
    *figure = ReadFigure<T>(cells_[column].value());
  }
  template <typename T, size_t N>
  void Read(const size_t (&columns)[N], std::array<T, N>* figures) const {
    for (size_t i = 0; i < N; ++i) Read(columns[i], &(*figures)[i]);
  }

  // All chart reports begin alike.
  bool ReadCandle(CandleChartData* candle) const {
    const std::optional<MarketDate> date = MarketDate::Parse(cells_[0].value());
    if (!date) return false;
    candle->date = *date;
    Read(3, &candle->open);
    Read(4, &candle->high);
    Read(5, &candle->low);
    Read(6, &candle->close);
    Read(7, &candle->volume);
    Read({8, 9}, &candle->others.of_candle);
    // The figures are already written when the prices are checked, so a candle whose row is
    // refused may be half filled.
    return ArePrices({candle->open, candle->high, candle->low, candle->close});
  }

 private:
  const std::span<const DocNode> cells_;
};

Color GetSparklineColor(std::span<const CandleChartData> days) {
  if (days.size() < 3) return PriceColor(0, 0);
  const CandleChartData& last = days.back();
  const float previous = days[days.size() - 2].close;
  // After an unchanged close the day's own direction decides: closes of 50 and 50 with an open of
  // 49 count as up.
  return PriceColor(last.close == previous ? last.open : previous, last.close);
}

}  // namespace

bool CandleChartData::ReadChartRow(const DocNode& row) {
  const ReportColumns columns(row);
  if (!columns.Has(50) || !columns.ReadCandle(this)) return false;
  columns.Read(22, &turnover);
  columns.Read(23, &average5);
  columns.Read(25, &average20);
  columns.Read(26, &average60);
  columns.Read(42, &costs.financing_volume);
  columns.Read(43, &others.of_day);
  columns.Read(49, &margin.short_change);
  return true;
}

// Columns count from first_column. For a month, column 3 is the row's cell 4, and the row needs 28
// cells.
bool CandleChartData::ReadLongRow(const DocNode& row, size_t first_column) {
  const ReportColumns columns(row, first_column);
  if (!columns.Has(27) || !columns.ReadCandle(this)) return false;
  columns.Read(10, &average5);
  columns.Read(11, &average20);
  columns.Read(12, &average60);
  columns.Read(22, &investors.main_force);
  columns.Read(23, &investors.foreign);
  columns.Read(24, &investors.credit);
  columns.Read(25, &investors.self);
  columns.Read(26, &investors.self_holding);
  // Shorter rows are valid too, and leave these figures as they were.
  if (columns.Has(35)) {
    columns.Read(31, &turnover);
    columns.Read({32, 33, 34}, &others.of_groups);
  }
  return true;
}

// Reads no date, so the caller has to pair the row with the right day.
bool CandleChartData::ReadInvestorRow(const DocNode& row) {
  const ReportColumns columns(row);
  if (!columns.Has(37)) return false;
  columns.Read(3, &costs.foreign_volume);
  columns.Read(5, &investors.foreign);
  columns.Read(10, &costs.credit_volume);
  columns.Read(12, &investors.credit);
  columns.Read(19, &investors.self);
  columns.Read(23, &investors.self_holding);
  columns.Read(27, &margin.margin_change);
  columns.Read(29, &margin.offset_volume);
  columns.Read(30, &margin.lending_change);
  columns.Read(32, &margin.margin_balance);
  columns.Read(35, &investors.main_force);
  columns.Read(36, &costs.main_force_cost);
  columns.Read({8, 15, 22}, &others.of_groups);
  columns.Read({4, 6, 7, 11, 13, 14, 17, 18, 20, 21, 26, 33, 34}, &others.investor_counts);
  columns.Read({9, 16, 25, 28}, &others.investor_decimals);
  return true;
}

bool SaveChartSparkline(std::span<const CandleChartData> days, const std::string& path, int width,
                        int height, int margin) {
  PixelBuffer picture(width, height, 4);
  std::ranges::fill(picture.bytes, 255);
  const auto set_pixel = [&](int x, int y_from_bottom, PackedColor color) {
    std::memcpy(picture.Row(y_from_bottom) + 4 * x, &color, 4);
  };

  const PackedColor color = PackColor(GetSparklineColor(days));
  // The scale covers up to `width` days, a few more than are drawn: 64 against 56 with the default
  // sizes.
  days = days.last(std::min<size_t>(days.size(), width));
  float low = 100'000, high = 0;
  for (const CandleChartData& day : days) {
    high = std::max({high, day.high, day.average5});
    low = std::min({low, day.low, day.average5});
  }
  const int inner = margin + 2;
  // Without days, low stays above high, and with equal prices there is no range to divide by.
  // Either way only the axes are drawn.
  const int count = high > low ? std::min<int>(width - 2 * inner, days.size()) : 0;
  const float rows = static_cast<float>(std::max(height - 2 * inner - 1, 0));
  for (int age = 0; age < count; ++age) {
    const float y = rows * (days[days.size() - 1 - age].average5 - low) / (high - low);
    // The newest day is at the right. By default x runs from 59 down to 4, and y from 4 to 29,
    // clear of the axes.
    set_pixel(width - inner - 1 - age, static_cast<int>(y + inner + 0.5f), color);
  }

  constexpr PackedColor kAxis = 0xFF808080;
  for (int x = margin; x < width - margin; ++x) set_pixel(x, margin, kAxis);
  for (int y = margin; y < height - margin; ++y) set_pixel(margin, y, kAxis);
  return SaveImageFile(path, picture);
}

}  // namespace quorli
