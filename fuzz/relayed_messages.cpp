// What other people send through the chat server: any bytes on the connection, and any text as the
// body of a message.

#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "app/backend/game_center.h"
#include "kit/base/debug_log.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {
namespace {

// Submit refuses each request, so no answer from a server ever changes the store.
class NoServer : public HTTPConnection {
 public:
  bool Submit(RefPtr<HTTPRequest>) override { return false; }
  void Cancel(HTTPRequest&) override {}
  void CancelAll() override {}
  void SetRewrite(const std::string&, const std::string&) override {}
  bool RewriteUrl(std::string*) const override { return false; }
};

// The rooms, classes and channels that messages can name as 1.
void Fill(GameCenter& store) {
  DocNode one;
  one.AddChild("object").WriteField("id", 1);
  // children()[0] is the object just added. The same node fills all four lists, so each gets an
  // entry with the id 1.
  one.children()[0].WriteField("channel_id", 1);
  store.channels.ReadNode(one);
  store.schedules.ReadNode(one);
  store.chat_sessions.ReadNode(one);
  store.chat_effects.ReadNode(one);
}

void Hear(GameCenter& store, uint8_t type, std::string_view body) {
  BuddyChatMessage message;
  // The remainder keeps the type within 0 to 16: a byte of 20 gives 3.
  message.type = static_cast<RelayType>(type % 17);
  message.sender = "2";
  message.body = body;
  store.ApplyMessage(message);
}

// A client that has logged in and then hears these bytes.
void Receive(TaskScheduler& workers, GameCenter& store, std::string_view bytes) {
  int sockets[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, sockets) != 0) return;
  // The length is spelled out because of the zero bytes: without it the view would end after
  // three.
  constexpr std::string_view kLoggedIn("\xCD\xAB\5\0\0\1\0\0\0", 9);
  CBuddyChatCommunicator client(workers);
  client.Adopt(Socket(sockets[0]));
  client.Login("1", "otp", {"1"});
  // The login answer gets a Poll of its own, so the fuzzed bytes meet a client that has already
  // handled it.
  for (const std::string_view part : {kLoggedIn, bytes}) {
    // The sockets don't block. Nobody else reads the other end, so a blocking write into a full
    // buffer would wait forever.
    if (write(sockets[1], part.data(), part.size()) < 0) break;
    client.Poll();
  }
  while (const auto message = client.PopMessage()) store.ApplyMessage(*message);
  close(sockets[1]);
}

}  // namespace
}  // namespace quorli

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  // Both are static and so outlive each store, which is made anew for every input.
  static NoServer server;
  static TaskScheduler workers;
  if (size == 0) return 0;
  GameCenter store({.connection = server,
                    .workers = workers,
                    .chat_server = "",
                    .device_id = "",
                    .protect = nullptr,
                    .unprotect = nullptr,
                    .remind = nullptr});
  Fill(store);
  const std::string_view rest(reinterpret_cast<const char*>(data) + 1, size - 1);
  // The top bit picks the way in: 0x85 sends the rest through a connection, 0x05 makes it the body
  // of a message of type 5.
  if (data[0] & 0x80) {
    Receive(workers, store, rest);
  } else {
    Hear(store, data[0], rest);
  }
  return 0;
}
