#include <benchmark/benchmark.h>

#include "kit/engine/device/view_camera.h"
#include "kit/engine/effects/px_prt_system.h"

namespace quorli {
namespace {

constexpr float kFrame = 1.f / 60;

// A full pool, in which particles die and are born in every frame.
RefPtr<PxPrtSystem> MakeFountain() {
  auto fountain = MakeRef<PxPrtSystem>(kMaxEffectQuads);
  fountain->life_span = 2;
  fountain->life_span_var = 0.5f;
  fountain->emit_rate = kMaxEffectQuads;
  fountain->speed = 30;
  fountain->gravity_start = fountain->gravity_end = {0, -10, 0};
  fountain->fade_in_time = fountain->fade_out_time = 0.3f;
  fountain->spin_end = 360;
  fountain->Update(10);
  return fountain;
}

void Step(benchmark::State& state) {
  const auto fountain = MakeFountain();
  fountain->speed_var = state.range(0);
  fountain->Update(3);
  const Particle* const pool = fountain->particles().data();
  for (auto _ : state) fountain->Update(kFrame);
  if (fountain->particles().data() != pool) state.SkipWithError("the pool was allocated anew");
  state.counters["particles"] = fountain->live_count();
}
BENCHMARK(Step)->ArgName("jitter")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void BuildVertices(benchmark::State& state) {
  const auto fountain = MakeFountain();
  ViewCamera camera;
  camera.SetActive(true);
  for (auto _ : state) benchmark::DoNotOptimize(fountain->BuildVertices());
}
BENCHMARK(BuildVertices)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
