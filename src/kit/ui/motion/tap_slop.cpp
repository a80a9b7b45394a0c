/*
 * Keeps one tap distance for the whole program, at first 10.
 */
#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

int g_tap_slop = 10;

}  // namespace

int TapSlop() { return g_tap_slop; }
void SetTapSlop(int pixels) { g_tap_slop = pixels; }

}  // namespace quorli
