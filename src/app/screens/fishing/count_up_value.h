#pragma once

#include <algorithm>
#include <cstdint>

namespace quorli {

// A number that rises to its target in a set time, or sooner at its minimum rate.
struct CountUpValue {
  explicit CountUpValue(int32_t value = 0, float seconds = 2, float rate = 0)
      : duration(seconds), minimum_rate(rate) {
    Reset(value);
  }

  void Reset(int32_t value) {
    target = start = value;
    current = static_cast<float>(value);
  }
  void SetTarget(int32_t value) { target = value; }
  bool HasArrived() const { return current >= static_cast<float>(target); }

  void Update(float seconds) {
    if (duration <= 0) return;
    const float rate = std::max(minimum_rate, static_cast<float>(target - start) / duration);
    current = std::min(current + rate * seconds, static_cast<float>(target));
  }

  float duration;      // seconds
  float minimum_rate;  // per second
  int32_t target;
  int32_t start;
  float current;
};

}  // namespace quorli
