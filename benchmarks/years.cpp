// What a long membership costs: 150 communities with 250 rooms and 200,000 messages, 50,000 of them
// in one room, and 20,000 members in the user's own community. Beside it, what the same costs a
// newcomer. The program is the whole one, with the local server behind it.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <string>

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/chat.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/main/application.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/server/server_process.h"
#include "tests/support/scripted_program.h"

namespace quorli {
namespace {

// Write() numbers each kind of record from its own base: channels from 1100000000, rooms from
// 1200000000, people from 1300000000 and chats from 1400000000. These two are number 0 of their
// kind and have to change together with the SQL.
constexpr char kRoom[] = "1200000000";       // the user's own, with the most messages
constexpr char kFirstChat[] = "1400000000";  // its first one
// Must stay below chats_in_own_room in each of kPasts, because the user's seat points at the chat
// this far before the last: seq 200 of 500 for the newcomer.
constexpr int kUnread = 300;
constexpr int kReaders = 150;

// Here chats includes chats_in_own_room, and the rest is spread over the other rooms, so with a
// single room the two must be equal. No count may exceed 200,000, the size of the table of numbers
// in Write().
struct Past {
  int channels, rooms, chats, chats_in_own_room, members;
};
constexpr Past kPasts[] = {{1, 1, 500, 500, 20}, {150, 250, 200'000, 50'000, 20'000}};

// A steady clock, so a change of the system's time can neither bend a measure nor end a Wait()
// early.
double Now() {
  using Milliseconds = std::chrono::duration<double, std::milli>;
  return Milliseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Looks through the process status word by word for the resident anonymous memory, which leaves
// out mapped files. Returns 0 if the entry isn't there.
double OwnMegabytes() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    double kilobytes = 0;
    if (word == "RssAnon:" && status >> kilobytes) return kilobytes / 1000;
  }
  return 0;
}

// Takes several statements separated by semicolons. A failure ends the program, since figures from
// a partly filled database would mean nothing.
void Run(sqlite3* database, const std::string& statements) {
  if (sqlite3_exec(database, statements.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK) return;
  std::fprintf(stderr, "%s\n", sqlite3_errmsg(database));
  std::abort();
}

// Much faster than by calls. The server isn't running.
void Write(const Past& past, const std::string& folder, const std::string& account) {
  sqlite3* database = nullptr;
  if (sqlite3_open((folder + "/community.db").c_str(), &database) != SQLITE_OK) std::abort();
  const auto set = [&](const char* name, int value) {
    Run(database,
        "INSERT INTO past VALUES ('" + std::string(name) + "', " + std::to_string(value) + ")");
  };
  // One transaction up to the COMMIT below, so the rows aren't committed statement by statement
  // and a failure leaves the database as it was. The temporary table hands the sizes to the SQL
  // and goes away with the connection.
  Run(database, "BEGIN; CREATE TEMP TABLE past (name, value)");
  set("channels", past.channels);
  set("rooms", past.rooms);
  set("chats", past.chats);
  set("own", past.chats_in_own_room);
  set("members", past.members);
  set("unread", kUnread);
  // The account must already have its login row. Without it this table is empty, and the inserts
  // that join it add nothing.
  Run(database, "CREATE TEMP TABLE me AS SELECT uid FROM login WHERE aid = '" + account + "'");
  // The order matters: last_chat_seq is taken from the chats, and the user's seats are then found
  // through it. The counter is set above the highest id written, 1400199999. In the long past,
  // chat 50000 is seq 1 of room 1 and chat 50249 is seq 2 there, as the 249 other rooms take
  // turns. Every seventh seq is the user's own. The members' seats are scattered over the first
  // room: 1300000007 has read up to seq 8.
  Run(database, R"sql(
UPDATE counter SET last = 1500000000;
CREATE TEMP TABLE n (i INTEGER PRIMARY KEY);
WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 199999)
  INSERT INTO temp.n SELECT i FROM n;

INSERT INTO user (uid, name) SELECT 1300000000 + i, '成員 ' || i FROM n
  WHERE i < (SELECT value FROM past WHERE name = 'members');
INSERT INTO channel (id, name, creator, create_time)
  SELECT 1100000000 + i, '社群 ' || i, iif(i = 0, uid, 1300000000), 1600000000 FROM n, me
  WHERE i < (SELECT value FROM past WHERE name = 'channels');
INSERT INTO member (channel_id, uid) SELECT id, uid FROM channel, me WHERE id >= '1100000000'
  AND id < '1200000000';
INSERT INTO member (channel_id, uid) SELECT 1100000000, uid FROM user
  WHERE uid >= '1300000000' AND uid < '1400000000';

-- A room for each channel, and private ones with their owners.
INSERT INTO room (id, channel_id, type, creator, owner)
  SELECT 1200000000 + i, iif(i < channels, 1100000000 + i, 1100000001 + i - channels),
    i >= channels, iif(i < channels, 1300000000, uid), 1300000000
  FROM n, me, (SELECT value AS channels FROM past WHERE name = 'channels')
  WHERE i < (SELECT value FROM past WHERE name = 'rooms');

CREATE TEMP TABLE said AS
  SELECT i, iif(i < own, 0, 1 + (i - own) % (rooms - 1)) AS room,
    iif(i < own, i + 1, 1 + (i - own) / (rooms - 1)) AS seq
  FROM n, (SELECT value AS own FROM past WHERE name = 'own'),
    (SELECT value AS rooms FROM past WHERE name = 'rooms')
  WHERE i < (SELECT value FROM past WHERE name = 'chats');
INSERT INTO chat (id, room_id, seq, sender, create_time, type, text, image, content, size, duration,
    display_text, root_id, reply_post_id, reply_chat_id, shared)
  SELECT 1400000000 + i, 1200000000 + room, seq, iif(seq % 7 = 0, uid, 1300000000 + seq % 20),
    1600000000 + 60 * seq, 0, text, '', '', 0, 0, text, '', '', '', 0
  FROM me, (SELECT *, '這週六晚上八點一起讀第 ' || seq || ' 章，不懂的地方直接在這裡問大家' AS text
    FROM said);
UPDATE room SET last_chat_seq = (SELECT max(seq) FROM chat WHERE room_id = room.id)
  WHERE id >= '1200000000' AND id < '1300000000';

INSERT INTO seat (room_id, uid, last_read_chat, last_read_seq)
  SELECT room_id, uid, chat.id, seq FROM chat JOIN room ON room.id = room_id, me
  WHERE seq = last_chat_seq - iif(room_id = '1200000000',
      (SELECT value FROM past WHERE name = 'unread'), 0)
    AND room_id >= '1200000000' AND room_id < '1300000000';
INSERT INTO seat (room_id, uid, last_read_chat, last_read_seq)
  SELECT room_id, user.uid, chat.id, seq FROM user JOIN chat ON room_id = '1200000000'
    AND seq = 1 + user.uid % (SELECT value FROM past WHERE name = 'own')
  WHERE user.uid >= '1300000000' AND user.uid < '1400000000';
COMMIT;
)sql");
  sqlite3_close(database);
}

// Steers the program as its user would. Signing in and each wait turn application.Tick(), which
// keeps the program going meanwhile. Open() sets screen_, so it has to come before Show(), Leave()
// and IsInView().
class Visit {
 public:
  Visit(Application& application, const ServerProcess& server) : application_(application) {
    GameCenter& store = *GetGameCenter();
    GetUIManager()->FindUI("IntroUI")->Close();
    store.signIn(AuthType::kMember, server.Get("account"), server.Get("password"));
    while (store.session_state() == SessionState::kSigningIn) application.Tick();
    getChatSessionList(store, nullptr);
    WaitUntil([&] { return bool(room()); });
    MainFrameUI::Enter();
    Wait(3'000);  // until all lists are here
  }

  static RefPtr<ChatSession> room() { return GetGameCenter()->chat_sessions.FindById(kRoom); }
  void Open() {
    application_.OpenSession(kRoom);
    WaitUntil([&] {
      // The cast gives null while another screen is active, so the wait goes on until the chat
      // screen is there and has a row in view.
      screen_ = dynamic_cast<ChatSessionUI*>(GetUIManager()->active());
      return screen_ && screen_->list().GetLastInView();
    });
  }
  void Show(const std::string& id) {
    screen_->ShowChat(id, /*jump=*/true);
    // Ends only when the row is really in view, so whatever it takes to bring the chat there is
    // counted.
    WaitUntil([&] { return IsInView([&](const auto& row) { return row.record->id == id; }); });
  }
  void Leave() {
    screen_->SlideBack();
    Wait(1'000);
  }
  template <class Test>
  bool IsInView(const Test& test) const {
    return std::ranges::any_of(screen_->list().GetItemsInView(), test);
  }
  void Wait(double milliseconds) {
    const double end = Now() + milliseconds;
    WaitUntil([&] { return Now() > end; });
  }

 private:
  // There is no time limit, so the condition must be one that ticking or the clock can bring
  // about.
  template <class Test>
  void WaitUntil(const Test& is_so) {
    while (!is_so()) application_.Tick();
  }

  Application& application_;
  ChatSessionUI* screen_ = nullptr;
};

void Measure(benchmark::State& state, Visit& visit) {
  // Taken before the room is opened and compared after it is left, so the difference is what the
  // visit leaves behind.
  const double memory = OwnMegabytes();
  const auto measure = [&](const char* what, const auto& action) {
    const double start = Now();
    action();
    state.counters[what] = Now() - start;
  };
  measure("open_ms", [&] { visit.Open(); });
  // Becomes 1 or 0. With 50,000 chats and 300 unread, the first unread one has seq 49701; for the
  // newcomer it is 201.
  state.counters["begins_at_first_unread"] = visit.IsInView([](const MessageItem& row) {
    return row.is_first_unread;
  }) && visit.IsInView([](const MessageItem& row) {
    return row.record.chat->seq == Visit::room()->last_chat_seq - kUnread + 1;
  });
  // Lets work that follows the opening finish, so it isn't counted with the readers.
  visit.Wait(1'000);
  measure("readers_ms", [&] {
    const RefPtr<ChatSession> room = Visit::room();
    const std::string last = room->chat_list.At(room->chat_list.size() - 1)->id;
    // Moves 150 people to the newest chat in one go, without a Tick() in between.
    for (int i = 0; i < kReaders; ++i) {
      room->SetUserLastChat(std::to_string(1'300'000'000 + i), last);
    }
  });
  measure("first_ms", [&] { visit.Show(kFirstChat); });
  visit.Leave();
  state.counters["megabytes_that_stay"] = OwnMegabytes() - memory;
}

void UseRoom(benchmark::State& state) {
  UsePrivateHome();
  ServerProcess server;
  // The first start provides the account and the database. The server must be stopped while
  // Write() fills that database, and started again before its addresses are used.
  server.Stop();
  Write(kPasts[state.range(0)], server.folder().path(), server.Get("account"));
  server.Start();
  // Set before the Application exists, so the whole program finds this server from its start.
  setenv("QUORLI_API_SERVER", server.Get("api_server").c_str(), 1);
  setenv("QUORLI_CHAT_SERVER", server.Get("chat_server").c_str(), 1);
  // The benchmark's own time also holds the start, the sign-in and five seconds of fixed waits, so
  // the counters are the figures to read.
  for (auto _ : state) {
    Application application;
    RunScripted(application, {[&] {
                  Visit visit(application, server);
                  Measure(state, visit);
                }});
  }
}
// The argument picks the entry of kPasts. Measure() assigns its counters, so a second pass would
// overwrite the first one's.
BENCHMARK(UseRoom)->ArgName("years")->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
}  // namespace quorli
