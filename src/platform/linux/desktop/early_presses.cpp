#include "platform/linux/desktop/early_presses.h"

#include <algorithm>
#include <cstdlib>

#include "kit/base/clock.h"

namespace quorli {
namespace {

Point GetPointer() {
  Point place;
  GdkSeat* const seat = gdk_display_get_default_seat(gdk_display_get_default());
  gdk_device_get_position(gdk_seat_get_pointer(seat), nullptr, &place.x, &place.y);
  return place;
}

// Further than a hand trembles.
bool HasMovedFrom(const Point& start) {
  constexpr int kTremble = 40;
  const Point now = GetPointer();
  return std::max(std::abs(now.x - start.x), std::abs(now.y - start.y)) > kTremble;
}

}  // namespace

int64_t EarlyPresses::GetPause(guint key) const {
  constexpr int64_t kMillisecondsToAim = 1000, kMillisecondsToRead = 2000;
  if (key || !is_for_pages_) return kMillisecondsToNotice;
  return HasMovedFrom(pointer_) ? kMillisecondsToAim : kMillisecondsToRead;
}

void EarlyPresses::OnSeen() {
  if (seen_ != kNotSeen) return;
  seen_ = ClockMilliseconds();
  pointer_ = GetPointer();
}

// Letters choose nothing, so they don't put off when the next one counts.
int64_t EarlyPresses::Take(const GdkEvent& event) {
  const guint key = event.type == GDK_KEY_PRESS ? event.key.keyval : 0;
  const int64_t now = ClockMilliseconds();
  const int64_t end = std::max(seen_ + GetPause(key), last_ + kMillisecondsToNotice);
  if (key == GDK_KEY_Escape || now >= end) return 0;
  if (gdk_keyval_to_unicode(key) <= ' ') last_ = now;
  return std::max(end, last_ + kMillisecondsToNotice) - now;
}

}  // namespace quorli
