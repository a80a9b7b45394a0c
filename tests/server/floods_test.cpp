#include <gmock/gmock.h>
#include <httplib.h>
#include <netinet/in.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <future>
#include <list>
#include <thread>

#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/random.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

class Floods : public ChannelTest {
 protected:
  // Returns the socket, which stays open.
  int SendToCallPort(std::string_view bytes) { return SendTo(server.call_port(), bytes); }
  static int SendTo(int port, std::string_view bytes) {
    const int connection = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    EXPECT_EQ(connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    EXPECT_EQ(send(connection, bytes.data(), bytes.size(), 0), std::ssize(bytes));
    return connection;
  }

  // Everybody else goes on as if nothing had happened.
  void ExpectService() {
    ChatConnection owners(server), guests(server);
    ASSERT_TRUE(owners.LogIn(owner));
    ASSERT_TRUE(guests.LogIn(guest));
    owner.Call("sendChat", {{"session_sn", room}, {"text", "早安"}});
    // The room's other members may like something meanwhile.
    std::optional<ChatConnection::Message> heard;
    do {
      heard = guests.Hear();
      ASSERT_TRUE(heard);
    } while (heard->body.find("早安") == std::string::npos);
  }
};

TEST_F(Floods, GarbageToTheChatServer) {
  const std::string frame = "\xCD\xAB";
  const std::string garbage[] = {
      "GET / HTTP/1.1\r\n\r\n",
      std::string(100'000, '\xff'),
      frame + std::string("\x01\x00\x07", 3),                      // an unknown command
      frame + std::string("\x05\x00\x03\x01\x00\x00\x00", 7),      // a message without a login
      frame + std::string("\x03\x00\x00\xff\xff", 5),              // cut off
      frame + std::string("\xff\xff", 2) + std::string(100, 'x'),  // never ends
  };
  std::list<ChatConnection> connections;
  for (const std::string& bytes : garbage) connections.emplace_back(server).SendBytes(bytes);
  EXPECT_TRUE(connections.front().WaitForClose());
  // Pieces without end.
  ChatConnection endless(server);
  for (int i = 0; i < 200; ++i) endless.SendBytes(frame + std::string(8190, '\0'));
  EXPECT_TRUE(endless.WaitForClose());
  ExpectService();
}

TEST_F(Floods, WhoHasMostConnectionsMakesRoom) {
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  const auto expect_service = [&] {
    ExpectService();
    owner.Call("sendChat", {{"session_sn", room}, {"text", "還在嗎？"}});
    EXPECT_TRUE(guests.Hear()) << "who was there before stays";
  };
  std::list<ChatConnection> connections;
  for (int i = 0; i < 4100; ++i) connections.emplace_back(server);
  expect_service();
  connections.clear();
  for (int i = 0; i < 205; ++i) {
    TestClient crowd(server);
    crowd.uid = crowd.token = "crowd " + std::to_string(i);
    server.Query("INSERT INTO user (uid) VALUES ('" + crowd.uid +
                 "'); INSERT INTO session VALUES ('" + Sha256Hex(crowd.token) + "', '" + crowd.uid +
                 "', '', unixepoch(), '')");
    for (int k = 0; k < 20; ++k) connections.emplace_back(server).LogIn(crowd);
  }
  expect_service();
}

TEST_F(Floods, AFileThatIsTooLongIsRefusedBeforeItComes) {
  const std::string ticket =
      TextAt(owner.Call("uploadFiles", {{"gcp_filename", "film.mp4"}}), "gcp_data/token");
  const int connection = SendTo(server.call_port(),
                                "POST /QuorleApi2.0/storage/upload HTTP/1.1\r\n"
                                "Authorization: Bearer " +
                                    ticket +
                                    "\r\nContent-Type: multipart/related; boundary=x\r\n"
                                    "Content-Length: 400000000\r\n\r\n");
  std::string answer(12, '\0');
  EXPECT_EQ(recv(connection, answer.data(), answer.size(), MSG_WAITALL), 12);
  EXPECT_EQ(answer, "HTTP/1.1 413");
  close(connection);
}

// Every program can sign in there.
TEST_F(Floods, QuoteFeedsMakeRoomForOthers) {
  const std::string feed = server.Get("quote_feed"), port = feed.substr(feed.rfind(':') + 1);
  const std::string token = MakeHttpClient(server)
                                .Post("/tarsel2-api/auth/token",
                                      "appId=" + server.Get("stock_app_id") +
                                          "&appSecret=" + server.Get("stock_app_secret"),
                                      "application/x-www-form-urlencoded")
                                ->body;
  const auto read_until = [](int connection, std::string_view end) {
    std::string answer;
    char next = 0;
    while (!answer.ends_with(end) && recv(connection, &next, 1, 0) == 1) answer += next;
    return answer.ends_with(end);
  };
  const auto say = [](int connection, const std::string& frame) {
    const char size[] = {static_cast<char>(frame.size() >> 8), static_cast<char>(frame.size())};
    const std::string message =
        "\x81\xfe" + std::string(size, 2) + std::string(4, '\0') + frame;  // masked with zeros
    send(connection, message.data(), message.size(), MSG_NOSIGNAL);
  };
  const auto open = [&](bool subscribes) {
    const int connection = SendTo(std::stoi(port),
                                  "GET /tarsel2-realtime/portfolio/websocket HTTP/1.1\r\n"
                                  "Sec-WebSocket-Key: x\r\n\r\n");
    read_until(connection, "\r\n\r\n");
    say(connection,
        "CONNECT\nBearer:" + token.substr(10, token.size() - 12) + "\n\n" + std::string(100, ' '));
    bool is_served = read_until(connection, "CONNECTED");
    if (subscribes) {
      say(connection, "SUBSCRIBE\nid:1\ndestination:/topic/quote.1001\n\n" + std::string(100, ' '));
      is_served = read_until(connection, "MESSAGE");
    }
    return std::pair(connection, is_served);
  };
  for (const bool subscribes : {false, true}) {
    std::vector<int> feeds;
    for (int i = 0; i < 520; ++i) {
      const auto [connection, is_served] = open(subscribes);
      ASSERT_TRUE(is_served) << i;
      feeds.push_back(connection);
    }
    for (const int connection : feeds) close(connection);
  }
}

TEST_F(Floods, BodiesOfAnyDepthAreNotPassedOn) {
  ChatConnection guests(server), owners(server);
  ASSERT_TRUE(guests.LogIn(guest));
  ASSERT_TRUE(owners.LogIn(owner));
  std::string deep;
  for (int i = 0; i < 100'000; ++i) deep += "<a>";
  for (int type = 0; type < 256; ++type) guests.Say(room, type, deep.substr(0, 3000));
  guests.Say(room, 1, deep);
  guests.Say(room, 12, "<like><emoji_id>3</emoji_id></like>");
  const auto heard = owners.Hear();
  ASSERT_TRUE(heard);
  EXPECT_THAT(heard->type, testing::AnyOf(0, 12));
  ExpectService();
}

TEST_F(Floods, WhoSendsWithoutEndWaits) {
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  for (int i = 0; i < 1000; ++i) guests.Say(room, 12, "<like><emoji_id>3</emoji_id></like>");
  ExpectService();

  // A few bytes make others receive a long message.
  const int kChannel = 8;
  const Fields words{{"channel_sn", channel}, {"name", "小島"}, {"text", std::string(6000, '&')}};
  ASSERT_EQ(StateOf(owner.Call("submitChannel", words)), 1);
  ChatConnection senders(server), listeners(server);
  ASSERT_TRUE(senders.LogIn(owner) && listeners.LogIn(guest));
  for (int i = 0; i < 100; ++i) senders.Say(room, kChannel, "<channel></channel>");
  int heard = 0;
  for (auto next = listeners.Hear(); next; next = listeners.Hear(300)) {
    heard += next->type == kChannel;
  }
  EXPECT_THAT(heard, testing::AllOf(testing::Gt(0), testing::Lt(50)));
}

TEST_F(Floods, NobodyPublishesWithoutEnd) {
  const Fields text{{"channel_sn", channel}, {"text", "買！"}};
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const std::string album = TextAt(stranger.Call("sendChat", text), "chat_info/id");
  const Fields picture{{"session_sn", room}, {"text", "又一張"}, {"root_sn", album}};
  for (int i = 0; i < 50; ++i) EXPECT_EQ(StateOf(stranger.Call("sendChat", picture)), 1);
  for (const auto& [call, sender] : {std::pair("sendTopic", &guest), {"sendChat", &stranger}}) {
    int state = 1;
    for (int i = 0; i < 200 && state == 1; ++i) state = StateOf(sender->Call(call, text));
    EXPECT_EQ(state, 503) << call;
    EXPECT_EQ(StateOf(owner.Call(call, text)), 1) << call;
  }
  EXPECT_EQ(StateOf(stranger.Call("sendChat", picture)), 503) << "parts count, too";
  EXPECT_EQ(StateOf(stranger.Call("removeChat", {{"chat_sn", album}})), 1)
      << "nothing else waits for that";

  Fields quote = text;
  quote.emplace_back(
      "reply_post_sn",
      TextAt(owner.Call("sendPost", {{"channel_sn", channel}, {"text", std::string(50'000, 'x')}}),
             "post_info/id"));
  for (const auto& [sender, most] : {std::pair(&owner, 100), {&stranger, 10}}) {
    int quotes = 0;
    while (quotes < most && StateOf(sender->Call("sendChat", quote)) == 1) ++quotes;
    EXPECT_LT(quotes, most) << "so does what is quoted, and the words with it";
  }
}

TEST_F(Floods, WhoMayAddNothingMoreKeepsNobodyFromSigningIn) {
  guest.Call("setPushNotifToken", {{"x", std::string(690'000, '"')}});
  const auto sign_in = [&](const std::string& name) {
    return StateOf(TestClient(server).SignIn(1, name + "@example.com", "secret123"));
  };
  EXPECT_EQ(sign_in("guest"), 503);
  EXPECT_EQ(sign_in("stranger"), 1);
}

TEST_F(Floods, WhoKeepsMuchCanStillSpeak) {
  const Fields text{{"channel_sn", channel}, {"text", "地圖"}};
  const std::string id = TextAt(owner.Call("sendPost", text), "post_info/id");
  server.Query(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 49) "
      "INSERT INTO post (id, channel_id, root_id, poster, create_time, text) "
      "SELECT 2000000000 + i, '" +
      channel + "', '" + id + "', '" + owner.uid + "', unixepoch(), hex(zeroblob(15000)) FROM n");
  const DocNode kept = guest.Call("addKeep", {{"target_sn", id}, {"add_child", "1"}});
  EXPECT_EQ(TextsOf(kept, "keep", "id").size(), 50u);
  EXPECT_EQ(StateOf(guest.Call("sendChat", text)), 1);
}

// Each topic says how many replies it has, and which of them is the latest.
TEST_F(Floods, ManyTopicsHoldUpNobody) {
  server.Query(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 200000) "
      "INSERT INTO topic (id, channel_id, root_id, sender, create_time) "
      "SELECT 2000000000 + i, '" +
      channel + "', iif(i % 2, '', 2000200000), '" + owner.uid + "', unixepoch() FROM n");
  const DocNode answer = guest.Call("getTopicList", {{"channel_sn", channel}});
  EXPECT_EQ(TextsOf(answer, "topic_list", "id").size(), 1000u);
}

TEST_F(Floods, LongListsComeInPagesThatClientsTake) {
  // 600 chats of 30,000 bytes, each of which is answered as two.
  server.Query(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 600) "
      "INSERT INTO chat SELECT 2000000000 + i, '" +
      room + "', i, '" + owner.uid +
      "', unixepoch(), 0, replace(hex(zeroblob(15000)), '0', '\"'), '', '', 0, 0, '', '', '', "
      "'', 0, 0, '' FROM n; UPDATE room SET last_chat_seq = 600 WHERE id = '" +
      room + "'");
  const auto fetch = [&](const Fields& page) {
    Fields fields{{"session_sn", room}};
    fields.insert(fields.end(), page.begin(), page.end());
    const DocNode answer = guest.Call("getChatList", fields);
    EXPECT_LT(WriteJson(answer).size(), 8.1 * (1 << 20));
    return TextsOf(answer, "chat_list", "seq");
  };
  const std::vector<std::string> newest = fetch({});
  ASSERT_GT(newest.size(), 100u);
  EXPECT_EQ(newest.back(), "600");
  EXPECT_EQ(fetch({{"last_chat_sn", "2000000300"}}).back(), "299");
  EXPECT_EQ(fetch({{"first_chat_sn", "2000000300"}}).front(), "300");
}

TEST_F(Floods, OddRequests) {
  SeedRandom(1);
  for (int i = 0; i < 50; ++i) {
    Fields fields;
    for (int field = 0; field < 20; ++field) {
      std::string value;
      for (int size = RandomInt() % 200; size > 0; --size) value += static_cast<char>(RandomInt());
      fields.emplace_back(field % 2 ? "session_sn" : value.substr(0, 10), value);
    }
    EXPECT_NE(StateOf(owner.Call("sendChat", fields)), 1);
  }
  for (const std::string& text :
       {std::string(40'000, 'x'), std::string("\x7F"), std::string("\u0085")}) {
    EXPECT_EQ(StateOf(owner.Call("sendChat", {{"session_sn", room}, {"text", text}})), 12);
  }
  EXPECT_EQ(StateOf(owner.Post("sendChat", {{"text", std::string(3 << 20, 'x')}})), -1);
  EXPECT_EQ(StateOf(owner.Post("noSuchCall", {})), -1);
  ExpectService();
}

// Each sends another byte now and then.
TEST_F(Floods, RequestsThatNeverEndHoldUpNobody) {
  std::vector<int> sockets;
  for (int i = 0; i < 950; ++i) {
    const bool has_head = i % 2 != 0;
    sockets.push_back(SendToCallPort("POST /QuorleApi2.0/api/appBuild.do HTTP/1.1\r\n" +
                                     std::string(has_head ? "Content-Length: 9999\r\n\r\n" : "")));
  }
  std::atomic<bool> is_over = false;
  const std::future<void> dripping = std::async(std::launch::async, [&] {
    while (!is_over) {
      for (const int stalled : sockets) send(stalled, "x", 1, MSG_NOSIGNAL);
      std::this_thread::sleep_for(std::chrono::seconds(1));
    }
  });
  ExpectService();
  is_over = true;
  dripping.wait();
  for (const int stalled : sockets) close(stalled);
}

TEST_F(Floods, WhoTakesNoAnswerMakesRoom) {
  const std::string film(20'000'000, 'v');
  server.folder().Write("files/film", film);
  server.Query("INSERT INTO file VALUES ('film', '', 'video/mp4', 20000000, unixepoch())");
  std::vector<int> sockets;
  for (int i = 0; i < 500; ++i) {
    sockets.push_back(SendToCallPort("GET /QuorleApi2.0/files/film HTTP/1.1\r\n\r\n"));
    char first = 0;
    recv(sockets.back(), &first, 1, 0);
  }
  ExpectService();
  const auto take = [](int connection) {
    std::vector<char> buffer(1 << 20);
    size_t taken = 0;
    for (ssize_t size; (size = recv(connection, buffer.data(), buffer.size(), 0)) > 0;)
      taken += size;
    return taken;
  };
  EXPECT_LT(take(sockets.front()), film.size());
  EXPECT_GT(take(sockets.back()), film.size());
  for (const int connection : sockets) close(connection);
}

TEST_F(Floods, LongAnswersThatNobodyTakesFillNoMemory) {
  // 8 MB for anybody who asks.
  server.Query(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 160) "
      "INSERT INTO post (id, channel_id, poster, create_time, text) SELECT 2000000000 + i, '" +
      channel + "', '" + owner.uid + "', unixepoch(), hex(zeroblob(25000)) FROM n");
  const std::string form = "channel_sn=" + channel;
  std::vector<int> sockets;
  for (int i = 0; i < 60; ++i) {
    sockets.push_back(
        SendToCallPort("POST /QuorleApi2.0/api/getPostList.do HTTP/1.1\r\nContent-Length: " +
                       std::to_string(form.size()) + "\r\n\r\n" + form));
  }
  for (const int connection : sockets) {
    char first = 0;
    EXPECT_EQ(recv(connection, &first, 1, 0), 1);
  }
  EXPECT_EQ(TextsOf(guest.Call("getPostList", {{"channel_sn", channel}}), "post_list", "id").size(),
            160u);
  EXPECT_LT(server.GetPeakMemory(), 500) << "megabytes";
  for (const int connection : sockets) close(connection);
}

TEST_F(Floods, LongRequestsThatNeverEndFillNoMemory) {
  const std::string begin =
      "POST /QuorleApi2.0/api/appBuild.do HTTP/1.1\r\nContent-Length: 2000000\r\n\r\n" +
      std::string(1'900'000, 'x');
  std::vector<int> sockets;
  for (int i = 0; i < 300; ++i) sockets.push_back(SendToCallPort(begin));
  ExpectService();
  EXPECT_LT(server.GetPeakMemory(), 400) << "megabytes";
  for (const int connection : sockets) close(connection);
}

// Each password that is hashed takes a core and a lot of memory.
TEST_F(Floods, PasswordsOfStrangersAreHashedAFewAtATime) {
  std::vector<int> sockets;
  for (int i = 0; i < 60; ++i) {
    const std::string number = std::to_string(i);
    const std::string form =
        "auth_type=1&token=secret123&device_id=" + number + "&aid=" + number + "@example.com";
    for (const char* call : {"signIn", "newAccount"}) {
      sockets.push_back(SendToCallPort(
          "POST /QuorleApi2.0/api/" + std::string(call) +
          ".do HTTP/1.1\r\nContent-Length: " + std::to_string(form.size()) + "\r\n\r\n" + form));
    }
  }
  ExpectService();
  for (const int stranger : sockets) {
    char answer = 0;
    EXPECT_EQ(recv(stranger, &answer, 1, MSG_WAITALL), 1);
    close(stranger);
  }
  EXPECT_LT(server.GetPeakMemory(), 500) << "megabytes";
}

// With the right passwords of their own accounts, which nobody counts.
TEST_F(Floods, WhoSignsInWithoutEndKeepsNobodyElseFromIt) {
  TestClient other(server);
  other.address = "10.0.0.2";
  other.Post("newAccount",
             {{"auth_type", "1"}, {"aid", "kai@example.com"}, {"token", "secret123"}});
  std::vector<int> sockets;
  const auto send = [&](const std::string& call, int account) {
    const std::string name = std::to_string(account);
    const std::string form =
        "auth_type=1&token=secret123&device_id=" + name + "&aid=" + name + "@example.com";
    sockets.push_back(
        SendToCallPort("POST /QuorleApi2.0/api/" + call +
                       ".do HTTP/1.1\r\nX-Forwarded-For: 10.0.0.1\r\nContent-Length: " +
                       std::to_string(form.size()) + "\r\n\r\n" + form));
  };
  for (int account = 0; account < 20; ++account) {
    send("newAccount", account);
    char answer = 0;
    EXPECT_EQ(recv(sockets.back(), &answer, 1, 0), 1);
  }
  for (int i = 0; i < 100; ++i) send("signIn", i % 20);
  EXPECT_EQ(StateOf(other.SignIn(1, "kai@example.com", "secret123")), 1);
  for (const int connection : sockets) close(connection);
}

// A school's members have one address.
TEST_F(Floods, WhoAsksWithoutEndLeavesOthersBehindTheSameAddressTheirTurn) {
  owner.address = guest.address = "10.0.0.1";
  std::atomic<bool> is_over = false;
  std::vector<std::future<void>> hasty;
  for (int i = 0; i < 80; ++i) {
    hasty.push_back(std::async(std::launch::async, [&is_over, client = owner] {
      while (!is_over) client.Call("getChatSessionList");
    }));
  }
  for (int i = 0; i < 50; ++i) EXPECT_EQ(StateOf(guest.Call("getUserData")), 1);
  is_over = true;
}

TEST_F(Floods, WhoeverSearchesWaitsForOthersWhoSearchAndNobodyElseDoes) {
  server.Query(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1000) "
      "INSERT INTO channel (id, name, text, creator, create_time) "
      "SELECT 2000000000 + i, '晨讀', hex(zeroblob(3000)), '" +
      owner.uid + "', unixepoch() FROM n");
  std::vector<int> searches;
  for (int i = 0; i < 100; ++i) {
    searches.push_back(SendToCallPort(
        "POST /QuorleApi2.0/api/searchChannels.do HTTP/1.1\r\nX-Forwarded-For: 10.0.0." +
        std::to_string(i) + "\r\nContent-Length: 8\r\n\r\nfilter=x"));
  }
  const auto count_answered = [&] {
    return std::ranges::count_if(searches, [](int search) {
      char answer = 0;
      return recv(search, &answer, 1, MSG_PEEK | MSG_DONTWAIT) == 1;
    });
  };
  while (count_answered() == 0) std::this_thread::yield();
  EXPECT_EQ(StateOf(guest.Call("getUserData")), 1);
  EXPECT_LT(count_answered(), 30);
  for (const int search : searches) close(search);
}

TEST_F(Floods, CompressedBodiesAreRefusedUnread) {
  const int connection = SendToCallPort(
      "POST /nowhere HTTP/1.1\r\nContent-Encoding: gzip\r\nContent-Length: 400000\r\n\r\n");
  std::string status(12, ' ');
  recv(connection, status.data(), status.size(), MSG_WAITALL);
  close(connection);
  EXPECT_EQ(status, "HTTP/1.1 415");
}

}  // namespace
}  // namespace quorli
