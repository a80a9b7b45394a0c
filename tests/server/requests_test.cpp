#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
#include <list>
#include <thread>

#include "kit/base/documents/json.h"
#include "kit/base/random.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

class Requests : public ChannelTest {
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

TEST_F(Requests, GarbageToTheChatServer) {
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

TEST_F(Requests, AFileThatIsTooLongIsRefusedBeforeItComes) {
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

TEST_F(Requests, AFileWithoutItsEndIsRefusedOnlyWhenThereIsNoRoom) {
  const std::string field = "--x\r\nContent-Disposition: form-data; name=";
  const std::string photo = field + "\"uid\"\r\n\r\n" + owner.uid + "\r\n" + field +
                            "\"otp\"\r\n\r\n" + owner.token + "\r\n" + field +
                            "\"image\"; filename=\"a.jpg\"\r\n\r\n" + std::string(2000, 'x');
  const std::string photo_call =
      "POST /QuorleApi2.0/api/uploadFiles.do HTTP/1.1\r\n"
      "Content-Type: multipart/form-data; boundary=x\r\nContent-Length: " +
      std::to_string(photo.size()) + "\r\n\r\n" + photo;
  // A film comes in chunks, and then there is something else.
  const std::string film_call =
      "POST /QuorleApi2.0/storage/upload HTTP/1.1\r\nAuthorization: Bearer " +
      TextAt(owner.Call("uploadFiles", {{"gcp_filename", "film.mp4"}}), "gcp_data/token") +
      "\r\nContent-Type: multipart/related; boundary=x\r\nTransfer-Encoding: chunked\r\n\r\n"
      "11\r\nabout\r\n\r\nfilm\r\n\r\n\r\n4\r\nfilm\r\n(silence)\r\n";
  const auto send = [&](const std::string& call) {
    const int connection = SendToCallPort(call);
    std::string answer(12, '\0');
    EXPECT_EQ(recv(connection, answer.data(), answer.size(), MSG_WAITALL), 12);
    close(connection);
    return answer;
  };
  EXPECT_EQ(send(photo_call), "HTTP/1.1 503") << "clients send it again by themselves";
  EXPECT_EQ(send(film_call), "HTTP/1.1 503");
  std::filesystem::remove(server.folder() / "incoming");  // there is no room without it either
  EXPECT_EQ(send(photo_call), "HTTP/1.1 400");
  EXPECT_EQ(send(film_call), "HTTP/1.1 403");
}

TEST_F(Requests, BodiesOfAnyDepthAreNotPassedOn) {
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

TEST_F(Requests, WhoAddsWithoutEndWaitsAndNobodyElseDoes) {
  const Fields text{{"session_sn", room}, {"text", std::string(20'000, 'x')}};
  int sent = 0, state = 1;
  for (; sent < 200 && state == 1; ++sent) state = StateOf(guest.Call("sendChat", text));
  EXPECT_EQ(state, 503);
  EXPECT_GT(sent, 40);
  EXPECT_EQ(StateOf(owner.Call("sendChat", text)), 1);
  server.Query("UPDATE published SET last_time = last_time - 60");
  EXPECT_EQ(StateOf(guest.Call("sendChat", text)), 1);
}

// Each topic says how many replies it has.
TEST_F(Requests, ManyTopicsHoldUpNobody) {
  server.Query(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 200000) "
      "INSERT INTO topic (id, channel_id, root_id, sender, create_time) "
      "SELECT 2000000000 + i, '" +
      channel + "', iif(i % 2, '', 2000200000), '" + owner.uid + "', unixepoch() FROM n");
  const DocNode answer = guest.Call("getTopicList", {{"channel_sn", channel}});
  EXPECT_EQ(TextsOf(answer, "topic_list", "id").size(), 1000u);
}

TEST_F(Requests, LongListsComeInPagesThatClientsTake) {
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

TEST_F(Requests, OddRequests) {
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

// Programs fetch them as they are watched.
TEST_F(Requests, SlowFilmsHoldUpNobody) {
  server.folder().Write("files/film", std::string(20'000'000, 'v'));
  server.Query("INSERT INTO file VALUES ('film', '', 'video/mp4', 20000000, unixepoch())");
  std::vector<int> films;
  for (int i = 0; i < 20; ++i) {
    films.push_back(SendToCallPort("GET /QuorleApi2.0/files/film HTTP/1.1\r\n\r\n"));
    char first = 0;
    EXPECT_EQ(recv(films.back(), &first, 1, 0), 1);
  }
  ExpectService();
  for (const int connection : films) close(connection);
}

// It may take hours on a slow line.
TEST_F(Requests, TheServerEndsBeforeALongUpload) {
  const std::string ticket =
      TextAt(owner.Call("uploadFiles", {{"gcp_filename", "film.mp4"}}), "gcp_data/token");
  const int line = SendToCallPort(
      "POST /QuorleApi2.0/storage/upload HTTP/1.1\r\nAuthorization: Bearer " + ticket +
      "\r\nContent-Type: multipart/related; boundary=x\r\nContent-Length: 9000000\r\n\r\n" +
      "about\r\n\r\nfilm\r\n\r\n");
  constexpr int kPieces = 8000;
  int sent = 0;
  std::jthread program([&] {
    const std::string piece(1000, 'v');
    while (sent < kPieces && send(line, piece.data(), piece.size(), MSG_NOSIGNAL) > 0) {
      ++sent;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  });
  while (std::filesystem::is_empty(server.folder() / "incoming")) std::this_thread::yield();
  EXPECT_EQ(server.Stop(), 0);
  program.join();
  EXPECT_LT(sent, kPieces);
  close(line);
}

TEST_F(Requests, CompressedBodiesAreRefusedUnread) {
  const int connection = SendToCallPort(
      "POST /nowhere HTTP/1.1\r\nContent-Encoding: gzip\r\nContent-Length: 400000\r\n\r\n");
  std::string status(12, ' ');
  recv(connection, status.data(), status.size(), MSG_WAITALL);
  close(connection);
  EXPECT_EQ(status, "HTTP/1.1 415");
}

}  // namespace
}  // namespace quorli
