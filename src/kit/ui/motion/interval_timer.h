#pragma once

#include <cstdint>

namespace quorli {

// The time between two frames.
class FrameClock {
 public:
  FrameClock();
  // Seconds since the last call.
  float Tick();

 private:
  int64_t last_tick_;
};

// Times what changes by itself in a control. The owner updates it once a frame; it then fires as
// often as its interval has passed since the last time, so a late frame loses nothing.
class IntervalTimer {
 public:
  enum class Mode { kOnce, kRepeating };

  // Without an interval it never fires.
  IntervalTimer(Mode mode, float interval) : mode_(mode), interval_(interval) {}
  virtual ~IntervalTimer() = default;

  void Update();
  virtual void Start();
  virtual void Stop();
  // The time between the two doesn't count.
  void Pause() { running_ = false; }
  void Resume();

  void SetInterval(float seconds) { interval_ = seconds; }
  bool running() const { return running_; }
  // A repeating timer has refused to go on.
  bool ended() const { return ended_; }

 protected:
  // False ends a repeating timer.
  virtual bool OnTimer() = 0;

 private:
  void FireRepeatedly();

  Mode mode_;
  float interval_;  // seconds
  FrameClock clock_;
  float accumulated_ = 0;
  bool running_ = false;
  bool ended_ = false;
};

// Is on and off in turns, and on whenever it is started or stopped. After a while it stays on:
// every change costs a frame, and nobody is looking any more.
class BlinkTimer : public IntervalTimer {
 public:
  explicit BlinkTimer(float interval) : IntervalTimer(Mode::kRepeating, interval) {}

  void Start() override;
  void Stop() override;
  bool is_on() const { return is_on_; }

 protected:
  bool OnTimer() override;

 private:
  bool is_on_ = true;
  int blinks_ = 0;
};

}  // namespace quorli
