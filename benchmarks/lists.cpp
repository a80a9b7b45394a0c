// How long a list takes that holds as much as a busy community: to be filled, and to be drawn while
// it scrolls.

#include <benchmark/benchmark.h>

#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/support/paths.h"
#include "tools/viewer/sample_list_ui.h"
#include "tools/viewer/stage.h"

namespace quorli {
namespace {

// Puts an open list of count lessons on a stage of 640 x 960. The stage's manager creates the
// list; the fixture only points to it.
class ListFixture {
 public:
  explicit ListFixture(int count) {
    std::vector<RefPtr<Lesson>> lessons;
    for (int i = 0; i < count; ++i) {
      const std::string title = "現金流量表：錢從哪裡來 " + std::to_string(i);
      lessons.push_back(MakeRef<Lesson>(title, "星期五 晚上8:00", i));
    }
    list_ = &stage_.manager().Create<SampleListUI>(std::move(lessons));
    list_->Open();
  }
  ~ListFixture() { ResetFileSystem(); }

  SampleListUI& list() { return *list_; }
  UIManager& manager() { return stage_.manager(); }

 private:
  // Has to stay the first member: members are set up in the order of their declaration, and the
  // stage and its list come after the archive is mounted.
  const bool mounted_ = MountArchive(AssetArchiveFile(), "assets", "");
  Stage stage_{{640, 960}};
  SampleListUI* list_ = nullptr;
};

void FillList(benchmark::State& state) {
  ListFixture fixture(static_cast<int>(state.range(0)));
  for (auto _ : state) fixture.list().LayoutItems();
}
BENCHMARK(FillList)->Arg(50)->Arg(1000)->Unit(benchmark::kMillisecond);

// Without the graphics card's part.
void DrawScrollingList(benchmark::State& state) {
  ListFixture fixture(static_cast<int>(state.range(0)));
  auto& bar = *fixture.list().project().Find<KW_Scrollbar>("ScrollBar");
  RenderDevice& device = *GetRenderDevice();
  for (auto _ : state) {
    // Goes on by 7 each frame and starts over at the end: with a max of 1000, 996 is followed by
    // 3. The max must not be zero.
    bar.SetValue((bar.value() + 7) % bar.max());
    device.Begin2D();
    fixture.manager().DrawDesktop();
  }
  device.End2D();
}
BENCHMARK(DrawScrollingList)->Arg(50)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
