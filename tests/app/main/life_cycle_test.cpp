// The whole program with a server behind it, from one start to the next. Each start is a process of
// its own, in which somebody uses the program; the start of tools/walker/main.cpp lists what they
// can do.

#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/server/server_process.h"
#include "tests/support/paths.h"
#include "tests/support/scripted_program.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using Actions = std::vector<std::string>;

class LifeCycleTest : public testing::Test {
 protected:
  LifeCycleTest() {
    UsePrivateHome();
    setenv("HOME", home_.path().c_str(), 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("QUORLI_API_SERVER", server_.Get("api_server").c_str(), 1);
    setenv("QUORLI_CHAT_SERVER", server_.Get("chat_server").c_str(), 1);
  }

  static pid_t Start(Actions actions) {
    std::string program = BuiltFile("walker");
    std::vector<char*> arguments{program.data()};
    for (std::string& action : actions) arguments.push_back(action.data());
    arguments.push_back(nullptr);
    pid_t process = 0;
    EXPECT_EQ(posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments.data(), environ),
              0);
    return process;
  }
  // Whether all could be done, and the program then closed as it should.
  static bool Use(Actions actions) {
    int status = -1;
    waitpid(Start(std::move(actions)), &status, 0);
    return status == 0;
  }

  // Returns false when the program doesn't save its state so often.
  bool WaitForSaves(int count) const {
    const std::string file = home_ / ".local/state/quorle/gamecenter.xml";
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    for (auto seen = std::filesystem::last_write_time(file); count > 0;) {
      if (std::chrono::steady_clock::now() > limit) return false;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      const auto saved = std::filesystem::last_write_time(file);
      if (std::exchange(seen, saved) != saved) --count;
    }
    return true;
  }

  Actions SignIn() const {
    return {"click=StartButton",  "see=MemberButton",
            "click=MemberButton", "see=LoginButton",
            "click=AccountEdit",  "type=" + server_.Get("account"),
            "click=PassEdit",     "type=" + server_.Get("password"),
            "click=LoginButton",  "see=TabButton0"};
  }

  const TemporaryFolder home_;
  ServerProcess server_;
};

// Who refuses the terms stays where they were, and nothing is lost with another window.
TEST_F(LifeCycleTest, WaitsForTheTermsInAnyWindow) {
  EXPECT_TRUE(Use({"see=StartButton", "key=right", "click=StartButton", "see=CancelButton",
                   "click=CancelButton", "wait=0.5", "click=StartButton", "see=OkButton",
                   "click=OkButton", "see=MemberButton", "minimize", "wait=0.3", "restore",
                   "resize=480x900", "wait=0.3", "click=MemberButton", "see=LoginButton"}));
}

TEST_F(LifeCycleTest, LosesNothingWhenItIsKilled) {
  ASSERT_TRUE(Use({"see=StartButton", "click=StartButton", "see=OkButton", "click=OkButton",
                   "see=MemberButton"}));
  ASSERT_TRUE(Use(SignIn()));
  // It saves whenever it is minimised.
  Actions restless{"see=TabButton0"};
  for (int i = 0; i < 1000; ++i) restless.insert(restless.end(), {"minimize", "restore"});
  for (int i = 1; i <= 4; ++i) {
    const pid_t process = Start(restless);
    EXPECT_TRUE(WaitForSaves(2 * i));
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
    EXPECT_TRUE(Use({"see=TabButton0"})) << "killed after " << 2 * i << " saves";
  }
}

}  // namespace
}  // namespace quorli
