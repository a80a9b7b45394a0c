/*
 * Drives a real client against a scripted server over a socket and compares the bytes on the line.
 * The usual path is Connect, LogIn, then frames sent by one side and read by the other. The client
 * moves only while a test polls it and drains the main thread's work, which WaitUntil does in
 * turns. Tests of silence set the clock by hand and call KeepAlive themselves, and the TLS tests
 * put a proxy in front of the same server.
 */
#include "messenger/buddy_chat_client.h"

#include <gmock/gmock.h>

#include <chrono>
#include <functional>
#include <string>
#include <thread>

#include "kit/base/clock.h"
#include "kit/base/tasks/main_thread.h"
#include "tests/support/chat_server.h"
#include "tests/support/tls_end.h"

namespace quorli {
namespace {

using ConnectState = CBuddyChatCommunicator::ConnectState;
using LoginState = CBuddyChatCommunicator::LoginState;
using testing::ElementsAre;
using namespace std::string_literals;

class BuddyChatClientTest : public testing::Test {
 protected:
  // Runs frames until it is so.
  void WaitUntil(const std::function<bool()>& is_so) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!is_so()) {
      // A failed assertion leaves only this method, so the caller goes on after a timeout. The
      // limit is read from the steady clock and holds even while a test has set the other clock by
      // hand.
      ASSERT_LT(std::chrono::steady_clock::now(), limit);
      DrainMainThreadWork();
      client_->Poll(0.001f);
    }
  }
  void Connect() { Connect(server_.host()); }
  void Connect(const std::string& host) {
    client_->Connect(host);
    WaitUntil([&] { return client_->connect_state() == ConnectState::kConnected; });
    server_.Accept();
  }
  // Leaves the join frames for rooms 1 and 2 unread, so a test that looks at later frames has to
  // take these two off first.
  void LogIn(int32_t login_id = 9) {
    client_->Login("me", "otp", {"1", "2"});
    server_.ReceiveFrame();
    server_.Send(ChatServer::Frame("\0"s + ChatServer::Int(login_id)));
    WaitUntil([&] { return client_->login_state() == LoginState::kLoggedIn; });
  }
  // Ends early when the client has no peers left: a lost line then gives a short list at once, not
  // a timeout.
  std::vector<std::string> TakeBodies(size_t count) {
    std::vector<std::string> bodies;
    WaitUntil([&] {
      while (const auto message = client_->PopMessage()) bodies.push_back(message->body);
      return bodies.size() >= count || !client_->peers().size();
    });
    return bodies;
  }

  // Declared before the client, so it is destroyed after it.
  ChatServer server_;
  std::unique_ptr<CBuddyChatCommunicator> client_ = std::make_unique<CBuddyChatCommunicator>();
};

TEST_F(BuddyChatClientTest, LogsInThenJoinsItsRooms) {
  int ready = 0;
  client_->on_ready = [&] { ++ready; };
  EXPECT_FALSE(client_->JoinSession("1"));
  Connect();
  EXPECT_EQ(ready, 1);
  client_->Login("me", "otp", {"1", "2"});
  EXPECT_EQ(server_.ReceiveFrame(), "\0"s + ChatServer::Int(199881) + "me\0otp\0"s);
  // Accepted while the login is still unanswered: the join is kept and goes out after the reply,
  // behind rooms 1 and 2. A message at this point is refused instead.
  EXPECT_TRUE(client_->JoinSession("3"));
  EXPECT_FALSE(client_->SendMessage("1", RelayType::kChat, "too early"));

  server_.Send(ChatServer::Frame("\0"s + ChatServer::Int(9)));
  WaitUntil([&] { return client_->login_state() == LoginState::kLoggedIn; });
  for (const char* room : {"1", "2", "3"}) {
    EXPECT_EQ(server_.ReceiveFrame(), "\2" + ChatServer::Int(9) + room + '\0');
  }
  // Joining a room twice succeeds but sends nothing, as the next frame the server reads is already
  // the message.
  EXPECT_TRUE(client_->JoinSession("3"));
  EXPECT_TRUE(client_->SendMessage("3", RelayType::kLike, "<like/>"));
  EXPECT_EQ(server_.ReceiveFrame(), "\3" + ChatServer::Int(9) + "3\0\xC<like/>\0"s);
  client_->Logout();
  EXPECT_EQ(server_.ReceiveFrame(), "\1" + ChatServer::Int(9));
}

TEST_F(BuddyChatClientTest, TakesMessagesHoweverTheyAreCut) {
  Connect();
  LogIn();
  std::string bytes;
  for (int i = 0; i < 30; ++i) {
    bytes += ChatServer::Frame(
        ChatServer::Message(9, RelayType::kChat, std::string(i * 7, 'a' + i % 26)));
  }
  // Pieces of 13 bytes end in the middle of headers and bodies alike, and polling after each one
  // makes the client keep unfinished frames between reads. The first message has an empty body.
  for (size_t i = 0; i < bytes.size(); i += 13) {
    server_.Send(std::string_view(bytes).substr(i, 13));
    client_->Poll();
  }
  const std::vector<std::string> bodies = TakeBodies(30);
  ASSERT_EQ(bodies.size(), 30u);
  for (int i = 0; i < 30; ++i) EXPECT_EQ(bodies[i], std::string(i * 7, 'a' + i % 26));
}

TEST_F(BuddyChatClientTest, LongMessagesTravelInPieces) {
  Connect();
  LogIn();
  for (int i = 0; i < 2; ++i) server_.ReceiveFrame();
  const std::string message = ChatServer::Message(9, RelayType::kChat, std::string(20000, 'x'));
  std::string bytes;
  // A length of 0 in the header means a full piece of 8188 bytes with more to follow. Two of them
  // carry the first 16,376 bytes, and an ordinary frame with its own length ends the message.
  for (int i = 0; i < 2; ++i) bytes += "\xCD\xAB\0\0"s + message.substr(i * 8188, 8188);
  server_.Send(bytes + ChatServer::Frame(message.substr(2 * 8188)));
  EXPECT_THAT(TakeBodies(1), ElementsAre(std::string(20000, 'x')));

  const std::string long_text(100000, 'y');
  client_->SendMessage("1", RelayType::kChat, long_text);
  const std::string sent = "\3" + ChatServer::Int(9) + "1\0\1"s + long_text + '\0';
  std::string received;
  while (received.size() < sent.size()) {
    const std::string header = server_.Receive(4);
    // The length has its low byte first. Without the casts, a byte above 0x7F would turn negative
    // where char is signed and spoil the sum. For this text, twelve full pieces carry 98,256 bytes
    // and a last one the rest.
    const size_t length = uint8_t(header[2]) | uint8_t(header[3]) << 8;
    received += server_.Receive(length ? length : 8188);
  }
  EXPECT_EQ(received, sent);
}

TEST_F(BuddyChatClientTest, DropsFramesThatMakeNoSense) {
  Connect();
  LogIn();
  // In turn: an unknown kind, a message without an id, one without a room, one without its closing
  // zero, one for login 8 while the client is 9, a second login reply, and a join without a room.
  for (const std::string& frame : {"\x9"s, "\3"s, "\3" + ChatServer::Int(9),
                                   "\3" + ChatServer::Int(9) + "\1" + ChatServer::Int(7) + "no end",
                                   ChatServer::Message(8, RelayType::kChat, "of another login"),
                                   "\0"s + ChatServer::Int(12), "\2" + ChatServer::Int(9)}) {
    server_.Send(ChatServer::Frame(frame));
  }
  // A good message after the seven bad ones. It has to be the first to come out, and its id 9 is
  // still accepted, so the late reply with 12 has changed nothing.
  server_.Send(ChatServer::Frame(ChatServer::Message(9, RelayType::kWatching, "5")));
  const auto message = [&] {
    std::optional<BuddyChatMessage> message;
    WaitUntil([&] { return (message = client_->PopMessage()).has_value(); });
    return *message;
  }();
  EXPECT_EQ(message.type, RelayType::kWatching);
  EXPECT_EQ(message.sender, "ting");
  EXPECT_EQ(message.body, "5");
  EXPECT_EQ(message.second_number, 5);
  EXPECT_EQ(client_->login_state(), LoginState::kLoggedIn);
}

TEST_F(BuddyChatClientTest, LeavesAServerThatSendsNonsense) {
  const std::string piece = "\xCD\xAB\0\0"s + std::string(8188, 'x');
  for (const bool is_endless : {false, true}) {
    Connect();
    LogIn();
    if (is_endless) {
      // 129 pieces that each promise more make 1,056,252 bytes, just over 2^20, while 128 would
      // stay below it. Polling in between keeps the socket from filling up.
      for (int i = 0; i < 129; ++i) {
        server_.Send(piece);
        client_->Poll();
      }
    } else {
      server_.Send("HTTP/1.1 400 Bad Request\r\n");
    }
    WaitUntil([&] { return client_->connect_state() == ConnectState::kDisconnected; });
    EXPECT_EQ(client_->login_state(), LoginState::kNone);
    EXPECT_FALSE(client_->SendMessage("1", RelayType::kChat, ""));
  }
}

TEST_F(BuddyChatClientTest, ComesBackAfterALostConnection) {
  Connect();
  LogIn();
  server_.Send(ChatServer::Frame(ChatServer::Message(9, RelayType::kChat, "last words")));
  server_.Disconnect();
  WaitUntil([&] { return client_->connect_state() == ConnectState::kDisconnected; });
  // Messages not yet taken are gone with the connection.
  EXPECT_FALSE(client_->PopMessage());
  client_->Reconnect();
  // A second call while the first is still connecting must do no harm: the server accepts one
  // line, and the login has to work on it.
  client_->Reconnect();
  WaitUntil([&] { return client_->connect_state() == ConnectState::kConnected; });
  server_.Accept();
  LogIn(10);
}

// As a line needs it that passes a proxy.
TEST_F(BuddyChatClientTest, BreaksItsSilenceAndComesBackByItself) {
  int ready = 0;
  client_->on_ready = [&] { ++ready; };
  SetClockForTest(0);
  Connect();
  LogIn();
  for (int i = 0; i < 2; ++i) server_.ReceiveFrame();
  // A join frame with an empty room name.
  const std::string sign_of_life = "\2" + ChatServer::Int(9) + '\0';
  for (const int now : {15'000, 30'000}) {
    SetClockForTest(now - 1);
    client_->KeepAlive();
    SetClockForTest(now);
    client_->KeepAlive();
    EXPECT_EQ(server_.ReceiveFrame(), sign_of_life);
    server_.Send(ChatServer::Frame(sign_of_life + '\0'));
    // The answer has to be read before the clock moves on. Otherwise the question from second 15
    // would still be open at second 30, far beyond the 10 seconds after which the client leaves.
    client_->Poll(60);
  }
  server_.Disconnect();
  // Nothing here calls Reconnect, so the second on_ready comes from the client's own attempt.
  WaitUntil([&] { return ready == 2; });
  ReleaseClockForTest();
}

// Some proxies keep a line open that leads nowhere any more.
TEST_F(BuddyChatClientTest, LeavesALineThatHasFallenSilent) {
  // Adds to the clock, so successive calls build on each other: 9 and then 1 make 10 seconds.
  const auto is_left_after = [&](int64_t seconds) {
    SetClockForTest(ClockMilliseconds() + seconds * 1000);
    client_->KeepAlive();
    return client_->connect_state() != ConnectState::kConnected;
  };
  SetClockForTest(0);
  Connect();
  client_->Login("me", "otp", {});
  EXPECT_FALSE(is_left_after(9));
  EXPECT_TRUE(is_left_after(1)) << "a login without an answer";

  client_->Reconnect();
  WaitUntil([&] { return client_->connect_state() == ConnectState::kConnected; });
  server_.Accept();
  LogIn();
  // After 15 quiet seconds the client asks for a sign of life but stays. The server never answers,
  // so the line still holds 9 seconds later and is given up at 10.
  EXPECT_FALSE(is_left_after(15));
  EXPECT_FALSE(is_left_after(9));
  EXPECT_TRUE(is_left_after(1)) << "a question without an answer";
  WaitUntil([&] { return client_->connect_state() == ConnectState::kConnected; });
  ReleaseClockForTest();
}

TEST_F(BuddyChatClientTest, ALateReplyLogsNobodyIn) {
  Connect();
  client_->Login("me", "otp", {});
  // The reply carries an id but no name, so on the same line it could pass for the answer to the
  // next login. Logging out with a login pending therefore drops the line.
  client_->Logout();
  EXPECT_EQ(client_->connect_state(), ConnectState::kDisconnected);
  client_->Reconnect();
  WaitUntil([&] { return client_->connect_state() == ConnectState::kConnected; });
  client_->Login("you", "otp", {});
  // The server has not accepted the second connection, so this goes out on the first one.
  server_.Send(ChatServer::Frame("\0"s + ChatServer::Int(9)));
  client_->Poll();
  EXPECT_EQ(client_->login_state(), LoginState::kSent);
}

TEST_F(BuddyChatClientTest, ARefusedLoginDoesNotBarTheNextOne) {
  Connect();
  client_->Login("me", "old", {});
  server_.ReceiveFrame();
  server_.Send(ChatServer::Frame("\0"s + ChatServer::Int(0)));
  WaitUntil([&] { return client_->login_state() == LoginState::kRefused; });
  client_->Logout();
  // No new Connect or Accept comes before this: after a refusal, unlike after an unanswered login,
  // Logout has to keep the line open.
  LogIn();
}

TEST_F(BuddyChatClientTest, SpeaksInSecretWithTheRightServerOnly) {
  const TlsEnd proxy(server_.port());
  client_ = std::make_unique<CBuddyChatCommunicator>(proxy.ca_file());
  for (const char* host : {"localhost", "127.0.0.1"}) {
    Connect(std::string("tls://") + host + ":" + proxy.port());
    LogIn();
    for (int i = 0; i < 2; ++i) server_.ReceiveFrame();
    const std::string text(60'000, 'x');
    client_->SendMessage("1", RelayType::kChat, text);
    EXPECT_EQ(server_.ReceiveFrame(), "\3" + ChatServer::Int(9) + "1\0\1"s + text + '\0');
    // More than one poll takes.
    const std::string frame = ChatServer::Frame(ChatServer::Message(9, RelayType::kChat, text));
    // The bodies alone make 1.2 million bytes, more than the sockets may hold, so sending on this
    // thread could block before the client reads.
    const std::jthread sender([&] {
      for (int i = 0; i < 20; ++i) server_.Send(frame);
    });
    EXPECT_EQ(TakeBodies(20), std::vector(20, text));
    client_ = std::make_unique<CBuddyChatCommunicator>(proxy.ca_file());
  }

  const auto is_refused = [&](const std::string& host) {
    client_->Connect("tls://" + host + ":" + proxy.port());
    WaitUntil([&] { return client_->connect_state() != ConnectState::kConnecting; });
    return client_->connect_state() == ConnectState::kFailed;
  };
  EXPECT_TRUE(is_refused("127.0.0.2")) << "the certificate is for another address";
  client_ = std::make_unique<CBuddyChatCommunicator>();
  EXPECT_TRUE(is_refused("localhost")) << "the system doesn't know the certificate";
}

// Somebody on the way who answers in the server's place.
TEST_F(BuddyChatClientTest, TellsNothingToAServerWithoutTls) {
  client_->on_ready = [&] { client_->Login("me", "otp", {}); };
  client_->Connect("tls://" + server_.host());
  // The Connect helper would wait for a connection that must not come about. Here the server
  // answers the handshake with a plain login reply, and on_ready would give the password away if
  // the client took that for success.
  server_.Accept();
  server_.Send(ChatServer::Frame("\0"s + ChatServer::Int(9)));
  WaitUntil([&] { return client_->connect_state() == ConnectState::kFailed; });
}

TEST_F(BuddyChatClientTest, TellsWhenNobodyAnswers) {
  client_->Connect("127.0.0.1:1");
  WaitUntil([&] { return client_->connect_state() == ConnectState::kFailed; });
  // Names under .invalid are reserved and never resolve, so this attempt fails at the lookup, the
  // one before at the port.
  client_->Connect("no.such.host.invalid");
  WaitUntil([&] { return client_->connect_state() == ConnectState::kFailed; });
}

TEST_F(BuddyChatClientTest, MayBeGoneBeforeItIsConnected) {
  client_->Connect(server_.host());
  client_ = nullptr;
  server_.Accept();
  // Plays the main thread while this one asks the server, so that work queued for the client that
  // is gone still runs. The destructor stops and joins it.
  const std::jthread frames([](std::stop_token stop) {
    while (!stop.stop_requested()) DrainMainThreadWork();
  });
  EXPECT_TRUE(server_.IsLeft());
}

}  // namespace
}  // namespace quorli
