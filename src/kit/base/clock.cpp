/*
 * Gives the steady clock plus the time that tests have skipped, or a fixed value while a test
 * holds the clock.
 */
#include "kit/base/clock.h"

#include <atomic>
#include <chrono>

namespace quorli {
namespace {

// Marks that no test holds the clock, so a test can't set this value as a time.
constexpr int64_t kReleased = -1;
std::atomic<int64_t> g_test_clock = kReleased, g_skipped = 0;

template <typename Duration>
Duration SteadyTime() {
  return std::chrono::duration_cast<Duration>(std::chrono::steady_clock::now().time_since_epoch() +
                                              std::chrono::milliseconds(g_skipped));
}

}  // namespace

int64_t ClockMilliseconds() {
  // Read once, because a release between the comparison and the return would otherwise hand out
  // the mark as a time.
  const int64_t test_clock = g_test_clock;
  return test_clock == kReleased ? SteadyTime<std::chrono::milliseconds>().count() : test_clock;
}

double ClockSeconds() {
  const int64_t test_clock = g_test_clock;
  return test_clock == kReleased ? SteadyTime<std::chrono::duration<double>>().count()
                                 : test_clock / 1000.0;
}

void SkipTimeForTest(int64_t milliseconds) { g_skipped += milliseconds; }

void SetClockForTest(int64_t milliseconds) { g_test_clock = milliseconds; }

void ReleaseClockForTest() { g_test_clock = kReleased; }

}  // namespace quorli
