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

// Further than a hand trembles. The next button may be near.
bool HasMovedFrom(const Point& start) {
  constexpr int kTremble = 15;
  const Point now = GetPointer();
  return std::max(std::abs(now.x - start.x), std::abs(now.y - start.y)) > kTremble;
}

// What only writes chooses nothing. Shift is pressed for some letters.
bool Writes(const GdkEvent& event) {
  return event.type == GDK_KEY_PRESS &&
         (event.key.is_modifier || event.key.keyval == GDK_KEY_BackSpace ||
          gdk_keyval_to_unicode(event.key.keyval) > ' ');
}

}  // namespace

int64_t EarlyPresses::GetPause(const GdkEvent& event) const {
  constexpr int64_t kMillisecondsToAim = 1000, kMillisecondsToRead = 2000;
  if (!is_for_pages_ || Writes(event)) return kMillisecondsToNotice;
  return event.type == GDK_KEY_PRESS || HasMovedFrom(pointer_) ? kMillisecondsToAim
                                                               : kMillisecondsToRead;
}

void EarlyPresses::OnSeen() {
  if (still_since_ != kNotSeen) return;
  still_since_ = ClockMilliseconds();
  pointer_ = GetPointer();
}

int64_t EarlyPresses::Take(const GdkEvent& event) {
  if (event.type == GDK_KEY_PRESS && event.key.keyval == GDK_KEY_Escape) return 0;
  const int64_t now = ClockMilliseconds(), pause = GetPause(event);
  const bool is_early = now < still_since_ + pause;
  // Writing neither ends the pause nor begins it again.
  if (!Writes(event) && still_since_ != kNotSeen) still_since_ = is_early ? now : kLongAgo;
  return is_early ? still_since_ + pause - now : 0;
}

}  // namespace quorli
