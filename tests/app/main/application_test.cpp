#include "app/main/application.h"

#include <gtest/gtest.h>

#include <csignal>

#include "tests/support/scripted_program.h"
#include "tests/support/sdl_events.h"

namespace quorli {
namespace {

void Push(SDL_Event event) { SDL_PushEvent(&event); }

TEST(ApplicationTest, RunsAndEndsWithoutAPerson) {
  UsePrivateHome();
  Application application;
  bool drawn_while_minimized = true;
  bool drawn_again = false;
  const int exit_code = RunScripted(
      application, {
                       [] { Push(TextEvent("你好")); },
                       [] { Push(ButtonEvent(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 9, 9)); },
                       [] { Push(ButtonEvent(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, 9, 9)); },
                       [] { PushWindowEvent(SDL_WINDOWEVENT_MINIMIZED); },
                       [&] { drawn_while_minimized = application.Tick(); },
                       [] { PushWindowEvent(SDL_WINDOWEVENT_RESTORED); },
                       [&] { drawn_again = application.Tick(); },
                       [] { std::raise(SIGTERM); },
                   });
  EXPECT_EQ(exit_code, 0);
  EXPECT_FALSE(drawn_while_minimized);
  EXPECT_TRUE(drawn_again);
}

}  // namespace
}  // namespace quorli
