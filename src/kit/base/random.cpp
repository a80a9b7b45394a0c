#include "kit/base/random.h"

#include <atomic>

namespace quorli {
namespace {

std::atomic<uint64_t> g_state = 0;

}  // namespace

void SeedRandom(uint32_t seed) { g_state = seed; }

// SplitMix64: its state only counts up, so that one atomic addition makes it safe between threads.
int RandomInt() {
  constexpr uint64_t kStep = 0x9E3779B97F4A7C15;
  uint64_t bits = g_state.fetch_add(kStep, std::memory_order_relaxed) + kStep;
  bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
  bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
  return static_cast<int>((bits ^ bits >> 31) & kRandomMax);
}

float RandomUnit() { return static_cast<float>(RandomInt()) / kRandomMax; }

}  // namespace quorli
