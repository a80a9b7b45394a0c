/*
 * Turns the wheels of a time picker with keys, the mouse wheel, a click and a drag, and reads the
 * time from its caption. The fixture opens the picker at 23:59, from where one step leads over the
 * end of a wheel. A caption is read only after a wait, since the wheels go on moving after the
 * input.
 */
#include "app/core/dialogs/time_picker_ui.h"

#include "kit/base/date_time.h"
#include "kit/ui/controls/label.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

class TimePickerUITest : public StageFixture {
 protected:
  TimePickerUITest() {
    std::tm time{};
    time.tm_hour = 23;
    time.tm_min = 59;
    picker_.SetTime(time);
    picker_.ShowModal();
  }

  // Once the wheels are at rest.
  std::string GetCaption() {
    stage_.Wait(1.5f);
    return picker_.project().Find<KW_Label>("TimeLabel")->caption();
  }

  TestPage& page_ = Open<TestPage>();
  TimePickerUI& picker_ = MakeChild<TimePickerUI>(page_);
};

TEST_F(TimePickerUITest, WheelsTurnRoundWithKeysAndWheel) {
  EXPECT_EQ(GetCaption(), "下午11:59");
  // From 23 the hour goes on to 0, shown as 12 in the morning, and the minutes stay.
  Do("key=down");
  EXPECT_EQ(GetCaption(), "上午12:59");
  Do("key=right");
  // 59, 0, 1, 2: the minutes start again without moving the hour.
  for (int i = 0; i < 3; ++i) Do("key=down");
  EXPECT_EQ(GetCaption(), "上午12:02");
  Do("hover=HourPanel");
  // Two notches back from 0 are 23 and 22.
  Do("wheel=1");
  Do("wheel=1");
  EXPECT_EQ(GetCaption(), "下午10:02");
  Do("key=enter");
  EXPECT_THAT(page_.answers, testing::ElementsAre("TimePickerUI=1"));
  std::tm time = LocalTimeNow();
  time.tm_mday = 7;
  picker_.GetTime(&time);
  EXPECT_EQ(time.tm_mday, 7);
  EXPECT_EQ(time.tm_hour, 22);
  EXPECT_EQ(time.tm_min, 2);
  EXPECT_EQ(time.tm_sec, 0);
}

TEST_F(TimePickerUITest, AWheelFollowsTheFingerAndRestsOnAValue) {
  const Rect wheel = picker_.project().Find("MinutePanel")->bounds();
  const int row = wheel.height() / 5;
  const int x = (wheel.left + wheel.right) / 2;
  // The middle of the first of five rows is two above the chosen one, so 59 becomes 57.
  Do("click=" + std::to_string(x) + "," + std::to_string(wheel.top + row / 2));
  EXPECT_EQ(GetCaption(), "下午11:57");
  Do("press=MinutePanel");
  // A third of a row too far, so that the wheel has to settle by itself.
  Do("drag=0," + std::to_string(-row * 3 - row / 3));
  const std::string caption = GetCaption();
  const KW_Label& label = *picker_.project().Find<KW_Label>("TimeLabel");
  stage_.Wait(1);
  EXPECT_EQ(label.caption(), caption);
  EXPECT_NE(caption, "下午11:57");
}

}  // namespace
}  // namespace quorli
