#include "app/core/redraw.h"

#include <gtest/gtest.h>

#include "kit/base/clock.h"

namespace quorli {
namespace {

// Without a graphics card, eight small GIFs took a whole processor.
TEST(RedrawTest, RestsAfterFramesThatCostMuchUnlessSomebodyWaits) {
  const int64_t start = ClockMilliseconds() - 10'000;  // no rest is left behind
  int frames = 0;
  for (int64_t now = start; now < start + 2000; now += 10) {
    SetClockForTest(now);
    AppRequestMotion();
    if (!TakeRedraw()) continue;
    RestAfterFrame(0.02);
    ++frames;
  }
  EXPECT_NEAR(frames, 32, 2) << "a third of the time";

  SetClockForTest(start + 3000);
  RestAfterFrame(0.02);
  const double motion = GetMotionTime();
  SetClockForTest(start + 3010);
  EXPECT_FALSE(TakeRedraw());
  AppRequestRedraw();
  EXPECT_TRUE(TakeRedraw());
  EXPECT_EQ(GetMotionTime(), motion) << "what moves by itself waits also then";
  EXPECT_FALSE(TakeRedraw());
  SetClockForTest(start + 4000);
  EXPECT_GT(GetMotionTime(), motion);
  ReleaseClockForTest();
}

}  // namespace
}  // namespace quorli
