#pragma once

#include <algorithm>

namespace quorli {

// The pause before another attempt. It doubles with each failure, up to half a minute.
class BackOff {
 public:
  bool IsWaiting() const { return seconds_left_ > 0; }
  bool HasFailed() const { return failures_ > 0; }
  bool KeepsFailing() const { return failures_ >= 3; }

  void Fail() {
    ++failures_;
    seconds_left_ = pause_ = std::clamp(2 * pause_, kFirstPause, kLongestPause);
  }
  void Reset() { *this = {}; }
  void Tick(float seconds) { seconds_left_ = std::max(seconds_left_ - seconds, 0.0f); }

 private:
  static constexpr float kFirstPause = 0.5f;
  static constexpr float kLongestPause = 30;

  int failures_ = 0;  // in a row
  float pause_ = 0;
  float seconds_left_ = 0;
};

}  // namespace quorli
