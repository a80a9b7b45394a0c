#include "platform/linux/program.h"

#include <GLES2/gl2.h>
#include <SDL.h>
#include <gmock/gmock.h>

#include <cstdlib>
#include <deque>
#include <functional>
#include <thread>

#include "kit/base/main_thread.h"
#include "platform/linux/game_form.h"
#include "platform/linux/instance_lock.h"
#include "platform/user_folders.h"
#include "tests/platform/linux/recording_client.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Does one thing a frame, as a user would, and then closes the window.
class ScriptedClient : public RecordingClient {
 public:
  std::deque<std::function<void()>> script;
  MainWindow* window = nullptr;

  void Init(MainWindow& main_window) override {
    RecordingClient::Init(main_window);
    window = &main_window;
  }

  bool Tick() override {
    DrainMainThreadWork();
    if (script.empty()) {
      PushWindowEvent(SDL_WINDOWEVENT_CLOSE);
      return false;
    }
    const std::function<void()> step = std::move(script.front());
    script.pop_front();
    step();
    return true;
  }

  static void PushWindowEvent(SDL_WindowEventID id) {
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = id;
    event.window.windowID = SDL_GetWindowID(SDL_GL_GetCurrentWindow());
    SDL_PushEvent(&event);
  }
};

class ProgramTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    static const TemporaryFolder home;
    setenv("HOME", home.path().c_str(), 1);
    for (const char* variable : {"TEMP", "XDG_CONFIG_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"}) {
      unsetenv(variable);
    }
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    // The offscreen display is too low for the usual size.
    RegistryKey().WriteInt("width", 360);
    RegistryKey().WriteInt("height", 600);
  }

  ScriptedClient client_;
};

TEST_F(ProgramTest, RunsFromTheFirstScreenToTheLastFrame) {
  client_.script = {
      [] { ScriptedClient::PushWindowEvent(SDL_WINDOWEVENT_MINIMIZED); },
      [] { ScriptedClient::PushWindowEvent(SDL_WINDOWEVENT_RESTORED); },
      [this] {
        std::thread([this] { RunOnMainThread([this] { client_.OpenSession("1"); }); }).join();
      },
  };
  EXPECT_EQ(RunProgram(client_), 0);
  EXPECT_THAT(client_.calls,
              ElementsAre("Init", "Start", "Pause", "Resume", "Session 1", "Shutdown"));
  EXPECT_EQ(GetMainWindow(), nullptr);
}

TEST_F(ProgramTest, WorkerSharesTexturesWithTheWindow) {
  client_.script = {[this] {
    GLuint texture = 0;
    std::thread([&] {
      ASSERT_TRUE(client_.window->CreateSharedContext());
      glGenTextures(1, &texture);
      glBindTexture(GL_TEXTURE_2D, texture);
      glFinish();
    }).join();
    client_.window->RestoreContext();
    EXPECT_TRUE(glIsTexture(texture));
  }};
  EXPECT_EQ(RunProgram(client_), 0);
}

TEST_F(ProgramTest, SecondStartOnlyRaisesTheFirst) {
  InstanceLock first(GetWritablePath());
  ASSERT_TRUE(first.is_first());
  EXPECT_FALSE(first.TakeShowRequest());
  EXPECT_EQ(RunProgram(client_), 0);
  EXPECT_TRUE(client_.calls.empty());
  EXPECT_TRUE(first.TakeShowRequest());
  EXPECT_FALSE(first.TakeShowRequest());
}

TEST_F(ProgramTest, NewSizeCountsFromTheNextStart) {
  client_.script = {[this] {
    client_.window->SetAspectRatio(0.75f);
    EXPECT_EQ(client_.window->GetClientRect().width(), 360);
  }};
  EXPECT_EQ(RunProgram(client_), 0);
  client_.script = {[this] {
    EXPECT_EQ(client_.window->GetClientRect().width(), 400);
    client_.window->SetHeightFraction(0.5f);
  }};
  EXPECT_EQ(RunProgram(client_), 0);
  EXPECT_EQ(RegistryKey().ReadInt("width"), 256);
  EXPECT_EQ(RegistryKey().ReadInt("height"), 384);
}

TEST(GameFormTest, FitsTheWorkArea) {
  const Rect work_area = Rect::At(100, 30, 1900, 1000);
  struct Case {
    Size outer;
    Rect expected;
  };
  for (const Case& c : {
           Case{{640, 960}, Rect::At(120, 50, 640, 960)},
           Case{{640, 1000}, Rect::At(100, 30, 640, 1000)},
           Case{{640, 1200}, Rect::At(100, 30, 640, 1000)},
           Case{{800, 1200}, Rect::At(100, 30, 666, 1000)},
       }) {
    EXPECT_EQ(FitToWorkArea(c.outer, work_area), c.expected) << c.outer.width;
  }
}

}  // namespace
}  // namespace quorli
