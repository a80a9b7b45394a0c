#pragma once

namespace quorli {

// How far the pointer may move between press and release for a tap, in pixels. The application
// scales it with the window.
int TapSlop();
void SetTapSlop(int pixels);

}  // namespace quorli
