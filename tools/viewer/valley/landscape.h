#pragma once

// The lie of the land as formulas. A unit is about a centimetre and a half; north is +z.

#include <vector>

#include "kit/engine/math/ground_plane.h"

namespace quorli::valley {

inline constexpr int kCells = 128;
inline constexpr float kCellSize = 50;
inline constexpr float kSide = kCells * kCellSize;
inline constexpr float kFullHeight = 2000;
inline constexpr float kRiverLevel = 200;
inline constexpr float kPondLevel = 245;
inline constexpr float kMeadowLevel = 270;
inline constexpr GroundPoint kPond{2350, 2850};
inline constexpr float kPondRadius = 430;
inline constexpr GroundPoint kHut{2300, 3750};
inline constexpr GroundPoint kLamp{2560, 3570};
inline constexpr Vector3 kSunDirection{0.58f, -0.62f, 0.53f};
inline constexpr Vector3 kHaze{0.82f, 0.88f, 0.92f};

// From 0 to 1, the same on every machine.
float Hash(int x, int y, int seed);
// Clouds from 0 to 1, whose largest features are one unit wide. They repeat after `period` units.
float Noise(float x, float y, int seed, int period = 1024, int octaves = 4);
// 0 at `from` and 1 at `to`, smoothly.
float Ramp(float value, float from, float to);

float HeightAt(GroundPoint place);
// Rise over run.
float SlopeAt(GroundPoint place);
// Negative in the water.
float DistanceToRiver(GroundPoint place);
float DistanceToPond(GroundPoint place);
float DistanceToWater(GroundPoint place);

// The footpath, from the south to the hut's door.
const std::vector<GroundPoint>& Footpath();
float DistanceToFootpath(GroundPoint place);

struct Prop {
  const char* kind;  // The name of its template.
  GroundPoint place;
  float scale;
  float direction;
};
// Trees and boulders.
const std::vector<Prop>& Props();

}  // namespace quorli::valley
