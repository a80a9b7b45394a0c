// What a long board costs: a scrolled frame, and a picture that arrives.

#include <benchmark/benchmark.h>

#include "app/screens/posts/board/post_cards.h"
#include "kit/base/date_time.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/scroll_ctrl.h"
#include "tests/support/paths.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/stage.h"

namespace quorli {
namespace {

// Every other post has a picture, and so has the last.
class BoardFixture {
 public:
  explicit BoardFixture(int count) {
    for (int i = 0; i < count; ++i) {
      const auto post = MakeRef<Post>();
      post->id = std::to_string(100'000 + i);
      // One to four lines, so that card heights differ: post 6 gets three.
      for (int line = 0; line <= i % 4; ++line)
        post->text += "這週六一起讀第 4 章，<b>記得</b>帶筆記本。";
      post->poster = store.GetUserLite("2", "");
      post->create_time = LocalTimeNow();
      post->like_count = i % 4;
      if (i % 2 == 1) {
        post->type = ContentType::kPicture;
        post->image_path = "sea";
        post->bitmap = picture;
      }
      channel->post_list.Add(post);
    }
    cards.Open(channel, "");
  }
  // Runs before the members are destroyed, so the avatar is released while the stage still stands.
  ~BoardFixture() {
    store.GetUserLite("2", "")->ReleaseAvatar();
    ResetFileSystem();
  }

  // The order of the members matters. The archive is mounted before the stage opens a layout, page
  // comes from stage, and cards takes the project of page and scroll, so each has to stand below
  // what it uses.
  const bool mounted_ = MountArchive(AssetArchiveFile(), "assets", "");
  Stage stage{{640, 960}};
  GameCenter& store = GetSampleStore();
  UI& page = *stage.OpenLayout("chatsessionui");
  Bitmap* const picture = BitmapCache::Get().Find("img/wallpapers/wallpaper_sea.png");
  UI_ScrollCtrl scroll;
  PostCards cards{page.project(), scroll};
  const RefPtr<Channel> channel = MakeRef<Channel>();
};

// Without the graphics card's part.
void ScrollBoard(benchmark::State& state) {
  BoardFixture board(static_cast<int>(state.range(0)));
  auto& bar = *board.page.project().Find<KW_Scrollbar>("ScrollBar");
  RenderDevice& device = *GetRenderDevice();
  for (auto _ : state) {
    bar.SetValue(bar.value() - 7);
    board.cards.Update(0.01f);
    device.Begin2D();
    board.stage.manager().DrawDesktop();
    state.PauseTiming();
    // Ends the frame outside the timer, so that the next Begin2D finds it closed.
    device.End2D();
    state.ResumeTiming();
  }
}
// A fixed count gives both boards the same scrolling, at most 3,500 in all.
BENCHMARK(ScrollBoard)->Arg(20)->Arg(2000)->Iterations(500)->Unit(benchmark::kMicrosecond);

// The card changes its height each time. For comparison, OpenBoard lays every text out.
void TakeInPicture(benchmark::State& state) {
  BoardFixture board(static_cast<int>(state.range(0)));
  Bitmap* const other = BitmapCache::Get().Find("img/empty_box.png");
  // The last post has a picture only while the count is even, as 20 and 2000 are. Its card is read
  // again after each update, so the reference has to stay valid.
  const MessageItem& card = board.cards.items().back();
  Post& last = *card.record.post;
  for (auto _ : state) {
    const int height = card.height;
    // Swaps the two pictures in turn; their cards must differ in height, or the run ends with an
    // error.
    last.bitmap = last.bitmap == other ? board.picture : other;
    board.cards.Update(0.01f);
    if (card.height == height) state.SkipWithError("the card has kept its height");
  }
}
BENCHMARK(TakeInPicture)->Arg(20)->Arg(2000)->Unit(benchmark::kMicrosecond);

void OpenBoard(benchmark::State& state) {
  BoardFixture board(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    // Takes the channel away first, so that each pass opens it anew. Both calls are timed.
    board.cards.Open(nullptr, "");
    board.cards.Open(board.channel, "");
  }
}
BENCHMARK(OpenBoard)->Arg(20)->Arg(2000)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
