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

// Letters choose nothing, so they don't put off when the next one counts.
bool EarlyPresses::Take(const GdkEvent& event) {
  const guint key = event.type == GDK_KEY_PRESS ? event.key.keyval : 0;
  const int64_t now = ClockMilliseconds();
  if (key == GDK_KEY_Escape || now - last_ >= kMillisecondsToNotice) return false;
  if (gdk_keyval_to_unicode(key) > ' ') return true;
  is_awaited_ |= last_ == kNotSeen;
  last_ = std::max(last_, now);
  return true;
}

}  // namespace quorli
