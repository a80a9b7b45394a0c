/*
 * Tests the WebSocket client end to end against a Python peer in a child process, and its frame
 * reader, URL parser and the stock feed on top of it. The fixture passes a temporary folder to the
 * peer and waits there for two port numbers; the CA file that the client is to trust comes from
 * the same folder. The path of the URL picks how the peer behaves. A test calls Connect and then
 * Receive, which drives the socket by hand until enough messages have come or the connection has
 * closed. The tests of frames and URLs need no peer.
 */
#include "app/stock/websocket/web_socket.h"

#include <gmock/gmock.h>

#include <cstdio>

#include "app/stock/feed/stock_feeds.h"
#include "app/stock/websocket/frames.h"
#include "app/stock/websocket/handshake.h"
#include "tests/support/event_recorder.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using State = WsClient::WebSocket::State;

class SecureWebSocket : public testing::Test {
 protected:
  // The "w" leaves the test holding the peer's standard input, and the "e" keeps other child
  // processes from inheriting that pipe. The ports can be read only once the peer has written
  // them, hence the wait.
  void SetUp() override {
    const std::string script = SourceFile("tests/app/stock/websocket_peer.py");
    peer_ = popen(("/usr/bin/python3 '" + script + "' '" + folder_.path() + "'").c_str(), "we");
    ASSERT_TRUE(EventRecorder::WaitUntil([&] { return !folder_.Read("ports").empty(); }));
    std::istringstream(folder_.Read("ports")) >> port_ >> other_hosts_port_;
  }
  // pclose closes the peer's input and then waits for it to exit, so the script has to end by
  // itself or the test hangs here.
  void TearDown() override { pclose(peer_); }

  // Reads options_ anew on each call, so a test may change them between connections. Clearing
  // messages_ lets Receive count from zero for the new socket.
  bool Connect(const std::string& port, const std::string& path) {
    messages_.clear();
    socket_ = CreateWebSocket("wss://localhost:" + port + path, options_);
    return socket_ != nullptr;
  }
  // Until that many messages have come, or the connection has ended.
  const std::vector<std::string>& Receive(size_t count) {
    // One Dispatch may hand over several messages, so the count can be passed. Without the check
    // for kClosed, a connection that ended early would use up the whole wait.
    EXPECT_TRUE(EventRecorder::WaitUntil([&] {
      socket_->Poll([](const WebSocketError&) {});
      socket_->Dispatch([&](std::string_view message) { messages_.emplace_back(message); });
      return messages_.size() >= count || socket_->GetState() == State::kClosed;
    }));
    return messages_;
  }

  TemporaryFolder folder_;
  // Members are initialised in the order of their declaration, so folder_ has to stay above this
  // one.
  WebSocketOptions options_{.ca_file = folder_ / "ca.pem", .timeout = std::chrono::seconds(60)};
  std::FILE* peer_ = nullptr;
  std::string port_, other_hosts_port_;
  std::unique_ptr<WsClient::WebSocket> socket_;
  std::vector<std::string> messages_;
};

TEST_F(SecureWebSocket, ExchangesMessagesOfAllThreeLengthForms) {
  ASSERT_TRUE(Connect(port_, "/echo"));
  std::vector<std::string> sent;
  // A frame holds lengths up to 125 in its second byte, up to 65535 in two more bytes, and larger
  // ones in eight. What comes back ends in a zero byte that SendText wasn't given, so size - 1
  // letters make size bytes.
  for (const size_t size : {1, 125, 126, 65535, 65536, 3'000'000}) {
    socket_->SendText(std::string(size - 1, 'a'));
    sent.push_back(std::string(size - 1, 'a') + '\0');
  }
  // Compared as a bool, because EXPECT_EQ would print megabytes on a failure.
  EXPECT_TRUE(Receive(sent.size()) == sent);
  socket_->SendPing();
  // The messages from before still count, so the pong is number sent.size() + 1.
  EXPECT_EQ(Receive(sent.size() + 1).back(), "PONG\n\n");

  ASSERT_TRUE(Connect(port_, "/fragments"));
  EXPECT_THAT(Receive(1), ElementsAre("first second"));
}

TEST_F(SecureWebSocket, EndsWhenThePeerClosesOrSendsTooMuch) {
  ASSERT_TRUE(Connect(port_, "/close"));
  // Asks for one message more than comes, so that only the closing of the connection can end the
  // wait.
  EXPECT_THAT(Receive(2), ElementsAre("goodbye"));
  ASSERT_TRUE(Connect(port_, "/huge"));
  EXPECT_EQ(Receive(1).size(), 0u);
}

TEST_F(SecureWebSocket, RefusesAPeerThatIsNotTheRightOne) {
  EXPECT_FALSE(Connect(port_, "/wrong-key"));
  EXPECT_FALSE(Connect(port_, "/missing"));
  EXPECT_FALSE(Connect(other_hosts_port_, "/echo"));
  // A good connection in between shows that the peer still serves after the refusals above.
  ASSERT_TRUE(Connect(port_, "/echo"));
  options_.timeout = std::chrono::milliseconds(300);
  EXPECT_FALSE(Connect(port_, "/silent"));
  // This drops ca_file too, which leaves only the system's own authorities to check the
  // certificate against.
  options_ = {};
  EXPECT_FALSE(Connect(port_, "/echo")) << "the system doesn't know our CA";
}

TEST_F(SecureWebSocket, AFeedThatDoesNotLetAnybodyInIsLeft) {
  for (const char* path : {"/refuse", "/only-pongs"}) {
    std::string refused;
    StockFeeds feeds({.url = "wss://localhost:" + port_ + path,
                      .ca_file = options_.ca_file,
                      .get_token = [] { return "old"; },
                      .on_refused = [&](const std::string& token) { refused = token; }});
    // Subscribing and ticking go on in each round, until on_refused has been given the token that
    // get_token returned.
    EXPECT_TRUE(EventRecorder::WaitUntil([&] {
      std::string id;
      feeds.SubscribeQuote("1001", &id);
      feeds.Tick(0.1f);
      return refused == "old";
    })) << path;
  }
}

TEST(WebSocketFrames, MayArriveByteByByte) {
  std::string bytes;
  AppendWebSocketFrame(WebSocketOpcode::kText, std::string(300, 'a'), "mask", &bytes);
  WebSocketReader reader;
  // The frame has 2 bytes of head, 2 of length, 4 of mask and 300 of text. Next has to stay empty
  // through the first 307 of these 308 bytes.
  for (const char byte : bytes) {
    ASSERT_FALSE(reader.Next());
    reader.Append({&byte, 1});
  }
  EXPECT_EQ(reader.Next()->payload, std::string(300, 'a'));
}

TEST(WebSocketFrames, EndWithOneThatUsesWhatWasNeverAgreedOn) {
  // The first three set one of the reserved bits beside the final bit and the text opcode; 0x83
  // has the reserved opcode 3. The reader turns each into a close frame.
  for (const int first_byte : {0xC1, 0xA1, 0x91, 0x83}) {
    WebSocketReader reader;
    reader.Append(std::string{static_cast<char>(first_byte), 1, 'a'});
    EXPECT_EQ(reader.Next()->opcode, WebSocketOpcode::kClose);
  }
}

TEST(WebSocketUrls, NeedASchemeAHostAndAGoodPort) {
  // The path loses its leading slash, a missing port becomes 443 for wss, and an IPv6 host loses
  // its brackets.
  EXPECT_EQ(ParseWebSocketUrl("wss://host/a/b"), (WebSocketUrl{true, "host", 443, "a/b"}));
  EXPECT_EQ(ParseWebSocketUrl("ws://host:81"), (WebSocketUrl{false, "host", 81, ""}));
  EXPECT_EQ(ParseWebSocketUrl("ws://[::1]:81/a"), (WebSocketUrl{false, "::1", 81, "a"}));
  for (const char* url : {"http://host", "ws://", "ws://host:70000", "ws://host:x/"}) {
    EXPECT_FALSE(ParseWebSocketUrl(url)) << url;
  }
}

}  // namespace
}  // namespace quorli
