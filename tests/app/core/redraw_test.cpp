#include "app/core/redraw.h"

#include <gtest/gtest.h>

#include "kit/base/clock.h"

namespace quorli {
namespace {

// Without a graphics card, eight small GIFs took a whole processor.
TEST(RedrawTest, RestsAfterFramesThatCostMuchUnlessSomebodyWaits) {
  const int64_t start = ClockMilliseconds();
  int frames = 0;
  for (int64_t now = start; now < start + 2000; now += 10) {
    SetClockForTest(now);
    AppRequestMotion();
    if (!TakeRedraw()) continue;
    RestAfterFrame(0.02);
    ++frames;
  }
  EXPECT_NEAR(frames, 32, 2) << "a third of the time";

  RestAfterFrame(0.02);
  EXPECT_FALSE(TakeRedraw());
  AppRequestRedraw();
  EXPECT_TRUE(TakeRedraw());
  EXPECT_FALSE(TakeRedraw());
  RestAfterFrame(0);
  ReleaseClockForTest();
}

}  // namespace
}  // namespace quorli
