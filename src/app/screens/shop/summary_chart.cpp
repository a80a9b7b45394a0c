/*
 * Turns a report of amounts per day, week or month into chart columns. MakeColumns lays out the
 * periods up to now, ReadPeriod finds the start of each report line, and the constructor puts a
 * line's amount into the column with the same start. The largest amount then sets the step between
 * the lines.
 */
#include "app/screens/shop/summary_chart.h"

#include <algorithm>
#include <cstdio>

#include "kit/base/date_time.h"
#include "kit/base/text_table.h"
#include "texts/shop.h"

namespace quorli {
namespace {

constexpr int kDays = 8, kWeeks = 5, kMonths = 6;
constexpr int kWeek = 7;

// Midnight of a day. Months and days beyond their range carry over.
std::tm MakeDay(int year, int month, int day) {
  std::tm time{};
  time.tm_year = year;
  time.tm_mon = month;
  time.tm_mday = day;
  // Lets mktime find out whether daylight saving time applies on that day.
  time.tm_isdst = -1;
  std::mktime(&time);
  return time;
}

std::tm AddDays(const std::tm& time, int days) {
  return MakeDay(time.tm_year, time.tm_mon, time.tm_mday + days);
}

std::vector<SummaryChart::Column> MakeColumns(SummaryGroup group, const std::tm& now) {
  std::vector<SummaryChart::Column> columns;
  if (group == SummaryGroup::kMonth) {
    for (int ago = kMonths - 1; ago >= 0; --ago) {
      // The month may be negative: in February, 1 - 5 is -4, which MakeDay turns into September of
      // the year before.
      const std::tm start = MakeDay(now.tm_year, now.tm_mon - ago, 1);
      columns.push_back({GetText(Text::January + start.tm_mon), start});
    }
    return columns;
  }
  const bool is_weekly = group == SummaryGroup::kWeek;
  // Weeks start on Sunday. On a Wednesday this goes back 3 + 28 = 31 days, to the first of five
  // Sundays. Daily columns go back 7 days, so that today is the eighth.
  const std::tm first =
      AddDays(now, is_weekly ? -AddDays(now, 0).tm_wday - (kWeeks - 1) * kWeek : 1 - kDays);
  for (int i = 0; i < (is_weekly ? kWeeks : kDays); ++i) {
    const std::tm start = AddDays(first, is_weekly ? i * kWeek : i);
    columns.push_back(
        {std::to_string(start.tm_mon + 1) + "/" + std::to_string(start.tm_mday), start});
  }
  return columns;
}

// Weeks are counted from the first of January, "2024-7", and begin on the Sunday before.
std::tm ReadPeriod(const std::string& period, SummaryGroup group) {
  std::tm start{};
  int year = 0;
  int week = 0;
  if (group != SummaryGroup::kWeek) {
    ReadDateTime(period, &start);
  } else if (std::sscanf(period.c_str(), "%4d-%2d", &year, &week) == 2) {
    // For "2024-7" this is the 43rd of January, Monday 12 February, and the next line goes back to
    // Sunday the 11th.
    start = MakeDay(year - 1900, 0, 1 + (week - 1) * kWeek);
    start = AddDays(start, -start.tm_wday);
  }
  return start;
}

// 1, 2, 5, 10 and so on: the smallest that gives fewer than ten lines.
int32_t ChooseStep(int64_t maximum) {
  for (int32_t power = 1;; power *= 10) {
    for (const int32_t step : {power, 2 * power, 5 * power}) {
      // A maximum of 9 gives 1, 10 gives 2 and 50 gives 10. The product is 64 bits wide because
      // ten steps of 500,000,000 don't fit into 32.
      if (maximum < int64_t{10} * step) return step;
    }
  }
}

}  // namespace

SummaryChart::SummaryChart(const SubscribeSummaryReport& report, const std::tm& now)
    : columns(MakeColumns(report.group_type, now)) {
  for (int i = 0; i < kSeries; ++i) {
    // Bit i of types turns on series i.
    if (report.types >> i & 1) series.push_back(i);
  }
  for (const SubscribeSummaryLine& line : report.lines) {
    const std::tm start = ReadPeriod(line.period, report.group_type);
    const auto column = std::ranges::find_if(columns, [&](const Column& candidate) {
      return !IsEarlier(candidate.start, start) && !IsEarlier(start, candidate.start);
    });
    // Lines outside the shown periods are skipped. The check of the type also keeps the index into
    // values within range, as series holds only numbers below kSeries.
    if (column == columns.end() || std::ranges::count(series, line.type) == 0) continue;
    column->values[line.type] = std::max(line.amount, 0);
    maximum = std::max(maximum, line.amount);
  }
  step = ChooseStep(maximum);
}

SummaryRange GetSummaryRange(SummaryGroup group, const std::tm& now) {
  return {MakeColumns(group, now).front().start, AddDays(now, 0)};
}

}  // namespace quorli
