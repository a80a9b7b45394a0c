#include "platform/linux/desktop/early_presses.h"

#include <algorithm>

#include "kit/base/clock.h"

namespace quorli {

void EarlyPresses::OnSeen() { last_ = std::min(last_, ClockMilliseconds()); }

bool EarlyPresses::Take(const GdkEvent& event) {
  if (event.type == GDK_KEY_PRESS && event.key.keyval == GDK_KEY_Escape) return false;
  const int64_t now = ClockMilliseconds();
  if (now - last_ >= kMillisecondsToNotice) return false;
  last_ = std::max(last_, now);
  return true;
}

}  // namespace quorli
