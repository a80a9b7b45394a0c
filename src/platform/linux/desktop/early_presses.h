#pragma once

#include <gtk/gtk.h>

#include <cstdint>
#include <limits>

#include "kit/base/geometry.h"

namespace quorli {

// What is pressed when something has just come was meant for what stood there before. Whoever goes
// on pressing hasn't looked yet, in whatever beat, and least of all where the pointer has stood all
// the time. So presses count once there has been a pause, and from then on all of them.
class EarlyPresses {
 public:
  // A web page may have led somebody to press there, so they get longer to see the next one.
  explicit EarlyPresses(bool is_for_pages = false) : is_for_pages_(is_for_pages) {}

  // It has come, but nobody sees it yet.
  void Begin() { still_since_ = kNotSeen; }
  // Counts for the first time only.
  void OnSeen();
  // For how many milliseconds it and the like must do nothing. Escape may always close something.
  int64_t Take(const GdkEvent& event);

 private:
  int64_t GetPause(const GdkEvent& event) const;

  static constexpr int64_t kNotSeen = std::numeric_limits<int64_t>::max() / 2;
  static constexpr int64_t kLongAgo = std::numeric_limits<int64_t>::min() / 2;
  bool is_for_pages_;
  int64_t still_since_ = kNotSeen;  // it was seen then, or pressed too early
  Point pointer_;                   // where it was when it was seen
};

}  // namespace quorli
