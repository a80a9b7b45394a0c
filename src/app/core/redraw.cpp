/*
 * Decides when the window is drawn: at once on request, otherwise when the rest after the last
 * frame is over.
 */
#include "app/core/redraw.h"

#include <algorithm>
#include <atomic>

#include "kit/base/clock.h"

namespace quorli {
namespace {

constexpr int64_t kMotionMilliseconds = 5000;
constexpr double kRestForSecond = 3;  // of the processors' time
constexpr double kLongestRest = 0.25;

std::atomic<int64_t> g_motion_until = 0;
std::atomic<bool> g_is_requested = false;
double g_rest_until = 0;
double g_rest_start = 0;

}  // namespace

void AppRequestRedraw() {
  g_is_requested = true;
  AppRequestMotion();
}

void AppRequestMotion() { g_motion_until = ClockMilliseconds() + kMotionMilliseconds; }

bool IsWindowAtRest() { return ClockMilliseconds() >= g_motion_until; }

double GetMotionTime() {
  const double now = ClockSeconds();
  return now < g_rest_until ? g_rest_start : now;
}

bool TakeRedraw() { return g_is_requested.exchange(false) || ClockSeconds() >= g_rest_until; }

void RestAfterFrame(double processor_seconds) {
  const double now = ClockSeconds();
  if (now < g_rest_until) return;  // somebody waited for this one
  g_rest_start = now;
  // A frame of 0.02 seconds brings a rest of 0.06, and from about 0.083 on it stays at 0.25. A
  // requested frame within a rest leaves that rest as it is.
  g_rest_until = now + std::min(processor_seconds * kRestForSecond, kLongestRest);
}

}  // namespace quorli
