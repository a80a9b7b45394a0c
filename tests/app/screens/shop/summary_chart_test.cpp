/*
 * Checks that a chart of subscriptions puts each line of a report into the right day, week or
 * month, and that its axis fits the amounts. The tests build a report with a single line and
 * compare the finished columns, written as text, with a table. The page is also checked for the
 * end of the range that it asks the server for.
 */
#include "app/screens/shop/summary_chart.h"

#include "app/screens/shop/summary_ui.h"
#include "kit/base/date_time.h"
#include "tests/app/screens/page_fixture.h"
#include "tests/zone_scope.h"

namespace quorli {
namespace {

std::tm Day(const char* text) {
  std::tm time{};
  ReadDateTime(text, &time);
  return time;
}

// Its columns as "period=joined".
std::string Describe(const SummaryChart& chart) {
  std::string text;
  for (const auto& column : chart.columns) {
    text += column.period + "=" + std::to_string(column.values[0]) + " ";
  }
  return text;
}

SubscribeSummaryReport Report(SummaryGroup group, const char* period, int amount, int type = 0) {
  SubscribeSummaryReport report;
  report.types = 0b11;
  report.group_type = group;
  SubscribeSummaryLine& line = report.lines.emplace_back();
  line.period = period;
  line.amount = amount;
  line.type = type;
  return report;
}

TEST(SummaryChartTest, EachLineFindsItsPeriod) {
  const Assets texts;
  using enum SummaryGroup;
  // A chart has 8 days, 5 weeks or 6 months, and the last column holds the present. Weeks begin on
  // Sunday, and week 1 is the one with January 1: for 2024 it begins on 12/31, and week 4 begins
  // three weeks later, on 1/21.
  const struct {
    SummaryGroup group;
    const char* now;
    const char* period;
    const char* asked_from;
    const char* columns;
  } cases[] = {
      {kDay, "2024/3/3 15:0:0", "2024/2/29 0:0:0", "2024/2/25 0:0:0",
       "2/25=0 2/26=0 2/27=0 2/28=0 2/29=7 3/1=0 3/2=0 3/3=0 "},
      {kDay, "2024/3/3 15:0:0", "2024/3/3 0:0:0", "2024/2/25 0:0:0",  // today
       "2/25=0 2/26=0 2/27=0 2/28=0 2/29=0 3/1=0 3/2=0 3/3=7 "},
      {kWeek, "2024/1/17 9:0:0", "2024-1", "2023/12/17 0:0:0",  // a Wednesday
       "12/17=0 12/24=0 12/31=7 1/7=0 1/14=0 "},
      {kWeek, "2024/1/21 9:0:0", "2024-4", "2023/12/24 0:0:0",  // a Sunday
       "12/24=0 12/31=0 1/7=0 1/14=0 1/21=7 "},
      {kMonth, "2024/2/10 0:0:0", "2023/12/1 0:0:0", "2023/9/1 0:0:0",
       "9月=0 10月=0 11月=0 12月=7 1月=0 2月=0 "},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Describe(SummaryChart(Report(c.group, c.period, 7), Day(c.now))), c.columns);
    EXPECT_EQ(WriteDateTime(GetSummaryRange(c.group, Day(c.now)).start), c.asked_from);
  }
}

TEST_F(PageTest, AChartEndsWithTheServersDayWhereverTheUserIs) {
  SummaryUI& page = MakeChild<SummaryUI>(page_);
  page.SetChannel(MakeRef<Channel>());
  Enter(page);
  // In such zone names the sign is reversed: FAR-14 is 14 hours ahead of UTC and FAR+12 is 12
  // hours behind.
  for (const char* zone : {"FAR-14", "FAR+12"}) {  // it is never the same day in both
    const ZoneScope abroad(zone);
    Click("PageButton1");
    std::tm today = ZoneTimeNow(8);
    today.tm_hour = today.tm_min = today.tm_sec = 0;
    EXPECT_EQ(*server_.Find("getSubscribeSummaryList")->GetParam("end_time"), WriteDateTime(today));
  }
}

TEST(SummaryChartTest, TheAxisFitsWhatIsShown) {
  // The maximum is at least 5. In these cases the step is the smallest of 1, 2 or 5 times a power
  // of ten that leaves fewer than ten steps: 19 / 2 is 9.5, but 50 / 5 is 10, so 50 takes steps of
  // 10. Type 7 isn't among the report's types, so its 90 isn't counted.
  const struct {
    int amount, type, maximum, step;
  } cases[] = {{4, 0, 5, 1},    {19, 1, 19, 2}, {37, 0, 37, 5},
               {50, 0, 50, 10}, {90, 7, 5, 1},  {2147483647, 0, 2147483647, 500000000}};
  for (const auto& c : cases) {
    const SummaryChart chart(Report(SummaryGroup::kDay, "2024/3/1", c.amount, c.type),
                             Day("2024/3/3"));
    EXPECT_EQ(chart.maximum, c.maximum);
    EXPECT_EQ(chart.step, c.step);
  }
}

}  // namespace
}  // namespace quorli
