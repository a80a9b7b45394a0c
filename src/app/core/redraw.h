#pragma once

namespace quorli {

// The window draws every frame for five seconds after the last request, and then about ten frames a
// second. Any thread.
void AppRequestRedraw();
bool IsRedrawRequested();

}  // namespace quorli
