/*
 * Finds the stretches of a straight walk over the ground that triangles cover, seen from above.
 * Add reduces a triangle to the part of the walk it touches and files it by the side it lies on:
 * across the walk, left or right. FindCrossings joins these parts and returns the points where
 * covered stretches begin and end. It changes nothing, so more triangles may be added after it.
 */
#include "kit/engine/math/ground_cover.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>

namespace quorli {
namespace {

// What lies closer together is in the same place.
constexpr float kTolerance = 0.001f;

}  // namespace

GroundCover::GroundCover(Vector3 start, Vector3 end)
    : start_(GroundPoint::Below(start)),
      end_(GroundPoint::Below(end)),
      length_(Distance(start_, end_)) {
  if (length_ > 0) direction_ = (end_ - start_) * (1 / length_);
}

GroundPoint GroundCover::At(float distance) const {
  if (distance <= 0) return start_;
  return distance < length_ ? start_ + direction_ * distance : end_;
}

void GroundCover::Add(const Triangle& triangle) {
  struct Corner {
    float along;   // the walk, from its start
    float beside;  // it, to the left; negative is to the right
  };
  std::array<Corner, 3> corners;
  std::ranges::transform(
      std::array{triangle.a, triangle.b, triangle.c}, corners.begin(), [&](Vector3 corner) {
        const GroundPoint way = GroundPoint::Below(corner) - start_;
        const float beside = Cross(direction_, way);
        // Snapping to 0 makes a corner on the walk count as touching, so rounding can't turn an
        // edge along the walk into a crossing.
        return Corner{Dot(direction_, way), std::abs(beside) < kTolerance ? 0 : beside};
      });

  // Starts inside out; a triangle that never meets the walk's line keeps it so and is dropped by
  // the test below.
  Part part{FLT_MAX, -FLT_MAX};
  const auto extend = [&part](float along) {
    part = {std::min(part.from, along), std::max(part.to, along)};
  };
  for (int i = 0; i < 3; ++i) {
    const Corner& a = corners[i];
    const Corner& b = corners[(i + 1) % 3];
    if (a.beside == 0) extend(a.along);
    // The edge changes sides, so the walk meets it in proportion to the distances. From 1 left at
    // 2 along to 3 right at 6 along, it is a quarter of the way, at 3.
    if (a.beside * b.beside < 0) extend(Lerp(a.along, b.along, a.beside / (a.beside - b.beside)));
  }
  // A walk may begin at a wall, but not end there: the next one would pass it.
  if (part.to < kTolerance || part.from > length_ + kTolerance) return;
  part = {std::clamp(part.from, 0.f, length_), std::min(part.to, length_)};

  const auto [right, left] = std::minmax({corners[0].beside, corners[1].beside, corners[2].beside});
  if (right < 0 && left > 0) {
    covered_.push_back(part);
  } else if (left > 0) {
    covered_left_.push_back(part);
  } else if (right < 0) {
    covered_right_.push_back(part);
  }
}

std::vector<GroundPoint> GroundCover::FindCrossings() const {
  std::vector<Part> parts = covered_;
  for (const Part& left : covered_left_) {
    for (const Part& right : covered_right_) {
      // A triangle that only borders the walk doesn't cover it, but one on either side does where
      // they overlap: left 1..4 and right 3..6 give 3..4.
      const Part both{std::max(left.from, right.from), std::min(left.to, right.to)};
      if (both.from < both.to) parts.push_back(both);
    }
  }
  std::ranges::sort(parts, {}, &Part::from);

  std::vector<GroundPoint> crossings;
  float covered_to = 0;
  for (const Part& part : parts) {
    // With the parts sorted by start, one pass joins them. Parts 0..2, 1..5 and 7..8 yield the
    // points at 0, 5, 7 and 8. A part inside the current stretch changes nothing.
    if (crossings.empty() || part.from > covered_to + kTolerance) {
      crossings.insert(crossings.end(), {At(part.from), At(part.to)});
      covered_to = part.to;
    } else if (part.to > covered_to) {
      crossings.back() = At(covered_to = part.to);
    }
  }
  return crossings;
}

}  // namespace quorli
