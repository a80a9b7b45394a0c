#pragma once

#include <SDL_video.h>

#include <functional>
#include <vector>

#include "platform/window_client.h"
#include "tests/private_home.h"

namespace quorli {

// Runs the program as a person would, but without one and without a display: a step a frame, on the
// main thread, and then the window is closed. Answers the exit code.
int RunScripted(WindowClient& client, std::vector<std::function<void()>> steps);

// For steps.
void PushWindowEvent(SDL_WindowEventID id);

}  // namespace quorli
