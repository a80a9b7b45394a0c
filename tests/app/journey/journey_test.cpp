/*
 * Takes the whole program through visits in which a user clicks and types by what is in sight,
 * against a real server. In the first test somebody else calls the server directly and holds a
 * chat line of their own, so what either says has to cross the server to reach the other. A second
 * start then builds on what the first has left behind. In the second test the program runs in a
 * companion behind a line that spoils the answers to chosen calls, each chosen just before the
 * click that causes it.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "tests/app/journey/journey_fixture.h"
#include "tests/server/test_client.h"
#include "tests/support/faulty_line.h"

namespace quorli {
namespace {

// What the program gets instead of the real answer: nothing, or the first half in bytes, so 7
// bytes become 3 and a Chinese character can be cut through.
std::string CloseLine(const std::string&) { return ""; }
std::string LoseHalf(const std::string& answer) { return answer.substr(0, answer.size() / 2); }

// Somebody else, who uses the server without the program, and has a channel where nobody
// interrupts.
class Friend {
 public:
  explicit Friend(const ServerProcess& server)
      : server_(server), client_(TestClient::Register(server, "mei@example.com")), line_(server) {
    EXPECT_TRUE(line_.LogIn(client_));
    channel_ =
        TextAt(client_.Call("submitChannel",
                            {{"channel_sn", ""}, {"name", "小美的茶會"}, {"is_public", "1"}}),
               "channel/id");
    room_ =
        TextAt(client_.Call("getChatSessionList", {{"channel_sn", channel_}}), "session_list/id");
    // Joined from the start, so that line_ already listens when the program says something.
    EXPECT_TRUE(line_.Join(room_));
  }

  // They join on another device.
  void Bring(const std::string& mail, const std::string& password) {
    TestClient guest(server_);
    guest.SignIn(1, mail, password);
    EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", channel_}})), 1);
  }

  void Say(const std::string& text) {
    const DocNode sent =
        client_.Call("sendChat", {{"session_sn", room_}, {"type", "0"}, {"text", text}});
    // The call stores the message, and the chat line then carries only its id. Without the second
    // step nobody in the room would be told.
    const std::string id = TextAt(sent, "chat_info/id");
    line_.Say(room_, 1, "<chat_info><id>" + id + "</id></chat_info>");
  }
  // The program hears at once what is said in the room when it has joined that on the chat server.
  // What it says there comes after that.
  bool IsInTouch() {
    // Tried anew in each round of waiting: one like from the program's own store, then a short
    // wait for anything at all to arrive.
    GetGameCenter()->SendLikeEmoji(room_, 0);
    return line_.Hear(/*milliseconds=*/100).has_value();
  }
  bool Hears(const std::string& text) {
    constexpr int kPatience = 60'000;
    // The limit starts afresh with each message. Those that don't match are used up and can't be
    // looked for later.
    while (const auto message = line_.Hear(kPatience)) {
      if (message->body.find(text) != std::string::npos) return true;
    }
    return false;
  }

 private:
  const ServerProcess& server_;
  TestClient client_;
  ChatConnection line_;
  std::string channel_, room_;
};

TEST_F(JourneyTest, FromTheFirstStartToTheSecond) {
  Friend mei(server_);
  EXPECT_TRUE(Use([&](Visitor& ting) {
    ting.Click("註冊新帳號");
    ting.Click("同意");
    ting.WriteInto("AccountEdit", "ting@example.com");
    ting.WriteInto("PassEdit", "secret12");
    ting.WriteInto("ConfirmEdit", "secret12");
    ting.Click("註冊");

    ting.WriteInto("PhoneEdit", "0912345678");
    ting.Click("傳驗證碼");
    ting.Click("好");
    ting.WriteInto("CodeEdit", TakeCode(server_, "0912345678"));
    ting.Click("確認");
    mei.Bring("ting@example.com", "secret12");
    ting.Click("好");

    ting.See("首頁");
    ting.Click("聊天");
    ting.See("小美的茶會");
    // What mei says before the program has joined the room wouldn't reach it at once, so this
    // comes before Say.
    ting.WaitUntil([&] { return mei.IsInTouch(); });
    mei.Say("早安，我是小美");
    ting.Click("早安，我是小美");
    ting.WriteInto("說點什麼", "你好，我是小婷");
    ting.Click("SendButton");
    ting.See("你好，我是小婷");
    EXPECT_TRUE(mei.Hears("你好，我是小婷"));
    ting.Press("escape");

    ting.Click("我的");
    ting.Click("個人資料");
    ting.Click("OptionButton4");
    ting.Click("NameEdit");
    // The cursor goes behind the name that is there, so 新成員 becomes 新成員小婷.
    ting.Press("end");
    ting.Type("小婷");
    ting.Click("儲存");
    ting.See("OptionButton4");  // it is saved
    ting.See("新成員小婷");
    ting.Press("escape");

    ting.Do("hover=個人資料");
    ting.Do("wheel=-20");
    ting.Do("wait=1");
    ting.Click("登出");
    ting.Click("會員登入");
    ting.WriteInto("PassEdit", "secret12");  // nobody has asked to keep it
    ting.Click("登入");
    ting.See("首頁");
  }));

  // Nobody signs in here, so the sign-in from the first visit has to have been kept.
  EXPECT_TRUE(Use([&](Visitor& ting) {
    ting.Click("聊天");
    ting.Click("小美的茶會");
    ting.See("你好，我是小婷");
  }));
}

TEST_F(JourneyTest, GoesOnWhenTheNetworkIsBack) {
  Companion program([&](const Companion::GoOn&) {
    FaultyLine line(server_.call_port());
    // Set before the application exists. The line is declared first, so it also outlives the
    // program that uses it.
    setenv("QUORLI_API_SERVER", ("127.0.0.1:" + std::to_string(line.port())).c_str(), 1);
    Application program;
    return RunVisit(program, [&](Visitor& user) {
      user.Click("開始使用");
      user.Click("同意");
      user.Click("會員登入");
      user.WriteInto("AccountEdit", server_.Get("account"));
      user.WriteInto("PassEdit", server_.Get("password"));
      line.SpoilNext("signIn", CloseLine);
      user.Click("登入");
      user.See("連不上 Quorli");
      user.Click("好");
      line.SpoilNext("searchChannels", LoseHalf);
      user.Click("登入");
      // Nothing is clicked after the half answer, so the list has to turn up by itself.
      user.See("存股小島");

      user.Click("聊天");
      line.SpoilNext("getChatList", LoseHalf);
      user.Click("存股小島");
      user.See("連不上網路");
      user.See("練習題");
    });
  });
  EXPECT_TRUE(program.EndsWell());
}

}  // namespace
}  // namespace quorli
