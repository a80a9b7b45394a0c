/*
 * Adds up the time between updates and fires once for each full interval in it, keeping the rest
 * for later. Derived timers say in OnTimer what happens then and whether to go on.
 */
#include "kit/ui/motion/interval_timer.h"

#include <algorithm>

#include "kit/base/clock.h"

namespace quorli {

FrameClock::FrameClock() : last_tick_(ClockMilliseconds()) {}

float FrameClock::Tick() {
  const int64_t now = ClockMilliseconds();
  const int64_t step = now - last_tick_;
  last_tick_ = now;
  return static_cast<float>(step) / 1000.0f;
}

void IntervalTimer::Update() {
  if (!running_ || !(interval_ > 0)) return;
  accumulated_ += clock_.Tick();
  if (accumulated_ < interval_) return;
  if (mode_ == Mode::kRepeating) {
    FireRepeatedly();
  } else {
    // Cleared first, so that OnTimer may start the timer again.
    running_ = false;
    OnTimer();
  }
}

void IntervalTimer::FireRepeatedly() {
  // The clock counts milliseconds; a shorter interval would only keep this loop busy.
  const float interval = std::max(interval_, 0.001f);
  // With 0.25 seconds gathered and an interval of 0.1 it fires twice and keeps 0.05.
  const int count = static_cast<int>(accumulated_ / interval);
  accumulated_ -= static_cast<float>(count) * interval;
  for (int i = 0; i < count && running_; ++i) {
    if (OnTimer()) continue;
    ended_ = true;
    running_ = false;
  }
}

void IntervalTimer::Start() {
  accumulated_ = 0;
  ended_ = false;
  Resume();
}

void IntervalTimer::Stop() {
  accumulated_ = 0;
  ended_ = false;
  running_ = false;
}

void IntervalTimer::Resume() {
  running_ = true;
  // Discards the time that passed while the timer stood still.
  clock_.Tick();
}

void BlinkTimer::Start() {
  is_on_ = true;
  blinks_ = 0;
  IntervalTimer::Start();
}

void BlinkTimer::Stop() {
  is_on_ = true;
  IntervalTimer::Stop();
}

bool BlinkTimer::OnTimer() {
  constexpr int kMostBlinks = 10;
  is_on_ = !is_on_;
  // Counted on turning on, so the timer ends in the on state.
  if (is_on_) ++blinks_;
  return blinks_ < kMostBlinks;
}

}  // namespace quorli
