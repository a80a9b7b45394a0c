/*
 * Runs the program from start to end with a client that writes down what it is told, and checks
 * the order of these calls and the sizes that stay in the settings. A run gets a list of steps,
 * which act on the window while it exists. Settings outlive a run, so one run can show what the
 * next makes of them. The last test starts no program and checks only how a window is fitted into
 * the work area.
 */
#include "platform/linux/program.h"

#include <GLES2/gl2.h>
#include <gmock/gmock.h>

#include <thread>

#include "kit/base/tasks/main_thread.h"
#include "platform/linux/instance_lock.h"
#include "platform/linux/window/game_form.h"
#include "platform/user_folders.h"
#include "tests/platform/linux/recording_client.h"
#include "tests/support/scripted_program.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class ProgramTest : public testing::Test {
 protected:
  static void SetUpTestSuite() { UsePrivateHome(); }

  // Written anew before each test, since tests change the stored size themselves: one leaves 256
  // by 384, another a height of 5000.
  void SetUp() override {
    // The offscreen display is too low for the usual size.
    RegistryKey().WriteInt("width", 360);
    RegistryKey().WriteInt("height", 600);
  }

  RecordingClient client_;
};

TEST_F(ProgramTest, RunsFromTheFirstScreenToTheLastFrame) {
  const int exit_code = RunScripted(client_, {
                                                 [] { PushWindowEvent(SDL_WINDOWEVENT_MINIMIZED); },
                                                 [] { PushWindowEvent(SDL_WINDOWEVENT_RESTORED); },
                                                 [this] { client_.OpenSession("1"); },
                                             });
  EXPECT_EQ(exit_code, 0);
  // An earlier test may have left the pointer there.
  std::erase_if(client_.calls, [](const std::string& call) { return call.starts_with("Hover"); });
  // The match is exact, so a stray Resize or key would fail it too.
  EXPECT_THAT(client_.calls,
              ElementsAre("Init", "Start", "Pause", "Resume", "Session 1", "Shutdown"));
  EXPECT_EQ(GetMainWindow(), nullptr);
}

TEST_F(ProgramTest, WorkerSharesTexturesWithTheWindow) {
  RunScripted(client_, {[] {
                GLuint texture = 0;
                // The capture is evaluated on this thread, so the shared context is made here, and
                // the worker only makes it current.
                std::thread([&, make_current = GetMainWindow()->CreateSharedContext()] {
                  ASSERT_TRUE(make_current());
                  glGenTextures(1, &texture);
                  // A generated name becomes a texture only when it is first bound. Without this
                  // glIsTexture would deny it.
                  glBindTexture(GL_TEXTURE_2D, texture);
                  // The worker's commands must be done before another context looks at their
                  // result.
                  glFinish();
                }).join();
                GetMainWindow()->RestoreContext();
                EXPECT_TRUE(glIsTexture(texture));
              }});
}

TEST_F(ProgramTest, SecondStartOnlyRaisesTheFirst) {
  // The test holds the lock itself, so the program that starts below comes second.
  InstanceLock first(GetWritablePath());
  ASSERT_TRUE(first.is_first());
  EXPECT_FALSE(first.TakeShowRequest());
  EXPECT_EQ(RunProgram(client_), 0);
  EXPECT_TRUE(client_.calls.empty());
  EXPECT_TRUE(first.TakeShowRequest());
  // Taking a request uses it up.
  EXPECT_FALSE(first.TakeShowRequest());
}

TEST_F(ProgramTest, NewSizeCountsFromTheNextStart) {
  RunScripted(client_, {[] {
                GetMainWindow()->SetAspectRatio(0.75f);
                EXPECT_EQ(GetMainWindow()->GetClientRect().width(), 360);
              }});
  RunScripted(client_, {[] {
                EXPECT_EQ(GetMainWindow()->GetClientRect().width(), 400);
                GetMainWindow()->SetHeightFraction(0.5f);
              }});
  // The width follows the height: 256 to 384 is 2 to 3, like 400 to the 600 from SetUp.
  EXPECT_EQ(RegistryKey().ReadInt("width"), 256);
  EXPECT_EQ(RegistryKey().ReadInt("height"), 384);
}

TEST_F(ProgramTest, ASmallScreenLeavesTheChosenSizeAlone) {
  RegistryKey().WriteInt("height", 5000);
  RunScripted(client_, {[] { EXPECT_LT(GetMainWindow()->GetClientRect().height(), 5000); }});
  EXPECT_EQ(RegistryKey().ReadInt("height"), 5000);
}

TEST(GameFormTest, FitsTheWorkArea) {
  const Rect work_area = Rect::At(100, 30, 1900, 1000);
  struct Case {
    Size outer;
    Rect expected;
  };
  // In the first case 40 of the height are spare, and the window stands 20 in from the left and
  // the top. A height of 1200 is cut to 1000. A width of 640 stays, but 800 becomes 666, two
  // thirds of 1000 rounded down.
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
