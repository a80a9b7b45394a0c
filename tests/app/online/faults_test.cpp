#include <chrono>
#include <thread>

#include "tests/app/online/client.h"
#include "tests/support/faulty_line.h"

namespace quorli {
namespace {

using enum UIEventId;

std::string WithBody(const std::string& body) {
  return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}

// The member has written something, and the server knows it. What they hear of it is another
// matter.
TEST(FaultsTest, NoFaultOfTheLineStopsTheUser) {
  const struct {
    const char* name;
    FaultyLine::Spoil spoil;
    int state;
  } kFaults[] = {
      {"late",
       [](std::string answer) {
         std::this_thread::sleep_for(std::chrono::milliseconds(500));
         return answer;
       },
       1},
      {"never", [](std::string) { return ""; }, 0},
      {"twice", [](std::string answer) { return answer + answer; }, 1},
      {"cut off", [](std::string answer) { return answer.substr(0, answer.size() / 2); }, 0},
      {"a page", [](std::string) { return WithBody("<html>Bad gateway</html>"); }, 0},
      {"for another call", [](std::string) { return WithBody(R"({"state":1,"sig":"1"})"); }, 0},
      {"not JSON", [](std::string) { return WithBody(R"({"state":1,"chat_info":{)"); }, 0},
      {"huge numbers", [](std::string) { return WithBody(R"({"state":99999999999999999999999})"); },
       0},
  };
  const ServerProcess server;
  FaultyLine line(server.call_port());
  Client client(server, line.port());
  ASSERT_TRUE(client.SignInAsReady());
  client.Do(kChatSessionListAnswered, [&] { return client.store.getChatSessionList(nullptr); });
  const RefPtr<ChatSession> room = client.store.chat_sessions.At(0);
  ASSERT_TRUE(room);
  client.Do(kChatListChanged, [&] { return client.store.getChatList(*room, {}); });

  for (const auto& fault : kFaults) {
    SCOPED_TRACE(fault.name);
    Chat draft;
    draft.text = std::string("An answer that comes ") + fault.name;
    line.SpoilNext("sendChat", fault.spoil);
    const auto send = [&] { return bool(client.store.sendChat(nullptr, room.get(), draft)); };
    EXPECT_EQ(client.Ask(kSendChatAnswered, send).value, fault.state);
    EXPECT_TRUE(client.Do(kChatListChanged, [&] {
      return client.store.getChatList(
          *room, {.page = {.max_count = 0, .first_id = room->GetChatIdBeforeGap()}});
    }));
    int count = 0;
    for (const RefPtr<Chat>& chat : room->chat_list) count += chat->text == draft.text;
    EXPECT_EQ(count, 1);
  }
  EXPECT_TRUE(client.store.IsSignedIn());
}

}  // namespace
}  // namespace quorli
