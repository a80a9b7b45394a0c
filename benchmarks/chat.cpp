// How long it takes to open a room with a long past, to take in one more message, and to draw it
// while it scrolls.

#include <benchmark/benchmark.h>

#include "app/screens/chat/messages/chat_list.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "kit/base/date_time.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/scroll_ctrl.h"
#include "tests/support/paths.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/stage.h"

namespace quorli {
namespace {

class ChatFixture {
 public:
  explicit ChatFixture(int count) {
    for (int i = 0; i < count; ++i) AddChat();
  }
  // The store outlives the pictures.
  ~ChatFixture() {
    // Done in the body, while the stage is still there; the members go only afterwards.
    for (const auto& chat : room->chat_list) chat->sender->ReleaseAvatar();
    ResetFileSystem();
  }

  // Derives everything from the number of messages so far, so rooms of one size have the same
  // texts, senders and replies. Message 7 gets id 100007, two extra sentences (7 % 5), sender "2",
  // a time 4200 seconds after the first, and is a reply to message 6.
  void AddChat() {
    const int number = static_cast<int>(room->chat_list.size());
    const auto chat = MakeRef<Chat>();
    chat->id = std::to_string(100'000 + number);
    chat->text = "這週六晚上八點一起讀第 4 章，";
    for (int i = 0; i < number % 5; ++i) chat->text += "不懂的地方直接在這裡問 <b>大家</b> 😅 ";
    chat->sender = store.GetUserLite(number % 4 == 0 ? store.GetUid() : "2", "");
    chat->create_time = AddSeconds(first_time_, 600 * number);
    // 0 is a multiple of 7 too, but the first message has none before it to answer.
    if (number % 7 == 0 && number > 0) chat->reply_chat = room->chat_list.At(number - 1);
    room->AddChat(chat);
  }

  // First among the members, so that the archive is mounted and the strings are loaded before the
  // stage opens a layout. The presets are read only if the mount succeeded.
  const bool has_assets_ = MountArchive(AssetArchiveFile(), "assets", "") && LoadStringPresets();
  Stage stage{{640, 960}};
  GameCenter& store = GetSampleStore();
  UI& page = *stage.OpenLayout("chatsessionui");
  UI_ScrollCtrl scroll;
  // Holds on to the page's project and the scroll control, so it's declared after both and
  // destroyed before them.
  ChatList list{page.project(), scroll};
  const RefPtr<ChatSession> room = MakeRef<ChatSession>();

 private:
  const std::tm first_time_ = LocalTimeNow();
};

void OpenRoom(benchmark::State& state) {
  ChatFixture chat(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    // Leaves the room first; otherwise each pass after the first would open a room that is already
    // open. Both calls are timed.
    chat.list.Open(nullptr);
    chat.list.Open(chat.room);
  }
}
BENCHMARK(OpenRoom)->Arg(50)->Arg(1000)->Unit(benchmark::kMillisecond);

void TakeInMessage(benchmark::State& state) {
  ChatFixture chat(static_cast<int>(state.range(0)));
  chat.list.Open(chat.room);
  for (auto _ : state) {
    // The room keeps growing while it is measured, and making the message is part of the time.
    chat.AddChat();
    chat.list.TakeNewMessages();
    chat.list.ShowEnd(MessageList::Motion::kJump);
    chat.list.Update(0.01f);
  }
}
// A fixed number of passes bounds that growth: the small room ends at 300 messages, the large one
// at 10,200.
BENCHMARK(TakeInMessage)->Arg(100)->Arg(10'000)->Iterations(200)->Unit(benchmark::kMicrosecond);

// A frame in which nothing happens, with the longest vote in view and a few answers to it.
void RestInRoom(benchmark::State& state) {
  constexpr int kChoices = 50, kLetters = 1000;
  ChatFixture chat(0);
  // Grows six bytes at a time until it reaches 1000, which makes 167 repeats and 1002 bytes. It
  // serves as the vote's name and as the text of each option.
  std::string text;
  while (text.size() < kLetters) text += "A & B ";
  const auto vote = MakeRef<VoteEvent>();
  vote->id = "long";
  vote->creator = "2";
  vote->name = text;
  for (int i = 0; i < kChoices; ++i) {
    vote->options.Add(MakeRef<VoteOption>());
    vote->options.At(i)->text = text;
  }
  chat.store.votes.Add(vote);
  // Messages 0 to 5. AddChat gives none of them a reply, since only 0 is a multiple of 7, so the
  // replies are just those set below.
  for (int i = 0; i < 6; ++i) chat.AddChat();
  // Message 2 becomes the vote and 3 to 5 answer it. All of this is in place before the room is
  // opened.
  const RefPtr<Chat> message = chat.room->chat_list.At(2);
  message->text = BuildVoteMessage(*vote);
  for (int i = 3; i < 6; ++i) chat.room->chat_list.At(i)->reply_chat = message;
  chat.list.Open(chat.room);
  for (auto _ : state) chat.list.Update(0.01f);
}
BENCHMARK(RestInRoom)->Unit(benchmark::kMicrosecond);

// Without the graphics card's part.
void ScrollRoom(benchmark::State& state) {
  ChatFixture chat(static_cast<int>(state.range(0)));
  chat.list.Open(chat.room);
  auto& bar = *chat.page.project().Find<KW_Scrollbar>("ScrollBar");
  RenderDevice& device = *GetRenderDevice();
  for (auto _ : state) {
    // Goes back by 7 a pass, at most 3500 over the 500 fixed passes.
    bar.SetValue(bar.value() - 7);
    chat.list.Update(0.01f);
    device.Begin2D();
    chat.stage.manager().DrawDesktop();
    // The frame has to be ended before the next one begins, but its sending isn't timed.
    state.PauseTiming();
    device.End2D();
    state.ResumeTiming();
  }
}
BENCHMARK(ScrollRoom)->Arg(100)->Arg(10'000)->Iterations(500)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
