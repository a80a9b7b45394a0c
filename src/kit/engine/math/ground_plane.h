#pragma once

// Geometry as seen from above: the height is dropped, X and Z remain.

#include <cmath>

#include "kit/engine/math/vector.h"

namespace quorli {

// A point or a direction in the ground plane.
struct GroundPoint {
  float x = 0;
  float z = 0;

  static GroundPoint Below(Vector3 point) { return {point.x, point.z}; }
  Vector3 AtHeight(float y) const { return {x, y, z}; }

  friend bool operator==(const GroundPoint&, const GroundPoint&) = default;
  friend GroundPoint operator+(GroundPoint a, GroundPoint b) { return {a.x + b.x, a.z + b.z}; }
  friend GroundPoint operator-(GroundPoint a, GroundPoint b) { return {a.x - b.x, a.z - b.z}; }
  friend GroundPoint operator*(GroundPoint p, float s) { return {p.x * s, p.z * s}; }

  friend float Dot(GroundPoint a, GroundPoint b) { return a.x * b.x + a.z * b.z; }
  friend float Cross(GroundPoint a, GroundPoint b) { return a.x * b.z - a.z * b.x; }
  friend float Length(GroundPoint p) { return std::sqrt(Dot(p, p)); }
  friend float Distance(GroundPoint a, GroundPoint b) { return Length(b - a); }
};

// A segment in the ground plane. Its positive side is that of the normal (dz, -dx): the inside, for
// the edges of a triangle that faces up.
struct Edge2D {
  GroundPoint start;
  GroundPoint direction;

  static Edge2D Between(GroundPoint start, GroundPoint end) { return {start, end - start}; }
  static Edge2D Below(Vector3 start, Vector3 end) {
    return Between(GroundPoint::Below(start), GroundPoint::Below(end));
  }

  GroundPoint At(float t) const { return start + direction * t; }
  GroundPoint end() const { return start + direction; }
  // The signed distance from the line, times the segment's length.
  float LineValue(GroundPoint point) const { return Cross(point - start, direction); }
};

}  // namespace quorli
