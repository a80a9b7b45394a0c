/*
 * Checks how often timers fire when their clock moves in steps of any size. Time passes only
 * through Wait, and a timer notices it only in Update, so a test waits first, then updates, then
 * counts.
 */
#include "kit/ui/motion/interval_timer.h"

#include <gtest/gtest.h>

#include "kit/base/clock.h"

namespace quorli {
namespace {

class CountingTimer : public IntervalTimer {
 public:
  using IntervalTimer::IntervalTimer;
  int count = 0;
  int last = 1000;

 protected:
  // Returns false on the call that brings count to last, which ends the timer.
  bool OnTimer() override { return ++count < last; }
};

class IntervalTimerTest : public testing::Test {
 protected:
  IntervalTimerTest() { SetClockForTest(now_); }
  // Undoes the constructor's call, so that the time set here doesn't reach beyond the test.
  ~IntervalTimerTest() override { ReleaseClockForTest(); }

  void Wait(int milliseconds) { SetClockForTest(now_ += milliseconds); }

 private:
  int64_t now_ = 5000;
};

TEST_F(IntervalTimerTest, CatchesUpAndKeepsTheRemainder) {
  CountingTimer timer(IntervalTimer::Mode::kRepeating, 0.5f);
  Wait(2000);
  timer.Update();
  EXPECT_EQ(timer.count, 0) << "It hasn't been started";
  timer.Start();
  Wait(1700);
  timer.Update();
  // In 1700 ms there are three periods of 500, and 200 ms are kept; the 300 of the next wait
  // complete the fourth.
  EXPECT_EQ(timer.count, 3);
  Wait(300);
  timer.Update();
  EXPECT_EQ(timer.count, 4);

  timer.Pause();
  Wait(10'000);
  timer.Update();
  timer.Resume();
  // The ten seconds of the pause don't count, so 499 ms are just short of a period.
  Wait(499);
  timer.Update();
  EXPECT_EQ(timer.count, 4);
}

TEST_F(IntervalTimerTest, EndsWhenItsHandlerRefuses) {
  CountingTimer timer(IntervalTimer::Mode::kRepeating, 0.1f);
  timer.last = 2;
  timer.Start();
  // Three periods have passed, but the handler refuses at the second and the third is dropped.
  Wait(350);
  timer.Update();
  EXPECT_EQ(timer.count, 2);
  EXPECT_TRUE(timer.ended());
  EXPECT_FALSE(timer.running());
}

TEST_F(IntervalTimerTest, FiresOnceOrNever) {
  CountingTimer once(IntervalTimer::Mode::kOnce, 0.3f);
  // An interval of 0 means that the timer doesn't fire, rather than that it fires without end.
  CountingTimer never(IntervalTimer::Mode::kRepeating, 0);
  once.Start();
  never.Start();
  for (int i = 0; i < 10; ++i) {
    Wait(200);
    once.Update();
    never.Update();
  }
  EXPECT_EQ(once.count, 1);
  EXPECT_EQ(never.count, 0);
}

TEST_F(IntervalTimerTest, BlinksFromOn) {
  BlinkTimer blink(0.5f);
  blink.Start();
  EXPECT_TRUE(blink.is_on());
  Wait(500);
  blink.Update();
  EXPECT_FALSE(blink.is_on());
  Wait(500);
  blink.Update();
  EXPECT_TRUE(blink.is_on());

  // Blinking stops by itself after a while and rests at on: another half second no longer switches
  // it, until Start begins anew.
  Wait(20000);
  blink.Update();
  EXPECT_TRUE(blink.is_on());
  Wait(500);
  blink.Update();
  EXPECT_TRUE(blink.is_on());
  blink.Start();
  Wait(500);
  blink.Update();
  EXPECT_FALSE(blink.is_on());
}

}  // namespace
}  // namespace quorli
