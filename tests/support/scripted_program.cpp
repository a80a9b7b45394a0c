/*
 * Drives the program's real main loop through a list of steps. Each step queues its successor as
 * main-thread work, and after the last one a close event ends the run.
 */
#include "tests/support/scripted_program.h"

#include <SDL.h>

#include <cstdlib>

#include "kit/base/tasks/main_thread.h"
#include "platform/linux/program.h"

namespace quorli {
namespace {

void RunFrom(const std::vector<std::function<void()>>& steps, size_t next) {
  if (next == steps.size()) return PushWindowEvent(SDL_WINDOWEVENT_CLOSE);
  steps[next]();
  // The reference stays valid because RunScripted owns the steps until RunProgram returns.
  RunOnMainThread([&steps, next] { RunFrom(steps, next + 1); });
}

}  // namespace

int RunScripted(WindowClient& client, std::vector<std::function<void()>> steps) {
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  unsetenv("DBUS_SESSION_BUS_ADDRESS");  // nobody wants to be notified by a test
  RunOnMainThread([&steps] { RunFrom(steps, 0); });
  return RunProgram(client);
}

void PushWindowEvent(SDL_WindowEventID id) {
  SDL_Event event{};
  event.type = SDL_WINDOWEVENT;
  event.window.event = id;
  // Needs a thread on which the window's context is current.
  event.window.windowID = SDL_GetWindowID(SDL_GL_GetCurrentWindow());
  SDL_PushEvent(&event);
}

}  // namespace quorli
