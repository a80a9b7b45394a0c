/*
 * Exercises the TCP and UDP sockets over the loopback, then the byte readers, writers and snapshot
 * blocks that need no network. The socket tests run once for each IP family: a Loopback holds the
 * matching functions, and the tests call them through GetParam. Ports are chosen by the system, so
 * a test asks its listener for the port before it connects.
 */
#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "messenger/byte_block.h"
#include "messenger/tcp.h"
#include "messenger/udp_socket.h"

namespace quorli {
namespace {

using namespace std::string_literals;

constexpr float kLongWait = 60;

class Listener : public TCP {
 public:
  std::vector<std::string> messages;

 private:
  // One read may bring several frames or only part of one, so it takes frames until none is
  // complete.
  void OnReceive(TcpPeer& peer) override {
    while (const auto message = peer.ExtractFrame()) messages.push_back(*message);
  }
};

// The types come from the IPv4 functions, so their IPv6 twins must keep the same signatures.
// Values are filled in by position.
struct Loopback {
  IpFamily family;
  const char* host;
  decltype(&ResolveAddress) resolve;
  decltype(&FormatAddress) format;
  decltype(&TCP::FindPeerByAddress) find_peer;
  decltype(&UdpSocket::SendTo) send;
  decltype(&UdpSocket::ReceiveFrom) receive;
};

class SocketsTest : public testing::TestWithParam<Loopback> {
 protected:
  void SetUp() override {
    Listener probe;
    // Listening alone doesn't prove that the loopback works, so it also connects. Only IPv6 may be
    // missing; without IPv4 the tests run and fail.
    const bool is_usable = probe.Listen(0, GetParam().family) && Connect(probe.GetPort());
    if (!is_usable && GetParam().family == IpFamily::kV6) GTEST_SKIP() << "No IPv6 loopback";
  }
  SocketAddress At(uint16_t port) { return GetParam().resolve(GetParam().host, port).value(); }
  // Null when nobody takes it.
  std::shared_ptr<BaseSocket> Connect(uint16_t port) {
    const auto socket = std::make_shared<TCPSocket>();
    const ConnectDeadline deadline(std::chrono::seconds(60), nullptr);
    return socket->Connect(GetParam().host, port, deadline) ? socket : nullptr;
  }
};

TEST_P(SocketsTest, AListenerKnowsItsPeers) {
  Listener listener;
  ASSERT_TRUE(listener.Listen(0, GetParam().family));
  TCP client;
  client.Connect(Connect(listener.GetPort()));
  // The header is CD AB and then the length with its low byte first, here 2 for "hi".
  client.PeerAt(0)->SendRaw("\xCD\xAB\x02\x00hi"s);
  while (listener.messages.empty()) ASSERT_TRUE(listener.Poll(kLongWait));
  EXPECT_THAT(listener.messages, testing::ElementsAre("hi"));
  EXPECT_EQ(client.PeerAt(0)->address().port(), listener.GetPort());

  // The client's port was picked by the system and isn't known here, so the search has to match
  // the address alone; port 0 only fills the gap.
  const TcpPeer* peer = (listener.*GetParam().find_peer)(At(0));
  ASSERT_TRUE(peer);
  EXPECT_EQ(GetParam().format(peer->address()), GetParam().host);
  EXPECT_FALSE(listener.FindPeerByAddress(*ResolveAddress("10.0.0.1", 0)));
  // Copied out because the peer may not be used after its removal.
  const int handle = peer->handle();
  EXPECT_TRUE(listener.RemovePeer(handle));
  EXPECT_FALSE(listener.HasPeer(handle));
  while (client.PeerAt(0)) ASSERT_TRUE(client.Poll(kLongWait));
}

TEST_P(SocketsTest, LongDatagramsAreCut) {
  UdpSocket socket(0);
  EXPECT_FALSE(socket.Poll());
  // The address has port 0, yet the test waits for the datagram on the same socket: the port it
  // goes to isn't the one in the address.
  ASSERT_EQ((socket.*GetParam().send)(At(0), std::string(600, 'x')), 600u);
  ASSERT_TRUE(socket.Poll(kLongWait));
  SocketAddress sender;
  std::string bytes;
  EXPECT_EQ((socket.*GetParam().receive)(&sender, &bytes), 512u);
  EXPECT_EQ(bytes, std::string(512, 'x'));
  EXPECT_EQ(GetParam().format(sender), GetParam().host);
  // The 88 bytes beyond 512 are lost, not kept for the next call.
  EXPECT_EQ((socket.*GetParam().receive)(&sender, &bytes), 0u);
}

INSTANTIATE_TEST_SUITE_P(
    Families, SocketsTest,
    testing::Values(Loopback{IpFamily::kV4, "127.0.0.1", ResolveAddress, FormatAddress,
                             &TCP::FindPeerByAddress, &UdpSocket::SendTo, &UdpSocket::ReceiveFrom},
                    Loopback{IpFamily::kV6, "::1", ResolveAddress6, FormatAddress6,
                             &TCP::FindPeerByAddress6, &UdpSocket::SendTo6,
                             &UdpSocket::ReceiveFrom6}),
    [](const auto& info) { return info.param.family == IpFamily::kV4 ? "V4" : "V6"; });

// Broadcast has no such test: it picks its address from the machine's network.
TEST(UdpSocketTest, BroadcastsToAnIpv6Address) {
  UdpSocket socket(0);
  // Sent from a socket of its own, so that the "?" can't arrive ahead of the "hi" below.
  if (!UdpSocket(0).SendTo6(*ResolveAddress6("::1", 0), "?")) GTEST_SKIP() << "No IPv6 loopback";
  ASSERT_EQ(socket.Broadcast6(*ResolveAddress6("::1", 0), "hi"), 2u);
  ASSERT_TRUE(socket.Poll(kLongWait));
  SocketAddress sender;
  std::string bytes;
  socket.ReceiveFrom6(&sender, &bytes);
  EXPECT_EQ(bytes, "hi");
}

TEST(LocalHostTest, ListsItsAddressesOnce) {
  // GetLocalHostAddress starts the walk and the other function continues it, so before the first
  // call there is nothing to give. Starting again leads back to the same address.
  EXPECT_FALSE(GetNextLocalHostAddress());
  const std::string first = GetLocalHostAddress();
  EXPECT_NE(first, "");
  while (const auto next = GetNextLocalHostAddress()) EXPECT_TRUE(ResolveAddress(*next, 0));
  EXPECT_EQ(GetLocalHostAddress(), first);
}

TEST(ByteBufferTest, ReadsLinesAndWideTexts) {
  ByteWriter writer;
  writer.WriteString(u"島a").Append("one\r\nlonger\0last"s);
  // 島 is 0x5CF6, written low byte first, and two zero bytes end the text. The literal is split
  // because the a would otherwise count as a further digit of \x5C.
  EXPECT_THAT(writer.bytes(), testing::StartsWith("\xF6\x5C"
                                                  "a\0\0\0"s));
  ByteReader reader(writer.bytes());
  EXPECT_EQ(reader.ReadWideString(), u"島a");
  EXPECT_EQ(reader.ReadLine(), "one");
  // The limit cuts the result, not the line: "er" is skipped with the zero byte that ends it, and
  // the next read starts at "last".
  EXPECT_EQ(reader.ReadLine(4), "long");
  EXPECT_EQ(reader.ReadLine(), "last");
  reader.SeekFromEnd(3);
  reader.Skip(1);
  // Asking for more than is left gives what there is, and a seek before the start stops at 0.
  // Neither makes the reader invalid.
  EXPECT_EQ(reader.ReadBytes(10), "st");
  reader.Seek(-5);
  EXPECT_EQ(reader.position(), 0u);
  EXPECT_TRUE(reader.IsValid());
}

TEST(SnapshotDeltaTest, SendsOnlyWhatHasChanged) {
  // The first two bytes hold the length, low byte first, with the top bit set for a delta. A delta
  // has a mask for each eight bytes, followed by the changed ones: 0x09 marks bytes 0 and 3, x and
  // y, and 0x02 in the second group marks byte 9, z. Another size, as in "new", sends the whole
  // snapshot.
  const std::pair<std::string, std::string> snapshots_and_blocks[] = {
      {"0123456789", "\x0A\x00"s + "0123456789"},
      {"0123456789", "\x02\x80\x00\x00"s},
      {"x12y45678z", "\x05\x80\x09xy\x02z"s},
      {"new", "\x03\x00new"s},
  };
  SnapshotDelta sender, receiver;
  for (const auto& [snapshot, stored] : snapshots_and_blocks) {
    ByteWriter writer;
    ASSERT_TRUE(sender.MakeBlock(snapshot).Write(writer));
    EXPECT_EQ(writer.bytes(), stored);

    ByteBlock block;
    ByteReader cut(std::string_view(stored).substr(0, stored.size() - 1)), whole(stored);
    // A block that lacks its last byte leaves the reader where it was, so reading can be tried
    // again once more has come.
    EXPECT_FALSE(block.Read(cut));
    EXPECT_EQ(cut.position(), 0u);
    ASSERT_TRUE(block.Read(whole));
    receiver.Apply(block);
    EXPECT_EQ(receiver.snapshot(), snapshot);
  }
  receiver.Apply({.is_delta = true, .body = "\xFFstuvwxyz"});
  EXPECT_EQ(receiver.snapshot(), "stu") << "a delta can't grow the snapshot";
  ByteWriter writer;
  // With the top bit taken by the delta mark, 15 bits remain for the length, at most 32,767.
  EXPECT_FALSE(sender.MakeBlock(std::string(40'000, 'x')).Write(writer));
}

}  // namespace
}  // namespace quorli
