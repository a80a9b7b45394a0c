/*
 * Times a frame of a full particle pool and the building of its vertices, and reports an error
 * when either allocates memory. The replaced operator new counts for the whole program;
 * MeasureWithoutAllocation compares the count before and after each piece of work.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <new>

#include "kit/engine/device/view_camera.h"
#include "kit/engine/effects/px_prt_system.h"

static int64_t g_allocations = 0;

// Memory comes from malloc, so both forms of delete have to hand it to free.
void* operator new(size_t size) {
  ++g_allocations;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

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

template <typename Work>
void MeasureWithoutAllocation(benchmark::State& state, Work work) {
  // MakeFountain has allocated by now, so a count of zero means that this operator new isn't the
  // one in use.
  if (g_allocations == 0) return state.SkipWithError("allocations aren't counted");
  int64_t allocations = 0;
  for (auto _ : state) {
    const int64_t before = g_allocations;
    work();
    allocations += g_allocations - before;
  }
  state.counters["allocations"] = allocations;
  if (allocations > 0) state.SkipWithError("it allocates");
}

void Step(benchmark::State& state) {
  const auto fountain = MakeFountain();
  fountain->speed_var = state.range(0);
  // Longer than the longest life of 2.5, so that all particles left were born with the new jitter.
  fountain->Update(3);
  MeasureWithoutAllocation(state, [&] { fountain->Update(kFrame); });
  state.counters["particles"] = fountain->live_count();
}
BENCHMARK(Step)->ArgName("jitter")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void BuildVertices(benchmark::State& state) {
  const auto fountain = MakeFountain();
  ViewCamera camera;
  camera.SetActive(true);
  MeasureWithoutAllocation(state, [&] { benchmark::DoNotOptimize(fountain->BuildVertices()); });
}
BENCHMARK(BuildVertices)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
