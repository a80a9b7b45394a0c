// What a large channel costs: a scrolled frame of its members or of kept cards, and a key in the
// search of its room.

#include <benchmark/benchmark.h>

#include "app/backend/records/post.h"
#include "app/screens/channels/members/member_list_ui.h"
#include "app/screens/channels/options/channel_option_ui.h"
#include "app/screens/kept/keep_list_ui.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/support/paths.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/stage.h"

namespace quorli {
namespace {

template <typename Screen>
struct Fixture {
  // The body runs after the members below are initialised, so the archive is mounted and the
  // screen exists when the presets load.
  Fixture() {
    LoadStringPresets();
    GetSampleStore();
    screen.Open(/*activate=*/false);
  }
  // Runs before the members are destroyed, so the screen is closed while the stage that holds it
  // still exists.
  ~Fixture() {
    screen.Close();
    DropSampleStore();
    ResetFileSystem();
  }

  // Declaration order matters: the mount comes before the stage, and the stage before the screen
  // made by its manager.
  const bool mounted = MountArchive(AssetArchiveFile(), "assets", "");
  Stage stage{{640, 960}};
  Screen& screen = stage.manager().Create<Screen>();
};

// Without the graphics card's part.
void DrawScrolling(benchmark::State& state, CustomUI& list) {
  auto& bar = *list.Require<KW_Scrollbar>("ScrollBar");
  for (auto _ : state) {
    // Moves on by 7 and wraps to the start: with a max of 100, 98 is followed by 5. The max must
    // be above 0, so the list has to be filled before this runs.
    bar.SetValue((bar.value() + 7) % bar.max());
    list.Update(0.016f);
    GetRenderDevice()->Begin2D();
    list.manager().DrawDesktop();
  }
  // Called once after the loop, so the timed frames only collect their drawing.
  GetRenderDevice()->End2D();
}

void DrawScrollingKeptCards(benchmark::State& state) {
  Fixture<KeepListUI> fixture;
  GetSampleStore().channels.Add(MakeRef<Channel>());
  for (int i = 0; i < state.range(0); ++i) {
    const auto keep = MakeRef<Keep>();
    // Starting at a million gives every id seven digits and keeps them distinct.
    keep->id = std::to_string(1'000'000 + i);
    keep->text = "看現金流量表的三個步驟：先看本業有沒有賺到現金，再看錢投資到哪裡。" +
                 std::to_string(i % 20);
    GetSampleStore().keeps.Add(keep);
  }
  fixture.screen.SetActive(true);
  DrawScrolling(state, fixture.screen);
}
BENCHMARK(DrawScrollingKeptCards)->Arg(20)->Arg(2000)->Unit(benchmark::kMillisecond);

void DrawScrollingMembers(benchmark::State& state) {
  Fixture<MemberListUI> fixture;
  fixture.screen.SetChannel(MakeRef<Channel>());
  fixture.screen.SetActive(true);
  // Only the member of the answer, without the braces of an object around it.
  std::string members = R"("user_list":[)";
  for (int i = 0; i < state.range(0); ++i) {
    members += R"({"grant_status":1,"uid":")" + std::to_string(i) + R"(","name":"成員 )" +
               std::to_string(i % 50) + "\"},";
  }
  // Each record ends in a comma, and the last comma becomes the closing bracket: {..},{..}, turns
  // into {..},{..}]. With no members this would overwrite the opening bracket, so the count must
  // be at least 1.
  members.back() = ']';
  AnswerSampleCall("searchUsers", members);
  DrawScrolling(state, fixture.screen);
}
BENCHMARK(DrawScrollingMembers)->Arg(50)->Arg(5000)->Unit(benchmark::kMillisecond);

// The first key matches every message, which is the most work.
void TypeIntoRoomSearch(benchmark::State& state) {
  Fixture<ChannelOptionUI> fixture;
  const auto room = MakeRef<ChatSession>();
  for (int i = 0; i < state.range(0); ++i) {
    const auto chat = MakeRef<Chat>();
    chat->id = std::to_string(1'000'000 + i);
    chat->text = "今晚一起讀<b>現金流量表</b>，投影片放在教材裡了 no." + std::to_string(i);
    room->chat_list.Add(chat);
  }
  fixture.screen.SetSession(MakeRef<Channel>(), room);
  fixture.screen.ShowModal();
  auto& field = *fixture.screen.Require<KW_Edit>("SearchEdit");
  int keys = 0;
  for (auto _ : state) {
    // Odd passes search for "n", even ones for "no." with a number: n, no.2, n, no.4. The text
    // therefore differs from the one before on each pass, and every second pass goes back to the
    // search that all messages match.
    field.SetText(++keys % 2 ? "n" : "no." + std::to_string(keys % 1000));
    // Inside the loop, so whatever the screen puts off until its update is timed along with the
    // key.
    fixture.screen.Update(0.016f);
  }
}
BENCHMARK(TypeIntoRoomSearch)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
