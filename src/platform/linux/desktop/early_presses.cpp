#include "platform/linux/desktop/early_presses.h"

#include <algorithm>
#include <utility>

#include "kit/base/clock.h"

namespace quorli {

// Whoever presses again because nothing comes does so about once a second.
void EarlyPresses::OnSeen() {
  constexpr int64_t kMillisecondsToStop = 1000;
  if (last_ != kNotSeen) return;
  last_ = ClockMilliseconds() + (std::exchange(is_awaited_, false) ? kMillisecondsToStop : 0);
}

bool EarlyPresses::Take(const GdkEvent& event) {
  if (event.type == GDK_KEY_PRESS && event.key.keyval == GDK_KEY_Escape) return false;
  is_awaited_ |= last_ == kNotSeen;
  const int64_t now = ClockMilliseconds();
  if (now - last_ >= kMillisecondsToNotice) return false;
  last_ = std::max(last_, now);
  return true;
}

}  // namespace quorli
