#pragma once

#include <cfloat>
#include <cstddef>

#include "kit/engine/math/vector.h"

namespace quorli {

// Seen from the side its normal points to, the corners run clockwise.
struct Triangle {
  Vector3 a;
  Vector3 b;
  Vector3 c;

  // Unit length, or zero for a triangle without area.
  Vector3 Normal() const { return Normalize(Cross(b - a, c - a)); }

  friend bool operator==(const Triangle&, const Triangle&) = default;
};

// An axis-aligned box. The default is empty and overlaps nothing. Touching counts as overlapping.
struct BoundingBox {
  Vector3 min{FLT_MAX, FLT_MAX, FLT_MAX};
  Vector3 max{-FLT_MAX, -FLT_MAX, -FLT_MAX};

  // The points lie `stride` bytes apart, as in a vertex buffer.
  static BoundingBox FromPoints(const void* points, size_t count, size_t stride = sizeof(Vector3));

  void Reset() { *this = {}; }
  bool IsEmpty() const { return *this == BoundingBox{}; }
  Vector3 center() const { return (min + max) * 0.5f; }
  Vector3 size() const { return max - min; }

  void Merge(const BoundingBox& other) {
    min = ComponentMin(min, other.min);
    max = ComponentMax(max, other.max);
  }
  void AddPoint(Vector3 point) { Merge({point, point}); }

  bool Contains(Vector3 point) const { return Overlaps({point, point}); }
  bool Overlaps(const BoundingBox& other) const {
    return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y &&
           other.min.y <= max.y && min.z <= other.max.z && other.min.z <= max.z;
  }
  // Tests the sphere's own box, so a sphere near a corner may pass without touching.
  bool OverlapsSphere(Vector3 center, float radius) const {
    const Vector3 reach{radius, radius, radius};
    return Overlaps({center - reach, center + reach});
  }
  bool OverlapsTriangle(const Triangle& triangle) const;
  // True when the segment starts inside or crosses a face inwards.
  bool IntersectsSegment(Vector3 start, Vector3 end) const;
  bool IntersectsSegmentXZ(Vector3 start, Vector3 end) const;

  friend bool operator==(const BoundingBox&, const BoundingBox&) = default;
};

// The default is empty, as is any sphere of negative radius.
struct BoundingSphere {
  Vector3 center;
  float radius = -1;

  // Centred on the mean of the points, which lie `stride` bytes apart.
  static BoundingSphere FromPoints(const void* points, size_t count,
                                   size_t stride = sizeof(Vector3));

  void Reset() { *this = {}; }
  bool IsEmpty() const { return radius < 0; }

  void Merge(const BoundingSphere& other);

  // Spheres that only touch don't overlap.
  bool Overlaps(Vector3 other_center, float other_radius) const {
    return Distance(center, other_center) < radius + other_radius;
  }
  // Coarse: never misses an overlap, but may report one near a corner of the triangle.
  bool OverlapsTriangle(const Triangle& triangle) const;
  // The distance is that from the start to where the line enters, negative when that lies behind
  // the start; it is 0 when the centre isn't beside the segment. A zero-length segment never hits.
  bool IntersectsSegment(Vector3 start, Vector3 end, float* distance = nullptr) const;
  bool IntersectsSegmentXZ(Vector3 start, Vector3 end) const;

  friend bool operator==(const BoundingSphere&, const BoundingSphere&) = default;
};

}  // namespace quorli
