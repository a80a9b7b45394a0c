/*
 * Builds the reports as tables of text cells, computed anew from the listing, the day and named
 * series of Noise. The chart and the investor report go through ListPeriods, which has DescribeDay
 * work out single days and merges those of a week or month. Held positions come from GetPosition,
 * and their changes from two of its days, so that columns of different reports agree. Rows are
 * filled by column number, and columns that a report leaves out become 0.
 */
#include "server/market/reports.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "kit/base/documents/json.h"
#include "kit/base/printf.h"

namespace quorli {
namespace {

// Charts can't reach back further than this, which is about 120 months.
constexpr int kDaysOfHistory = 3650;
constexpr int kLongestAverage = 60;

// {"Data": [[...], ...]}
class Table {
 public:
  using Cells = std::map<int, std::string>;  // by column; the others are 0

  explicit Table(int columns) : columns_(columns) {}

  // Given cells become JSON strings, the gaps a bare number 0. A cell beyond the table's last
  // column is dropped silently, so a new column may need a wider table.
  void AddRow(const Cells& cells) {
    rows_ += rows_.empty() ? "[" : ",[";
    for (int column = 0; column < columns_; ++column) {
      const auto cell = cells.find(column);
      rows_ += cell == cells.end() ? "0" : '"' + JsonEscape(cell->second) + '"';
      rows_ += column + 1 < columns_ ? ',' : ']';
    }
  }
  std::string ToJson() const { return "{\"Data\":[" + rows_ + "]}"; }

 private:
  const int columns_;
  std::string rows_;
};

std::string Decimal(double number) { return Printf("%.2f", number); }
std::string Whole(double number) { return std::to_string(std::llround(number)); }

// Lots bought less lots sold.
struct Investors {
  double main_force = 0;
  double foreign = 0;
  double trusts = 0;
  double dealers = 0;
};

struct Period {
  // Moves on as days are merged, so a row is dated by the end of its period.
  int last_day = 0;
  Candle candle;
  double turnover = 0;  // in millions
  Investors investors;
};

double GetMeanPrice(const Candle& candle) { return (candle.high + candle.low + candle.close) / 3; }

// Lots that are held, by dealers or on credit. They change slowly.
double GetPosition(const Listing& listing, std::string_view holder, double size, int day) {
  const Noise noise(listing, holder);
  // The waves add up to 0.375 at most, so a position stays between 0.625 and 1.375 times volume
  // and size. The offset takes the faster wave from another stretch of the series.
  const double waves =
      0.3 * noise.Smooth(day, 40) + 0.06 * noise.Smooth(day + 99'999, 6) + 0.015 * noise.At(-day);
  return std::round(listing.volume * size * (1 + waves));
}

double GetPositionChange(const Listing& listing, std::string_view holder, double size, int day) {
  // Subtracts rounded levels, so that reported changes add up to reported levels. Holder and size
  // must therefore be the same as for the level.
  return GetPosition(listing, holder, size, day) - GetPosition(listing, holder, size, day - 1);
}

constexpr double kDealersSize = 0.5, kMarginSize = 0.3;

// Investors keep to a direction for some days, and are more likely to buy on a rising day.
Period DescribeDay(const Listing& listing, int day) {
  const TradingDay trading(listing, day);
  const Candle& candle = trading.candle();
  const auto volume = static_cast<double>(candle.volume);
  // The day's return in units of volatility: with 0.02, a close of 102 after 100 gives 1.
  const double trend = (candle.close / trading.reference() - 1) / listing.volatility;
  const auto get_net = [&](std::string_view group, double share) {
    const Noise noise(listing, group);
    // With 10,000 lots, a share of 0.08, a trend of 1 and noise at 0, the group buys 320 lots net.
    return std::round(volume * share * (0.4 * trend + noise.Smooth(day, 7) + 0.5 * noise.At(-day)));
  };
  // A lot counts as 1000 shares: 2000 lots at a mean of 50 make 100 million. An index takes a flat
  // 55, which agrees with the value of a lot in its quotes.
  const double turnover = volume * (listing.is_index() ? 55 : GetMeanPrice(candle)) / 1000;
  return {day,
          candle,
          turnover,
          {get_net("main force", 0.08), get_net("foreign", 0.06), get_net("trusts", 0.015),
           GetPositionChange(listing, "dealers", kDealersSize, day)}};
}

int GetPeriodNumber(int day, ReportPeriod period) {
  constexpr int kDaysSinceMonday = 3;  // on the first day of 1970
  if (period == ReportPeriod::kDay) return day;
  // Day 0 is a Thursday, so days 0 to 3 are in week 0, and Monday, day 4, begins week 1: (4 + 3) /
  // 7.
  if (period == ReportPeriod::kWeek) return (day + kDaysSinceMonday) / 7;
  const std::chrono::year_month_day date = ToDate(day);
  // December 2024 is 24300 and January 2025 is 24301: the numbers run on over the new year, as
  // ListPeriods needs.
  return int{date.year()} * 12 + static_cast<int>(unsigned{date.month()});
}

// Returns the last periods before today, oldest first.
std::vector<Period> ListPeriods(const Listing& listing, ReportPeriod length, int today, int count) {
  // The second bound leaves out the period in which the history begins, since its first days may
  // be missing and its sums too small.
  const int first = std::max(GetPeriodNumber(today - 1, length) - count + 1,
                             GetPeriodNumber(today - kDaysOfHistory, length) + 1);
  std::vector<Period> periods;
  for (int day = today - kDaysOfHistory; day < today; ++day) {
    const int number = GetPeriodNumber(day, length);
    if (number < first) continue;
    const Period next = DescribeDay(listing, day);
    // Days come in order and period numbers have no gaps, so the size of the list tells what is
    // new: with first at 100 and two periods listed, 102 opens the third, while 101 is merged into
    // the last.
    if (number - first == std::ssize(periods)) {
      periods.push_back(next);
      continue;
    }
    auto& [last_day, candle, turnover, investors] = periods.back();
    last_day = day;
    // The later day extends the earlier candle, which is why the loop must run from old to new.
    candle.Extend(next.candle);
    turnover += next.turnover;
    investors.main_force += next.investors.main_force;
    investors.foreign += next.investors.foreign;
    investors.trusts += next.investors.trusts;
    investors.dealers += next.investors.dealers;
  }
  return periods;
}

// Returns 0 where the history is too short.
std::string GetAverage(const std::vector<Period>& periods, int last, int window) {
  // A window of 5 first fits at index 4, over the closes 0 to 4.
  if (last + 1 < window) return "0";
  double sum = 0;
  for (int i = last + 1 - window; i <= last; ++i) sum += periods[i].candle.close;
  return Decimal(sum / window);
}

Table::Cells MakeChartRow(const Listing& listing, ReportPeriod length,
                          const std::vector<Period>& periods, int index) {
  const auto& [day, candle, turnover, investors] = periods[index];
  Table::Cells cells;
  // The months' report has one more column in front.
  const auto set = [&](int column, std::string text) {
    // The comparison adds 1 for months and 0 otherwise.
    cells[column + (length == ReportPeriod::kMonth)] = std::move(text);
  };
  set(0, FormatDay(day));
  set(3, Decimal(candle.open));
  set(4, Decimal(candle.high));
  set(5, Decimal(candle.low));
  set(6, Decimal(candle.close));
  set(7, std::to_string(candle.volume));
  // Days use other columns than weeks and months, and the same number can differ in meaning: 26 is
  // the longest average for days and the dealers' position for the rest.
  const bool is_day = length == ReportPeriod::kDay;
  set(is_day ? 22 : 31, Decimal(turnover));
  set(is_day ? 23 : 10, GetAverage(periods, index, 5));
  set(is_day ? 25 : 11, GetAverage(periods, index, 20));
  set(is_day ? 26 : 12, GetAverage(periods, index, kLongestAverage));
  if (is_day) {
    set(42, Whole(0.05 * listing.volume * (1.5 + Noise(listing, "financing").Smooth(day, 5))));
    set(49, Whole(GetPositionChange(listing, "short", 0.04, day)));
  } else {
    set(22, Whole(investors.main_force));
    set(23, Whole(investors.foreign));
    set(24, Whole(investors.trusts));
    set(25, Whole(investors.dealers));
    set(26, Whole(GetPosition(listing, "dealers", kDealersSize, day)));
  }
  return cells;
}

}  // namespace

std::string WriteStockList() {
  Table table(10);
  for (const Listing& listing : GetListings()) {
    if (listing.is_index()) continue;
    table.AddRow({{0, std::string(listing.code)},
                  {1, std::string(listing.name)},
                  {3, std::string(listing.industry)},
                  {6, std::to_string(listing.volume * 40)}});
  }
  return table.ToJson();
}

std::string WriteChartReport(const Listing& listing, ReportPeriod period, int today, int count) {
  // Reads earlier periods too, so that the oldest row shown still has its longest average. They
  // get no rows of their own.
  const std::vector<Period> periods = ListPeriods(listing, period, today, count + kLongestAverage);
  Table table(period == ReportPeriod::kDay ? 50 : 36);
  const int size = static_cast<int>(periods.size());
  // Goes from the newest back, and stops early when the history is shorter than `count`.
  for (int i = size - 1; i >= std::max(size - count, 0); --i) {
    table.AddRow(MakeChartRow(listing, period, periods, i));
  }
  return table.ToJson();
}

std::string WriteInvestorReport(const Listing& listing, int today, int count) {
  // The rows keep the order of ListPeriods, oldest first, unlike those of the chart.
  Table table(37);
  for (const auto& [day, candle, turnover, investors] :
       ListPeriods(listing, ReportPeriod::kDay, today, count)) {
    const auto volume = static_cast<double>(candle.volume);
    // Columns 3 and 10 add the net to a base share of the volume if it is positive. With 10,000
    // lots, a foreign net of 300 gives 1800 and 300, and one of -300 gives 1500 and -300, so
    // purchases less net stay positive.
    table.AddRow({{0, FormatDay(day)},
                  {3, Whole(0.15 * volume + std::max(investors.foreign, 0.0))},
                  {5, Whole(investors.foreign)},
                  {10, Whole(0.005 * volume + std::max(investors.trusts, 0.0))},
                  {12, Whole(investors.trusts)},
                  {19, Whole(investors.dealers)},
                  {23, Whole(GetPosition(listing, "dealers", kDealersSize, day))},
                  {27, Whole(GetPositionChange(listing, "margin", kMarginSize, day))},
                  {29, Whole(0.002 * volume * (1.2 + Noise(listing, "offset").At(day)))},
                  {30, Whole(GetPositionChange(listing, "lending", 0.1, day))},
                  {32, Whole(GetPosition(listing, "margin", kMarginSize, day))},
                  {35, Whole(investors.main_force)},
                  {36, Decimal(GetMeanPrice(candle))}});
  }
  return table.ToJson();
}

// The past year, newest first.
std::string WriteCalendar(const Listing& listing, int today) {
  constexpr struct {
    const char* name;
    int days_between;
  } kEvents[] = {{"除息", 365},       {"除權", 730},    {"股東會", 365},
                 {"法人說明會", 182}, {"季報公布", 91}, {"月營收公布", 30}};
  Table table(6);
  // Includes today, unlike the reports that end with the day before.
  for (int day = today; day > today - 365; --day) {
    for (const auto& [name, days_between] : kEvents) {
      // Noise at 0 is fixed for a listing and an event, so the phase, from 0 to 2000, is the same
      // on all days and the dates stay put as `today` moves on.
      const int phase = static_cast<int>(1000 * (Noise(listing, name).At(0) + 1));
      // A phase of 500 puts a 30-day event on day 20,020, as 20,520 is 684 times 30. An event of
      // 365 days falls once into the year, one of 730 days perhaps not at all.
      if ((day + phase) % days_between == 0) table.AddRow({{2, FormatDay(day)}, {3, name}});
    }
  }
  return table.ToJson();
}

}  // namespace quorli
