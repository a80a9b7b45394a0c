#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/main/application.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/app/online/companion.h"
#include "tests/private_home.h"
#include "tests/server/test_client.h"
#include "tests/support/visitor.h"

namespace quorli {

using Visit = std::function<void(Visitor& visitor)>;

inline bool RunProgram(const Visit& visit) {
  Application program;
  return RunVisit(program, visit) && !testing::Test::HasFailure();
}

// One start of the program, in a process of its own. Returns whether all went well.
inline bool Use(const Visit& visit) {
  return Companion([&](const Companion::GoOn&) { return RunProgram(visit); }).EndsWell();
}

inline void WaitUntilMemberOf(Visitor& user, const std::string& channel_name) {
  user.WaitUntil([&] {
    return std::ranges::any_of(GetGameCenter()->channels, [&](const RefPtr<Channel>& channel) {
      return channel->name == channel_name && channel->grant_status == GrantStatus::kMember;
    });
  });
}

// Of a channel that is among the last on the home page.
inline void ClickTile(Visitor& user, const std::string& channel_name) {
  WaitUntilMemberOf(user, channel_name);
  // A notice may name the channel too.
  user.WaitUntil([] {
    const UI* const notice = GetUIManager()->FindUI("NoticeUI");
    return !notice || !notice->IsVisible();
  });
  user.Click(channel_name);
}

// What members tell each other before that is lost.
inline void WaitForChatServer(Visitor& user) {
  user.WaitUntil([] {
    GameCenter& store = *GetGameCenter();
    // A like, which only a live stream would show.
    return !store.chat_sessions.empty() && store.SendLikeEmoji(store.chat_sessions.At(0)->id, 0);
  });
}

class JourneyTest : public testing::Test {
 protected:
  JourneyTest() {
    UsePrivateHome();
    setenv("HOME", home_.path().c_str(), 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    for (const std::string setting : {"api_server", "chat_server", "stock_server", "quote_feed",
                                      "stock_app_id", "stock_app_secret"}) {
      std::string variable = "QUORLI_" + setting;
      std::ranges::transform(variable, variable.begin(), ::toupper);
      setenv(variable.c_str(), server_.Get(setting).c_str(), 1);
    }
  }

  // Runs in the program's process before it starts.
  using Preparation = std::function<void()>;

  // A second account besides the ready one.
  Companion StartAsNewcomer(const std::string& mail, const Visit& visit) {
    TestClient::Register(server_, mail);
    return StartAs(mail, "secret123", visit);
  }
  Companion StartAsReady(const Visit& visit) {
    return StartAs(server_.Get("account"), server_.Get("password"), visit);
  }
  // Starts the program on a computer of its own, beside the others, and signs in there.
  Companion StartAs(
      const std::string& mail, const std::string& password, const Visit& visit,
      const Preparation& prepare = [] {}) {
    const Visit sign_in = [&](Visitor& user) {
      user.Click("開始使用");
      user.Click("同意");
      user.Click("會員登入");
      user.WriteInto("AccountEdit", mail);
      user.WriteInto("PassEdit", password);
      user.Click("登入");
      user.See("首頁");
      visit(user);
    };
    return StartOn(mail, sign_in, prepare);
  }
  // Starts it on the computer of that account, which remembers the last start.
  Companion StartOn(
      const std::string& mail, const Visit& visit, const Preparation& prepare = [] {}) {
    return Companion([&](const Companion::GoOn&) {
      const std::string home = home_ / mail;
      std::filesystem::create_directory(home);
      for (const char* name : {"HOME", "TEMP", "XDG_CONFIG_HOME", "XDG_STATE_HOME"}) {
        setenv(name, home.c_str(), 1);
      }
      prepare();
      return RunProgram(visit);
    });
  }
  // One visitor says that a step is done, and another waits for that, however much there is to do.
  void Announce(const std::string& step) const { std::filesystem::create_directory(home_ / step); }
  void WaitFor(Visitor& visitor, const std::string& step) const {
    visitor.WaitUntil([&] { return std::filesystem::exists(home_ / step); },
                      std::chrono::minutes(4));
  }

  const TemporaryFolder home_;
  const ServerProcess server_;
};

}  // namespace quorli
