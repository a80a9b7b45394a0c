/*
 * Checks how quotes, trades and reports turn into chart rows, axes, labels and viewport positions,
 * with fixed inputs and no server. The row tests pass reports, trades, index samples or bars to a
 * builder, lay a live quote over the result where one applies, and compare a single field down the
 * whole list of rows. The axis and viewport tests use numbers small enough to work out by hand.
 */
#include <gmock/gmock.h>

#include "app/stock/chart/chart_colors.h"
#include "app/stock/chart/chart_viewport.h"
#include "app/stock/chart/number_formats.h"
#include "app/stock/chart/row_builders.h"
#include "app/stock/chart/scales.h"
#include "tests/app/stock/stock_texts.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using Chart = WithStockTexts;

// Takes hhmm or hhmmss on 11 July 2026. The clock must parse, because the result is dereferenced
// without a check.
MarketTime At(const std::string& clock) { return *MarketTime::Parse("20260711" + clock); }

// Uses a pointer to member to pull one field out of the rows in order, so that a failed
// ElementsAre prints the whole column.
template <typename T>
std::vector<T> Column(const std::vector<ChartRow>& rows, T ChartRow::* field) {
  std::vector<T> values;
  for (const ChartRow& row : rows) values.push_back(row.*field);
  return values;
}

TEST_F(Chart, FormatsNumbers) {
  // Large numbers keep three significant digits: 12345 / 10000 = 1.2345 gives 1.23萬, and 1234567
  // gives 123萬. FormatChange takes the reference first: from 50 to 48.5 is -1.5, or -3% of 50. A
  // reference of 0 yields a zero change, as there is nothing to divide by.
  const std::pair<std::string, const char*> kCases[] = {
      {FormatBigNumber(9999), "9999"},
      {FormatBigNumber(12345), "1.23萬"},
      {FormatBigNumber(-1234567), "-123萬"},
      {FormatBigNumber(123456789), "1.23億"},
      {FormatBigNumber(12345, 2, true), "+1.23萬"},
      {FormatThousands(1234567), "1,234,567"},
      {FormatThousands(-123), "-123"},
      {FormatChange(50, 48.5f), "-1.50(-3.00%)▼"},
      {FormatChange(100, 103.5f), "+3.50(+3.50%)▲"},
      {FormatChange(50, 50), "0.00(0.00%)"},
      {FormatChange(0, 50), "0.00(0.00%)"},
  };
  for (const auto& [text, expected] : kCases) EXPECT_EQ(text, expected);
  // The packed value has red in its lowest byte and alpha in its highest, so 49 A5 D1 reads
  // backwards after FF. Without the leading # the result is opaque black.
  EXPECT_EQ(PackColor(HexColor("#49A5d1")), 0xFFD1A549);
  EXPECT_EQ(PackColor(HexColor("49a5d1")), 0xFF000000);
}

TEST_F(Chart, AxesHaveWholeTicksAndAreNeverEmpty) {
  // Ten steps of 0.25 cover the span of 2.45, so the top is 21.02 + 2.50 = 23.52 and not the
  // highest price itself.
  EXPECT_NEAR(PriceAxisTop(23.47f, 21.02f, 10).top, 23.52f, 0.0001f);
  // Steps are in hundredths, and a boundary price belongs to the band above it: 9.99 moves by 0.01
  // but 10 already by 0.05.
  for (const auto [price, step] :
       {std::pair{9.99f, 1}, {10, 5}, {50, 10}, {100, 50}, {500, 100}, {1000, 500}}) {
    EXPECT_EQ(PriceAxisStep(price).hundredths, step);
  }
  // Equal bounds, or no rows and an empty quote, must still give an axis with some height, or
  // scaling by it would divide by zero.
  EXPECT_FALSE(FitPriceAxis({20, 20}, 7).IsFlat());
  EXPECT_FALSE(FitIntradayAxis({}, {}, IntradayZoom::kLimits).IsFlat());
  // The top lies strictly above the volume, so 1000 goes on to 2000 while 999 stops at 1000. No
  // volume at all still gives 100.
  for (const auto [volume, top] : {std::pair{0, 100}, {999, 1000}, {1000, 2000}}) {
    EXPECT_EQ(GetRoundVolumeTop({{{.volume = volume}}}), top);
  }
}

TEST_F(Chart, AGridLabelNamesThePriceOfItsLine) {
  for (const float price : {8.0f, 20.0f, 66.7f, 240.0f, 620.0f, 12'600.0f}) {
    const float tick = static_cast<float>(PriceAxisStep(price).hundredths) / 100;
    // Ranges of 1, 5 and 40 ticks try the labels on narrow and wide axes, where the decimals they
    // need differ.
    for (const int ticks : {1, 5, 40}) {
      const PriceAxis axis = FitPriceAxis({price, price + static_cast<float>(ticks) * tick}, 7);
      const float step = (axis.top - axis.bottom) / 7;
      for (int line = 0; line <= 7; ++line) {
        const float value = axis.GetValueAt(static_cast<float>(line) / 7);
        // A label may be rounded, but by no more than about a tenth of the gap between two lines.
        // Since stof stops at a comma, a label such as 12,600 would be read as 12 and fail.
        EXPECT_NEAR(std::stof(axis.Format(value)), value, 0.11f * step) << axis.Format(value);
      }
    }
  }
}

TEST_F(Chart, TheIntradayAxisShowsTheLimitsOrWidensAroundTheOpening) {
  const LiveQuote quote{
      .time = {}, .reference = 100, .open = 102, .limit_up = 110, .limit_down = 90};
  const ChartRow rows[] = {{.high = 103, .low = 97, .close = 98}};
  const IntradayAxis limits = FitIntradayAxis(rows, quote, IntradayZoom::kLimits);
  EXPECT_THAT((std::array{limits.top, limits.reference, limits.bottom}), ElementsAre(110, 100, 90));
  // Around the opening, the axis reaches equally far both ways, as far as the row farthest from
  // 102. The low of 97 is 5 away and the high of 103 just 1, hence 107 and 97.
  const IntradayAxis near = FitIntradayAxis(rows, quote, IntradayZoom::kAroundOpen);
  EXPECT_THAT((std::array{near.top, near.reference, near.bottom}), ElementsAre(107, 102, 97));
}

TEST_F(Chart, TheViewportPansAndZoomsWithinItsRows) {
  ChartViewport view;
  view.SetWidth(450);
  view.SetRowCount(90);
  // The end is one past the last row shown. A width of 450 shows 45 rows here, so a bar is 10 wide
  // at first.
  const auto shown = [&] { return std::pair<int, int>(view.first(), view.end()); };
  EXPECT_EQ(shown(), std::pair(45, 90));
  view.SetRowCount(91);
  EXPECT_EQ(shown(), std::pair(46, 91)) << "follows the newest row";
  // Moves ten bars of 10 back, from 46 to 36. From then on a new row no longer shifts the view.
  view.PanBy(100);
  view.SetRowCount(92);
  EXPECT_EQ(shown(), std::pair(36, 81)) << "stays where the user has put it";

  const size_t held = view.GetRowAt(305);
  // The width is capped at 45, which leaves ten bars in view. The row under x = 305 must stay
  // there, so the first row has to move.
  view.ZoomTo(1000, 305);
  EXPECT_EQ(view.bar_width(), 45);
  EXPECT_EQ(view.GetRowAt(305), held);
  view.PanBy(1e6);
  EXPECT_EQ(shown(), std::pair(0, 10));
  // The smallest width is narrow enough for all 92 rows, so the view starts at 0 whatever the
  // earlier pan was.
  view.ZoomTo(0, 0);
  EXPECT_EQ(shown(), std::pair(0, 92));

  view.SetRowCount(3);
  view.PanBy(-50);
  EXPECT_EQ(shown(), std::pair(0, 3)) << "few rows don't move";
  // With three rows the right part of the view is blank, and a position there is answered with the
  // last row.
  EXPECT_EQ(view.GetRowAt(449), 2u);
}

TEST_F(Chart, DaysAreLabelledByMonthAndEndWithTheLiveQuote) {
  std::vector<CandleChartData> days(4);
  days[0].date = {2025, 12, 29};
  days[1].date = {2026, 1, 2};
  days[2].date = {2026, 7, 9};
  days[3].date = {2026, 7, 10};
  // A label appears where the year changes between monthly rows, and stays empty otherwise. Daily
  // rows do the same by month, except that the first row of a new year shows the year.
  EXPECT_THAT(Column(BuildPeriodRows(days, ChartPeriod::kMonth), &ChartRow::axis_label),
              ElementsAre("2025", "2026", "", ""));
  std::vector<ChartRow> rows = BuildPeriodRows(days, ChartPeriod::kDay);
  EXPECT_THAT(Column(rows, &ChartRow::axis_label), ElementsAre("12", "2026", "07", ""));
  EXPECT_THAT(Column(rows, &ChartRow::date), ElementsAre("2025/12/29", "01/02", "07/09", "07/10"));

  const auto apply = [&](const std::string& clock, float price) {
    ApplyLiveQuote({.time = At(clock), .price = price, .open = 11, .high = 12, .low = 10},
                   ChartPeriod::kDay, &rows);
  };
  // The calls build on one another: 0859 adds nothing, 1030 appends a fifth row, 1031 updates that
  // row, and a price of 0 leaves its close at 12. The reports' own closes are 0 because the test
  // never sets them.
  apply("0859", 11);
  EXPECT_EQ(rows.size(), 4u) << "before the opening";
  apply("1030", 11);
  apply("1031", 12);
  apply("1032", 0);
  EXPECT_THAT(Column(rows, &ChartRow::close), ElementsAre(0, 0, 0, 0, 12));
  EXPECT_EQ(rows.back().date, "07/11");
}

TEST_F(Chart, WeeksAndMonthsEndWithTheLiveQuote) {
  const struct {
    ChartPeriod period;
    MarketDate last_report;
    size_t rows;
    std::string date;
    float open, high, low;
    int32_t volume;
  } kCases[] = {
      {ChartPeriod::kWeek, {2026, 7, 10}, 1, "07/11", 20, 25, 10, 103},  // a Friday
      {ChartPeriod::kWeek, {2026, 7, 6}, 1, "07/11", 20, 25, 10, 103},
      {ChartPeriod::kWeek, {2026, 7, 5}, 2, "07/11", 11, 12, 10, 3},
      {ChartPeriod::kWeek, {2026, 7, 11}, 1, "07/11", 20, 25, 10, 100},
      {ChartPeriod::kMonth, {2026, 7, 1}, 1, "2026/07", 20, 25, 10, 103},
      {ChartPeriod::kMonth, {2026, 6, 30}, 2, "2026/07", 11, 12, 10, 3},
      {ChartPeriod::kMonth, {2025, 7, 10}, 2, "2026/07", 11, 12, 10, 3},
  };
  for (const auto& [period, last_report, count, date, open, high, low, volume] : kCases) {
    CandleChartData report;
    report.date = last_report;
    report.open = 20;
    report.high = 25;
    report.low = 15;
    report.close = 22;
    report.volume = 100;
    std::vector<ChartRow> rows = BuildPeriodRows({&report, 1}, period);
    ApplyLiveQuote(
        {.time = At("1030"), .price = 11.5f, .open = 11, .high = 12, .low = 10, .volume = 3},
        period, &rows);
    SCOPED_TRACE(std::to_string(last_report.month) + "/" + std::to_string(last_report.day));
    EXPECT_EQ(rows.size(), count);
    const ChartRow& row = rows.back();
    EXPECT_EQ(row.date, date);
    EXPECT_EQ(row.volume, volume);
    EXPECT_EQ(std::tuple(row.open, row.high, row.low, row.close),
              std::tuple(open, high, low, 11.5f));
  }
}

TEST_F(Chart, TradesBelongToTheNextFullMinute) {
  // A trade at 09:00:01 goes into the 09:01 row, together with one at exactly 09:01:00. The trade
  // after 13:30:00 is dropped.
  const MatchRow trades[] = {{.time = At("090000"), .price = 10, .total_volume = 5},
                             {.time = At("090001"), .price = 12, .total_volume = 6},
                             {.time = At("090100"), .price = 11, .total_volume = 9},
                             {.time = At("090200"), .price = 11},
                             {.time = At("133000"), .price = 15, .total_volume = 19},
                             {.time = At("133001"), .price = 99, .total_volume = 99}};
  const std::vector<ChartRow> rows = BuildRealTimeRows(trades);
  EXPECT_THAT(Column(rows, &ChartRow::date),
              ElementsAre("09:00:00", "09:01:00", "09:02:00", "13:30:00"));
  EXPECT_THAT(Column(rows, &ChartRow::high), ElementsAre(10, 12, 11, 15));
  // Row volumes are differences between running totals: 9 - 5 = 4, then 19 - 9 = 10. A missing
  // total gives 0 and doesn't disturb the next difference.
  EXPECT_THAT(Column(rows, &ChartRow::volume), ElementsAre(5, 4, 0, 10)) << "one has no total";
  // The average is the plain mean of the trade prices so far, not weighted by volume: (10 + 12 +
  // 11 + 11 + 15) / 5 = 11.8.
  EXPECT_THAT(Column(rows, &ChartRow::avg_price), ElementsAre(10, 11, 11, 11.8f));
}

TEST_F(Chart, AnIndexsLateValuesChangeOnlyItsLastRow) {
  // With five-minute rows, 09:00:05 still counts as 09:00 and 09:03 goes to 09:05. The value of
  // 13:45 overwrites the close of the 13:30 row, whose volume becomes 9 - 4 = 5, while that of
  // 14:00 is ignored.
  const IndexRow samples[] = {{At("090005"), 100, 1, 10}, {At("090300"), 101, 3, 30},
                              {At("090500"), 102, 4, 40}, {At("133000"), 103, 8, 80},
                              {At("134500"), 104, 9, 90}, {At("140000"), 1, 1, 1}};
  const std::vector<ChartRow> rows = BuildIndexRows(samples, 5);
  EXPECT_THAT(Column(rows, &ChartRow::date), ElementsAre("09:00:00", "09:05:00", "13:30:00"));
  EXPECT_THAT(Column(rows, &ChartRow::close), ElementsAre(100, 102, 104));
  EXPECT_THAT(Column(rows, &ChartRow::volume), ElementsAre(1, 3, 5));
  EXPECT_THAT(Column(rows, &ChartRow::trade_value), ElementsAre(10, 30, 50));
}

TEST_F(Chart, ShortBarsAreLabelledByHourAndLongOnesByDay) {
  const KBarRow bars[] = {{At("0930")}, {At("1000")}};
  // The same two bars get different labels: at 5 minutes a new hour earns one, at 30 minutes the
  // second bar has none as the day is unchanged.
  EXPECT_THAT(Column(BuildMinuteRows(bars, 5), &ChartRow::axis_label),
              ElementsAre("07/11 09:30", "07/11 10:00"));
  EXPECT_THAT(Column(BuildMinuteRows(bars, 30), &ChartRow::axis_label),
              ElementsAre("07/11 09:30", ""));
}

}  // namespace
}  // namespace quorli
