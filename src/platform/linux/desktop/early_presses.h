#pragma once

#include <gtk/gtk.h>

#include <cstdint>
#include <limits>

namespace quorli {

// What is pressed when something has just come was meant for what stood there before. Whoever goes
// on pressing hasn't looked yet.
class EarlyPresses {
 public:
  // It has come, but nobody sees it yet.
  void Begin() { last_ = kNotSeen; }
  // Counts for the first time only.
  void OnSeen();
  // Whether it must do nothing. Escape may always close something.
  bool Take(const GdkEvent& event);

 private:
  static constexpr int64_t kNotSeen = std::numeric_limits<int64_t>::max();
  int64_t last_ = kNotSeen;  // or when it was first seen
  bool is_awaited_ = false;  // somebody has pressed before that
};

}  // namespace quorli
