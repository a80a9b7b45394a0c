/*
 * Drives the calendar dialog as a user would, by clicks and keys, and reads the outcome from its
 * caption, from GetTime() and from the answer that its page receives. Show() sets a date and opens
 * the dialog; Press() turns a column and a week into a click on the grid. A month can be shown
 * without a day, and much of what is checked concerns how that state comes about and ends.
 */
#include "app/core/dialogs/calendar_ui.h"

#include "kit/base/date_time.h"
#include "kit/ui/controls/label.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// tm counts years from 1900 and months from 0, so February 2024 is stored as 124 and 1.
std::tm MakeDate(int year, int month, int day) {
  std::tm date{};
  date.tm_year = year - 1900;
  date.tm_mon = month - 1;
  date.tm_mday = day;
  return date;
}

class TestCalendar : public CalendarUI {
 public:
  int changes = 0;

 private:
  void OnMonthShown() override { ++changes; }
};

class CalendarUITest : public StageFixture {
 protected:
  // Early enough that it is no limit to the dates used below, unless a test sets its own.
  CalendarUITest() { calendar_.SetMinDate(2000, 1, 1); }

  void Show(int year, int month, int day) {
    calendar_.SetTime(MakeDate(year, month, day));
    calendar_.ShowModal();
    stage_.Wait(0.1f);
  }
  // The day in that column and week, both from 0.
  void Press(int column, int week) {
    // Clicks the middle of a cell: one of seven columns, and rows of a sixth of the height that
    // start one row down. Week 0 is at 3/12 and week 5 at 13/12, which is below the panel's own
    // bounds.
    const Rect grid = calendar_.project().Find("CalenderPanel")->bounds();
    const int x = grid.left + grid.width() * (2 * column + 1) / 14;
    const int y = grid.top + grid.height() * (2 * week + 3) / 12;
    Do("click=" + std::to_string(x) + "," + std::to_string(y));
  }
  std::string GetCaption() {
    return calendar_.project().Find<KW_Label>("CalMonthLabel")->caption();
  }

  TestPage& page_ = Open<TestPage>();
  TestCalendar& calendar_ = MakeChild<TestCalendar>(page_);
};

TEST_F(CalendarUITest, GivesTheDayThatWasPressed) {
  Show(2024, 2, 1);
  // February 2024 begins in column 4, so four weeks further down is 1 + 28 = 29.
  Press(4, 4);
  EXPECT_EQ(GetCaption(), "2024年2月29日");
  Press(5, 4);  // behind the end of the month
  EXPECT_EQ(GetCaption(), "2024年2月29日");
  Do("click=OkButton");
  EXPECT_THAT(page_.answers, ElementsAre("CalendarUI=1"));
  std::tm time{};
  time.tm_hour = 8;
  // Only the date is filled in; the hour set before stays.
  calendar_.GetTime(&time);
  EXPECT_EQ(WriteDateTime(time), "2024/2/29 8:0:0");
}

TEST_F(CalendarUITest, ReachesTheSixthWeek) {
  Show(2025, 3, 1);
  // March 2025 begins in column 6, so column 1 of week 5 is 1 - 5 + 35 = 31.
  Press(1, 5);
  EXPECT_EQ(GetCaption(), "2025年3月31日");
}

TEST_F(CalendarUITest, TurnsFromYearToYearWithoutADay) {
  Show(2024, 12, 31);
  Do("click=CalNextPanel");
  EXPECT_EQ(GetCaption(), "2025年1月");
  Do("click=CalPrevPanel");
  EXPECT_EQ(GetCaption(), "2024年12月");
  std::tm time{};
  calendar_.GetTime(&time);
  EXPECT_EQ(time.tm_mday, CalendarUI::kNoDay);
  Do("key=escape");
  EXPECT_THAT(page_.answers, ElementsAre("CalendarUI=0"));
}

TEST_F(CalendarUITest, KeepsEarlierDaysFromBeingPicked) {
  calendar_.SetMinDate(2025, 3, 15);
  Show(2025, 3, 20);
  // This is the 14th, one day too early; the next column is the 15th, the first day allowed.
  Press(5, 2);
  EXPECT_EQ(GetCaption(), "2025年3月20日");
  Press(6, 2);
  EXPECT_EQ(GetCaption(), "2025年3月15日");
  Do("key=left");
  EXPECT_EQ(GetCaption(), "2025年3月15日");
  // An empty time takes the day away but keeps the month. The earlier month can still be looked
  // at, though none of its days can be picked.
  calendar_.SetTime({});
  EXPECT_EQ(GetCaption(), "2025年3月");
  Do("click=CalPrevPanel");
  Press(3, 2);
  EXPECT_EQ(GetCaption(), "2025年2月");
}

TEST_F(CalendarUITest, ListensToKeys) {
  Show(2024, 2, 27);
  // A week on from the 27th is 5 March, as this February has 29 days, and two days back is the
  // 3rd. Turning the page instead drops the day, and the next arrow starts at the 1st.
  for (const char* key : {"down", "left", "left"}) Do(std::string("key=") + key);
  EXPECT_EQ(GetCaption(), "2024年3月3日");
  Do("key=up");
  Do("key=right");
  EXPECT_EQ(GetCaption(), "2024年2月26日");
  Do("key=page_down");
  EXPECT_EQ(GetCaption(), "2024年3月");
  Do("key=right");
  EXPECT_EQ(GetCaption(), "2024年3月1日");
  Do("key=enter");
  EXPECT_THAT(page_.answers, ElementsAre("CalendarUI=1"));
}

// The page would go on with its former date, and nobody would notice.
TEST_F(CalendarUITest, TakesNoMonthWithoutADay) {
  Show(2024, 2, 27);
  Do("key=page_down");
  EXPECT_FALSE(calendar_.Require("OkButton")->enabled());
  // Without a day, the first enter only picks the 1st; the second one confirms it.
  Do("key=enter");
  EXPECT_EQ(GetCaption(), "2024年3月1日");
  EXPECT_THAT(page_.answers, IsEmpty());
  Do("key=enter");
  EXPECT_THAT(page_.answers, ElementsAre("CalendarUI=1"));
}

TEST_F(CalendarUITest, TellsOnlyOfOtherDates) {
  calendar_.ShowMonth(2025, 7, 1);
  calendar_.ShowMonth(2025, 7, 1);
  EXPECT_EQ(calendar_.changes, 1);
  // The same month without its day counts as another date.
  calendar_.ShowMonth(2025, 7);
  EXPECT_EQ(calendar_.changes, 2);
}

}  // namespace
}  // namespace quorli
