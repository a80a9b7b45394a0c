#pragma once

#include <gtk/gtk.h>

#include <cstdint>
#include <limits>

#include "kit/base/geometry.h"

namespace quorli {

// What is pressed when something has just come was meant for what stood there before. Whoever goes
// on pressing hasn't looked yet, least of all where the pointer has stood all the time.
class EarlyPresses {
 public:
  // A web page may have led somebody to press there, so they get longer to see the next one.
  explicit EarlyPresses(bool is_for_pages = false) : is_for_pages_(is_for_pages) {}

  // It has come, but nobody sees it yet.
  void Begin() { seen_ = kNotSeen; }
  // Counts for the first time only.
  void OnSeen();
  // For how many milliseconds it and the like must do nothing. Escape may always close something.
  int64_t Take(const GdkEvent& event);

 private:
  int64_t GetPause(guint key) const;

  static constexpr int64_t kNotSeen = std::numeric_limits<int64_t>::max() / 2;
  const bool is_for_pages_;
  int64_t seen_ = kNotSeen;  // when it was first seen
  Point pointer_;            // where it was then
  int64_t last_ = 0;         // when something was pressed too early
};

}  // namespace quorli
