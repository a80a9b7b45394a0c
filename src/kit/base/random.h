#pragma once

#include <cstdint>

namespace quorli {

inline constexpr int kRandomMax = 32767;

// The program's one random generator, safe to call from any thread.
void SeedRandom(uint32_t seed);

// 0 to kRandomMax, both included.
int RandomInt();

// 0.0 to 1.0, both included.
float RandomUnit();

}  // namespace quorli
