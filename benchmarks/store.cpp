/*
 * Times the client's store without a network: parsing an answer, merging chats, saving and loading
 * the state, and applying relayed chats. The fixture gives each run a new GameCenter on a
 * connection that refuses every request, so only local work is measured. The input is made before
 * the timed loop. The state benchmarks call LoadState() before SaveState(), which takes no path of
 * its own.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "app/backend/game_center.h"
#include "kit/base/json.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

class NoServer : public HTTPConnection {
 public:
  bool Submit(RefPtr<HTTPRequest>) override { return false; }
  void Cancel(HTTPRequest&) override {}
  void CancelAll() override {}
  void SetRewrite(const std::string&, const std::string&) override {}
  bool RewriteUrl(std::string*) const override { return false; }
};

class StoreBenchmark : public benchmark::Fixture {
 public:
  // The library may call a benchmark several times to find its number of iterations, and calls
  // this before each, so no run starts with the records of the one before.
  void SetUp(benchmark::State&) override {
    store_ = std::make_unique<GameCenter>(GameCenter::Host{
        .connection = server_,
        .workers = workers_,
        .chat_server = "",
        .device_id = "",
        .protect = [](std::string_view text) { return "gcm1:" + std::string(text); },
        .unprotect = [](std::string_view text) -> std::optional<std::string> {
          // Drops the five characters of "gcm1:" that protect puts in front, so the pair gives
          // back the same text. A text shorter than five would make substr throw.
          return std::string(text.substr(5));
        },
        .remind = nullptr});
  }
  void TearDown(benchmark::State&) override { store_ = nullptr; }

 protected:
  // An answer with chats of a few people, as the server writes them.
  static std::string ChatAnswer(int count) {
    std::string json = R"({"state":1,"chat_list":[)";
    for (int i = 0; i < count; ++i) {
      const std::string number = std::to_string(i);
      if (i > 0) json += ',';
      // Twenty senders take turns: for i = 21 the id is 1000000022, the seq 21 and the sender
      // 1000000001.
      json +=
          R"({"id":")" + std::to_string(1000000001 + i) +
          R"(","root_id":"","create_time":"2024/3/5 9:5:3","type":0,"text":"What about lunch at )" +
          number + R"(?","image":"","content":"","size":0,"duration":0,"seq":)" + number +
          R"(,"hidden":0,"shared":0,"reported":0,"display_text":"What about lunch at )" + number +
          R"(?","read_count":3,"sender":{"uid":")" + std::to_string(1000000000 + i % 20) +
          R"(","name":"Ting","thumbnail":"https://pictures/ting.png","email":""}})";
    }
    return json + "]}";
  }

  NoServer server_;
  TaskScheduler workers_;
  // Declared last, so it is destroyed before the connection and the workers it was given.
  std::unique_ptr<GameCenter> store_;
};

BENCHMARK_F(StoreBenchmark, ParseAnswerOf1000Chats)(benchmark::State& state) {
  const std::string answer = ChatAnswer(1000);
  for (auto _ : state) {
    // A new tree for each pass, so both building and destroying it are in the measured time.
    DocNode node;
    ParseJson(answer, &node);
    benchmark::DoNotOptimize(node);
  }
}

BENCHMARK_F(StoreBenchmark, Merge1000KnownChats)(benchmark::State& state) {
  DocNode node;
  ParseJson(ChatAnswer(1000), &node);
  ChatSession room;
  const auto make = [] { return MakeRef<Chat>("1"); };
  // This merge adds the chats before timing begins, so each timed one meets ids that are already
  // in the list.
  room.chat_list.MergeFromNode(node, "chat_list", /*keep=*/true, make);
  for (auto _ : state) {
    room.chat_list.MergeFromNode(node, "chat_list", /*keep=*/true, make);
    room.chat_list.SortById(/*ascending=*/true);
  }
  // Known chats have to be matched by id. If they were appended, a single timed pass would leave
  // 2000.
  if (room.chat_list.size() != 1000) state.SkipWithError("chats were added twice");
}

// Mostly notifications, as they gather over the years.
void FillState(GameCenter& store) {
  DocNode list;
  for (int i = 0; i < 20'000; ++i) {
    DocNode& node = list.AddChild("object");
    node.WriteField("id", 1000000001 + i);
    node.WriteField("name", "Coffee and stocks");
    node.WriteField("text", "Ting has answered you: lunch at noon, as always?");
    node.WriteField("create_time", "2024/3/5 9:5:3");
    node.WriteField("channel_id", 1000000001 + i % 50);
  }
  store.notifications.ReadNode(list);
}

BENCHMARK_F(StoreBenchmark, Save20000Records)(benchmark::State& state) {
  const TemporaryFolder folder;
  // The folder is new and holds no state yet. The call is here to tell the store which file
  // SaveState() writes.
  store_->LoadState(folder / "state.xml");
  FillState(*store_);
  for (auto _ : state) {
    if (!store_->SaveState()) state.SkipWithError("not saved");
  }
}

BENCHMARK_F(StoreBenchmark, Load20000Records)(benchmark::State& state) {
  const TemporaryFolder folder;
  store_->LoadState(folder / "state.xml");
  FillState(*store_);
  // Writes the records once, so the loop has a full file to read.
  store_->SaveState();
  for (auto _ : state) {
    if (!store_->LoadState(folder / "state.xml")) state.SkipWithError("not loaded");
  }
}

// New chats of other people in a room that holds as many already.
BENCHMARK_F(StoreBenchmark, Apply10000RelayedChats)(benchmark::State& state) {
  std::vector<BuddyChatMessage> messages;
  for (int i = 0; i < 10'000; ++i) {
    DocNode body("chat_info");
    Chat chat;
    chat.id = std::to_string(1000000001 + i);
    chat.text = chat.display_text = "What about lunch?";
    chat.seq = i + 1;
    chat.sender->uid = std::to_string(i % 20);
    chat.WriteNode(body, kRelayed);
    body.WriteField("session_sn", 1);
    BuddyChatMessage message;
    message.type = RelayType::kChat;
    message.sender = chat.sender->uid;
    message.body = body.WriteXml();
    messages.push_back(message);
  }
  for (auto _ : state) {
    // Each pass needs an empty room, as a second one would otherwise meet ids it already has. This
    // reset is part of the measured time.
    store_->chat_sessions.Clear();
    const auto room = MakeRef<ChatSession>();
    // The bodies carry session_sn 1, so the room must have this id to receive them.
    room->id = "1";
    store_->chat_sessions.Add(room);
    for (const BuddyChatMessage& message : messages) store_->ApplyMessage(message);
    if (room->chat_list.size() != messages.size()) state.SkipWithError("chats are missing");
  }
}

}  // namespace
}  // namespace quorli
