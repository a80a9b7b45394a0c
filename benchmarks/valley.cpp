// A frame of the valley from each lookout. "CPU" is our thread, which in software also transforms
// the vertices; "Time" includes the wait for the renderer's threads.

#include "tools/viewer/valley/valley.h"

#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "kit/engine/device/dx_device.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

// As the program has it: otherwise software GL's memory goes back to the system after each frame.
const bool keeps_memory = mallopt(M_TRIM_THRESHOLD, 32 << 20);

void ValleyFrame(benchmark::State& state) {
  OffscreenWindow window(540, 960);
  Valley valley;
  const std::string_view lookout = Valley::lookouts()[state.range(0)].name;
  valley.LookFrom(lookout);
  const auto frame = [&] {
    valley.Update(1.f / 60);
    window.device().Begin2D();
    valley.Draw({0, 0, 540, 960});
    window.device().End2D();
    glFinish();
  };
  frame();  // Compiles the shaders.
  const int calls_before = GetDxDevice().statistics().draw_calls;
  for (auto _ : state) frame();
  state.SetLabel(std::string(lookout));
  state.counters["draw_calls"] = benchmark::Counter(
      GetDxDevice().statistics().draw_calls - calls_before, benchmark::Counter::kAvgIterations);
}
BENCHMARK(ValleyFrame)
    ->DenseRange(0, Valley::lookouts().size() - 1)
    ->Iterations(50)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
