/*
 * Computes the ground from a position alone: Hash feeds Noise, noise and the distances to water
 * and hut give heights, and heights and distances decide where props stand. The footpath and the
 * props are built on first use and then shared by reference. A change to the river or pond formula
 * therefore moves ground, trees and boulders together.
 */
#include "tools/viewer/valley/landscape.h"

#include <cfloat>
#include <cstdint>

namespace quorli::valley {
namespace {

constexpr GroundPoint kMiddle{kSide / 2, kSide / 2};

// Blends the hashes of the four lattice points around the place. Wrapping them makes the pattern
// repeat, and adding the period before the second remainder keeps negative places in range: with
// period 8, -1 becomes 7.
float SmoothNoise(float x, float y, int seed, int period) {
  const int left = std::floor(x), top = std::floor(y);
  const auto at = [&](int dx, int dy) {
    const auto wrap = [&](int n) { return (n % period + period) % period; };
    return Hash(wrap(left + dx), wrap(top + dy), seed);
  };
  const float across = Ramp(x - left, 0, 1);
  return Lerp(Lerp(at(0, 0), at(1, 0), across), Lerp(at(0, 1), at(1, 1), across),
              Ramp(y - top, 0, 1));
}

// Zero within 1500 of the middle and whole from 3100. Scaling z by 0.86 stretches the flat floor
// to north and south. Noise of 0.5 makes a crest, where ridges is 1, and squaring narrows it.
float Mountains(GroundPoint place) {
  const GroundPoint out = place - kMiddle;
  const float rim = Ramp(Length(GroundPoint{out.x, out.z * 0.86f}), 1500, 3100);
  const float ridges = 1 - std::abs(2 * Noise(place.x / 1300, place.z / 1300, 7) - 1);
  const float northern = Lerp(0.6f, 1.15f, place.z / kSide);
  return rim * northern * (350 + 900 * ridges * ridges);
}

bool HasRoomForProp(GroundPoint place) {
  constexpr GroundPoint kPondLookout{2450, 2150};
  return DistanceToWater(place) > 130 && DistanceToFootpath(place) > 230 &&
         Distance(place, kHut) > 420 && Distance(place, kPondLookout) > 450 &&
         SlopeAt(place) < 0.75f && HeightAt(place) < 900;
}

}  // namespace

// The unsigned factors make the sums unsigned, so that overflow wraps instead of being undefined,
// for negative x and y too.
float Hash(int x, int y, int seed) {
  uint32_t n = x * 374761393u + y * 668265263u + seed * 2246822519u;
  n = (n ^ n >> 13) * 1274126177u;
  return ((n ^ n >> 16) & 0xFFFF) / 65535.f;
}

// Octaves double in fineness and halve in weight. Dividing by the weights, 1.5 for two octaves,
// keeps the result from 0 to 1. The period grows with the fineness, so that the octaves repeat
// together. It takes at least one octave, or zero is divided by zero.
float Noise(float x, float y, int seed, int period, int octaves) {
  float sum = 0, weights = 0;
  for (int octave = 0; octave < octaves; ++octave) {
    const int fineness = 1 << octave;
    sum += SmoothNoise(x * fineness, y * fineness, seed + octave, period * fineness) / fineness;
    weights += 1.f / fineness;
  }
  return sum / weights;
}

// With the larger bound first the ramp falls: Ramp(0.1, 0.5, 0) has t = 0.8 and returns 0.896. The
// bounds must differ.
float Ramp(float value, float from, float to) {
  const float t = std::clamp((value - from) / (to - from), 0.f, 1.f);
  return t * t * (3 - 2 * t);
}

// The swell, from -40 to 110, fades out near hut and water, so the ground at kHut is exactly
// kMeadowLevel, where WriteHut puts the hut. The beds are cut after it: 190 inside its bank the
// river's lies at 130, and 190 outside nothing is left of the cut.
float HeightAt(GroundPoint place) {
  const float swell = 150 * Noise(place.x / 900, place.z / 900, 1, 1024, 2) - 40;
  const float away = Ramp(Distance(place, kHut), 330, 900) * Ramp(DistanceToWater(place), 60, 700);
  float height = kMeadowLevel + swell * away;
  height = Lerp(kRiverLevel - 70, height, Ramp(DistanceToRiver(place), -190, 190));
  height = Lerp(kPondLevel - 75, height, Ramp(DistanceToPond(place), -190, 90));
  return height + Mountains(place);
}

float SlopeAt(GroundPoint place) {
  const float here = HeightAt(place);
  return std::hypot(HeightAt(place + GroundPoint{kCellSize, 0}) - here,
                    HeightAt(place + GroundPoint{0, kCellSize}) - here) /
         kCellSize;
}

// Measured along x, so it overstates the distance where the river runs aslant. 210 is half the
// width.
float DistanceToRiver(GroundPoint place) {
  const float middle = 3800 + 330 * std::sin(place.z / 620 + 2) + 70 * std::sin(place.z / 230);
  return std::abs(place.x - middle) - 210;
}

float DistanceToPond(GroundPoint place) {
  return Distance(place, kPond) - kPondRadius +
         110 * (Noise(place.x / 400, place.z / 400, 5, 1024, 1) - 0.5f);
}

float DistanceToWater(GroundPoint place) {
  return std::min(DistanceToRiver(place), DistanceToPond(place));
}

const std::vector<GroundPoint>& Footpath() {
  static const auto kPoints = [] {
    std::vector<GroundPoint> points{{2750, 1350}, {3080, 1750}, {2860, 2250}, {3080, 2800},
                                    {2920, 3380}, {2330, 3440}, {2300, 3570}};
    // Cutting the corners, twice, makes it a curve.
    for (int pass = 0; pass < 2; ++pass) {
      // Keeping both ends lets the path start and stop at the given points. The passes turn 7
      // points into 14 and then 28.
      std::vector<GroundPoint> rounder{points.front()};
      for (size_t i = 1; i < points.size(); ++i) {
        for (const float t : {0.25f, 0.75f}) rounder.push_back(Lerp(points[i - 1], points[i], t));
      }
      rounder.push_back(points.back());
      points = rounder;
    }
    return points;
  }();
  return kPoints;
}

float DistanceToFootpath(GroundPoint place) {
  float nearest = FLT_MAX;
  for (size_t i = 1; i < Footpath().size(); ++i) {
    const Edge2D leg = Edge2D::Between(Footpath()[i - 1], Footpath()[i]);
    const float t = Dot(place - leg.start, leg.direction) / Dot(leg.direction, leg.direction);
    nearest = std::min(nearest, Distance(place, leg.At(std::clamp(t, 0.f, 1.f))));
  }
  return nearest;
}

const std::vector<Prop>& Props() {
  static const auto kProps = [] {
    std::vector<Prop> props{{"maple", {1880, 3480}, 1.25f, 0}, {"oak", {2820, 3900}, 1.3f, 70}};
    // One chance in each square of a grid, so that nothing stands inside anything else.
    constexpr int kSquares = 26;
    for (int i = 0; i < kSquares * kSquares; ++i) {
      const auto chance = [&](int which) { return Hash(i, which, 11); };
      // A square is about 246 wide. Using 0.7 of it leaves at least 74 between places in
      // neighbouring columns or rows.
      const GroundPoint place =
          GroundPoint{i % kSquares + 0.7f * chance(0), i / kSquares + 0.7f * chance(1)} *
          (kSide / kSquares);
      const float wooded = Ramp(Distance(place, kMiddle), 800, 2000);
      // The odds of a tree rise from 0.1 near the middle to 0.8 from 2000 outwards.
      if (!HasRoomForProp(place) || chance(2) > 0.1f + 0.7f * wooded) continue;
      const char* broadleaf = chance(5) < 0.3f ? "maple" : "oak";
      props.push_back({HeightAt(place) > 330 + 150 * chance(3) ? "fir" : broadleaf, place,
                       0.7f + 0.55f * chance(4), 360 * chance(6)});
    }
    for (int i = 0; i < 900; ++i) {
      const GroundPoint place{1700 + 2900 * Hash(i, 0, 13), 1400 + 3600 * Hash(i, 1, 13)};
      if (std::abs(DistanceToWater(place)) > 30 || HeightAt(place) > kMeadowLevel) continue;
      props.push_back({"boulder", place, 0.5f + Hash(i, 2, 13), 360 * Hash(i, 3, 13)});
    }
    return props;
  }();
  return kProps;
}

}  // namespace quorli::valley
