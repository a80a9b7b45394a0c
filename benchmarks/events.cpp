/*
 * Times the way of events from posting threads to open screens. On each pass four threads post
 * while the main thread keeps updating the manager, until the screen opened last has counted every
 * event.
 */
#include <benchmark/benchmark.h>

#include <thread>
#include <vector>

#include "kit/ui/screen/ui_manager.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

constexpr int kThreads = 4;
constexpr int kEvents = 100'000;

class Listener : public UI {
 public:
  const char* GetClassName() const override { return "Listener"; }
  bool OnEvent(const UIEvent& event) override {
    ++heard;
    return false;
  }

  int heard = 0;
};

// 100,000 events with a text each, posted by four threads while the main thread delivers them to
// all open screens.
void PostAndDeliver(benchmark::State& state) {
  const TemporaryFolder folder;
  UIManager manager;
  // Saves an empty project, so the screens have a layout to load that costs next to nothing.
  KW_Project(manager.desktop()).SaveXml(folder / "layout");
  Listener* last = nullptr;
  for (int i = 0; i < state.range(0); ++i) {
    last = &manager.Create<Listener>();
    last->LoadProject(folder / "layout");
  }
  for (auto _ : state) {
    last->heard = 0;
    // Joins its threads at the end of the pass, so none posts into the next one.
    std::vector<std::jthread> threads;
    for (int i = 0; i < kThreads; ++i) {
      threads.emplace_back([&manager] {
        // 25,000 each. The events must divide evenly among the threads: three would post 99,999,
        // and the loop below would wait for ever.
        for (int j = 0; j < kEvents / kThreads; ++j) {
          manager.PostEvent(UIEventId::kNoticeRequested, j, std::string("歡迎回來"));
        }
      });
    }
    while (last->heard < kEvents) manager.Update(0);
  }
  state.SetItemsProcessed(state.iterations() * kEvents);
}
BENCHMARK(PostAndDeliver)
    ->ArgName("screens")
    ->Arg(1)
    ->Arg(150)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
