// What a long freehand stroke costs the main thread while the pointer still adds to it.

#include <benchmark/benchmark.h>

#include <cmath>

#include "app/screens/photo/stroke.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

// Without the graphics card's part.
void RebuildAndDrawStroke(benchmark::State& state) {
  OffscreenWindow window(640, 960);
  Stroke stroke({1, 0, 0, 1}, 10);
  stroke.Begin({320, 480});
  for (int i = 0; std::ssize(stroke.points()) < state.range(0); ++i) {
    stroke.AddPoint({320 + static_cast<int>(300 * std::sin(i * 0.031)),
                     480 + static_cast<int>(400 * std::sin(i * 0.047))},
                    /*append=*/true);
  }
  for (auto _ : state) {
    window.device().Begin2D();
    stroke.BuildMesh();
    stroke.Draw();
    state.PauseTiming();
    window.device().End2D();
    state.ResumeTiming();
  }
}
BENCHMARK(RebuildAndDrawStroke)->Arg(2000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
