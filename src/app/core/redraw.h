#pragma once

namespace quorli {

// The next frame is drawn in any case, and those of the following five seconds as far as they cost
// little; then about ten a second. Any thread.
void AppRequestRedraw();
// For what moves by itself, such as the pictures and effects that others send: it goes on without
// any one frame that can't wait.
void AppRequestMotion();
// The clock of such pictures, by ClockSeconds. It stands still while the window rests, also when
// somebody writes meanwhile.
double GetMotionTime();
// No motion was requested within the last five seconds.
bool IsWindowAtRest();

// Whether to draw now. After a frame that nobody waited for, the window rests for several times as
// long as it took the processors, so that what moves by itself never keeps one of them busy.
bool TakeRedraw();
void RestAfterFrame(double processor_seconds);

}  // namespace quorli
