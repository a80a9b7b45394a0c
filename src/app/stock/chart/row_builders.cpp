/*
 * Builds chart rows from the different reports. BuildPeriodRows and BuildMinuteRows turn each
 * candle or bar into one row, and ApplyLiveQuote then updates or extends the rows of a period with
 * today's quote. BuildRealTimeRows and BuildIndexRows pass their samples to IntradayRows, which
 * merges those of a minute. There the rows hold the day's running totals until Finish replaces
 * them with what each minute added. The axis labels compare an entry with the one before, so the
 * input should be in order of time.
 */
#include "app/stock/chart/row_builders.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "app/stock/chart/number_formats.h"
#include "app/stock/figures.h"

namespace quorli {
namespace {

constexpr int kLastTradingHour = 13;

std::string FormatMonthAndDay(MarketDate date) { return Printf("%02d/%02d", date.month, date.day); }

// Days of earlier years than the last one have theirs.
std::string FormatDate(MarketDate date, ChartPeriod period, MarketDate last) {
  if (period == ChartPeriod::kMonth) return Printf("%04d/%02d", date.year, date.month);
  return (date.year < last.year ? std::to_string(date.year) + "/" : "") + FormatMonthAndDay(date);
}

// Numbers days, weeks and months one after the other. Weeks begin on Mondays.
int GetPeriodNumber(MarketDate date, ChartPeriod period) {
  constexpr int kDaysSinceMonday = 3;  // on the first day of 1970
  // Consecutive across years: December 2023 is 24288 and January 2024 is 24289.
  if (period == ChartPeriod::kMonth) return date.year * 12 + date.month;
  const std::chrono::sys_days day = std::chrono::year(date.year) / date.month / date.day;
  const int number = day.time_since_epoch().count();
  // The first day of 1970 was a Thursday. Sunday the 4th is day 3 and gives 6 / 7 = 0, Monday the
  // 5th is day 4 and gives 7 / 7 = 1.
  return period == ChartPeriod::kWeek ? (number + kDaysSinceMonday) / 7 : number;
}

std::string FormatClock(int second_of_day) {
  return Printf("%02d:%02d", second_of_day / 3600, second_of_day / 60 % 60);
}

// Marks the first row of a month, or for months and after a change of year, of the year.
std::string GetAxisLabel(MarketDate date, MarketDate previous, ChartPeriod period) {
  const bool is_new_year = date.year != previous.year;
  if (period == ChartPeriod::kMonth) return is_new_year ? std::to_string(date.year) : "";
  if (date.month == previous.month) return "";
  // Without a previous year there is no change to show, so such a bar gets its month.
  return is_new_year && previous.year > 0 ? std::to_string(date.year) : Printf("%02d", date.month);
}

int RoundUp(int seconds, int step) {
  // With a step of 60, 60 stays 60 and 61 becomes 120. Division already rounds negative numbers
  // up, -90 to -60; adding to them first would give 0.
  return (seconds > 0 ? seconds + step - 1 : seconds) / step * step;
}

// Returns what has been added to the day's total. One that couldn't be read is 0, and adds nothing.
template <typename T>
T TakeGrowth(T total, T* last) {
  // Totals of 100, 0 and 150 give 100, 0 and 50. The unread one leaves *last at 100, or the next
  // row would get the whole 150.
  return total < *last ? 0 : total - std::exchange(*last, total);
}

// Gathers prices into one row for each minute of the day.
class IntradayRows {
 public:
  bool empty() const { return minutes_.empty(); }
  ChartRow& last() { return minutes_.back().row; }

  // The returned row is valid until the next call, which may insert a minute and move the others.
  // The minute counts from midnight, time_key from the opening.
  ChartRow& Add(MarketDate day, int time_key, float price, int32_t total_volume) {
    const int minute = (kOpeningSecond + time_key) / 60;
    // Prices nearly always come in the order of time.
    auto place = !empty() && minutes_.back().minute == minute
                     ? minutes_.end() - 1
                     : std::ranges::lower_bound(minutes_, minute, {}, &Minute::minute);
    // Inserting at the lower bound keeps the minutes sorted and unique even when a price comes
    // late, as the search above and the sums in Finish need.
    if (place == minutes_.end() || place->minute != minute) {
      place = minutes_.insert(place, Minute{minute, 0, 0, {}});
      place->row.day = day;
      place->row.date = FormatClock(minute * 60) + ":00";
      place->row.time_key = time_key;
      place->row.open = place->row.high = place->row.low = price;
    }
    ++place->tick_count;
    place->trade_sum += price;
    ChartRow& row = place->row;
    row.high = std::max(row.high, price);
    row.low = std::min(row.low, price);
    row.close = price;
    row.total_volume = total_volume;
    return row;
  }

  // Moves the rows out, so it can be called just once.
  std::vector<ChartRow> Finish() {
    std::vector<ChartRow> rows;
    rows.reserve(minutes_.size());
    double sum = 0, value_before = 0;
    int64_t count = 0;
    int32_t volume_before = 0;
    for (auto& [minute, tick_count, trade_sum, row] : minutes_) {
      sum += trade_sum;
      count += tick_count;
      // The mean is over prices, not over minutes: 10 and 12 in one minute and 14 in the next give
      // 11, then 12.
      row.avg_price = static_cast<float>(sum / static_cast<double>(count));
      row.volume = TakeGrowth(row.total_volume, &volume_before);
      row.trade_value = TakeGrowth(row.trade_value, &value_before);
      rows.push_back(std::move(row));
    }
    return rows;
  }

 private:
  struct Minute {
    int minute;
    int tick_count;
    double trade_sum;
    ChartRow row;
  };
  std::vector<Minute> minutes_;
};

}  // namespace

std::vector<ChartRow> BuildPeriodRows(std::span<const CandleChartData> candles,
                                      ChartPeriod period) {
  std::vector<ChartRow> rows;
  // Leaves room for the row that ApplyLiveQuote may add.
  rows.reserve(candles.size() + 1);
  MarketDate previous;
  for (const CandleChartData& candle : candles) {
    const MarketDate day = candle.date;
    ChartRow::Averages averages{};
    averages[kAverage5] = candle.average5;
    averages[kAverage20] = candle.average20;
    averages[kAverage60] = candle.average60;
    // The averages without a reported value start at 0. The turnover is in millions, the row's
    // trade value is not.
    rows.push_back({.day = day,
                    .date = FormatDate(day, period, candles.back().date),
                    .axis_label = GetAxisLabel(day, std::exchange(previous, day), period),
                    .open = candle.open,
                    .high = candle.high,
                    .low = candle.low,
                    .close = candle.close,
                    .volume = candle.volume,
                    .trade_value = candle.turnover * 1e6,
                    .investors = candle.investors,
                    .costs = candle.costs,
                    .margin = candle.margin,
                    .close_ma = averages});
  }
  return rows;
}

void ApplyLiveQuote(const LiveQuote& quote, ChartPeriod period, std::vector<ChartRow>* rows) {
  const MarketDate today = quote.time.date;
  // A quote older than the last row, or from before the opening hour, leaves the rows alone.
  if (rows->empty() || today < rows->back().day || quote.time.hour() < kOpeningHour) return;
  if (!ArePrices({quote.open, quote.high, quote.low, quote.price})) return;
  if (GetPeriodNumber(rows->back().day, period) != GetPeriodNumber(today, period)) {
    // The rest is filled in below. The new row has no day yet, so it doesn't count as having
    // today, and its volume becomes that of the quote.
    rows->push_back({.open = quote.open, .high = quote.high, .low = quote.low});
  }
  ChartRow& row = rows->back();
  const bool has_today = row.day == today;  // the report may have ended at any hour
  // If the row includes today, adding would count the day twice, so the larger volume is kept.
  // Otherwise 5,000 lots up to yesterday and 800 today make 5,800. This must come before row.day
  // is set.
  row.volume = has_today ? std::max(row.volume, quote.volume) : row.volume + quote.volume;
  row.high = std::max(row.high, quote.high);
  row.low = std::min(row.low, quote.low);
  row.close = quote.price;
  row.day = today;
  row.date = FormatDate(today, period, today);
}

std::vector<ChartRow> BuildMinuteRows(std::span<const KBarRow> bars, int minutes) {
  // Short bars get a label at each new hour too, others just at a new day.
  const bool labels_hours = minutes == 1 || minutes == 5;
  std::vector<ChartRow> rows;
  rows.reserve(bars.size());
  MarketTime previous;
  for (const KBarRow& bar : bars) {
    const bool begins_group =
        bar.time.date != previous.date || (labels_hours && bar.time.hour() != previous.hour());
    previous = bar.time;
    const std::string time =
        FormatMonthAndDay(bar.time.date) + " " + FormatClock(bar.time.second_of_day);
    rows.push_back({.day = bar.time.date,
                    .date = std::to_string(bar.time.date.year) + "/" + time,
                    .axis_label = begins_group ? time : "",
                    .open = bar.open,
                    .high = bar.high,
                    .low = bar.low,
                    .close = bar.close,
                    .volume = bar.volume});
  }
  return rows;
}

std::vector<ChartRow> BuildRealTimeRows(std::span<const MatchRow> trades) {
  IntradayRows rows;
  for (const MatchRow& trade : trades) {
    // A minute is named by its end: a trade 61 seconds after the opening goes to 120. One 30
    // seconds before the opening goes to 0.
    const int time_key = RoundUp(trade.time.second_of_day - kOpeningSecond, 60);
    if (time_key > kTradingSeconds) continue;
    rows.Add(trade.time.date, time_key, trade.price, trade.total_volume);
  }
  return rows.Finish();
}

std::vector<ChartRow> BuildIndexRows(std::span<const IndexRow> samples, int minutes) {
  IntradayRows rows;
  int labelled_hour = -1;
  for (const auto& [time, value, total_volume, trade_value] : samples) {
    if (time.hour() > kLastTradingHour) continue;
    // The closing values are published some minutes after the close.
    if (time.hour() == kLastTradingHour && time.minute() > 30 && !rows.empty()) {
      rows.last().close = value;
      rows.last().total_volume = total_volume;
      rows.last().trade_value = trade_value;
    }
    const int seconds = std::max(time.second_of_day - kOpeningSecond, 0);
    if (seconds > kTradingSeconds) continue;
    // The first sample is placed at the opening whatever its time. Later ones go to the end of
    // their step: with 5 minutes, 301 seconds become 600. Without a step they keep their second,
    // though Add still merges them by minute.
    const int time_key = rows.empty() ? 0 : minutes > 0 ? RoundUp(seconds, 60 * minutes) : seconds;
    ChartRow& row = rows.Add(time.date, time_key, value, total_volume);
    // A running total like the volume, which Finish turns into the minute's share.
    row.trade_value = trade_value;
    // Starting from -1, the exchange is unequal for the first sample and then once whenever the
    // hour changes.
    if (minutes > 0 && std::exchange(labelled_hour, time.hour()) != time.hour()) {
      row.axis_label = FormatClock(time.second_of_day) + ":00";
    }
  }
  return rows.Finish();
}

}  // namespace quorli
