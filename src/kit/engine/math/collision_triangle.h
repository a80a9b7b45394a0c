#pragma once

#include <algorithm>
#include <cfloat>
#include <functional>

#include "kit/engine/math/bounds.h"
#include "kit/engine/math/matrix.h"

namespace quorli {

// The distance that a segment query returns when it hits nothing.
inline constexpr float kNoHit = FLT_MAX;

// Receives a triangle in world space and its unit normal.
using TriangleCallback = std::function<void(const Triangle& triangle, const Vector3& normal)>;

inline Triangle TransformTriangle(const Triangle& triangle, const Matrix& matrix) {
  return {matrix.TransformPoint(triangle.a), matrix.TransformPoint(triangle.b),
          matrix.TransformPoint(triangle.c)};
}

// Bit 0 of k picks the larger X, bit 1 the larger Y and bit 2 the larger Z.
inline Vector3 GetBoxCorner(const BoundingBox& box, int k) {
  return {(k & 1 ? box.max : box.min).x, (k & 2 ? box.max : box.min).y,
          (k & 4 ? box.max : box.min).z};
}

// The box around the transformed corners. An empty box stays empty.
inline BoundingBox TransformBox(const BoundingBox& box, const Matrix& matrix) {
  BoundingBox transformed;
  for (int k = 0; k < 8 && !box.IsEmpty(); ++k) {
    transformed.AddPoint(matrix.TransformPoint(GetBoxCorner(box, k)));
  }
  return transformed;
}

// Along the longest of the matrix's axes, so that it still encloses all that it did.
inline BoundingSphere TransformSphere(const BoundingSphere& sphere, const Matrix& matrix) {
  if (sphere.IsEmpty()) return {};
  const float scale =
      std::max({Length(matrix.row(0)), Length(matrix.row(1)), Length(matrix.row(2))});
  return {matrix.TransformPoint(sphere.center), sphere.radius * scale};
}

// Whether the segment may hit what lies in the box. One that ends on a floor does, although it only
// touches the floor's flat box.
inline bool Reaches(const BoundingBox& box, Vector3 start, Vector3 end) {
  return box.IntersectsSegment(start, end) || box.Contains(end);
}

// A triangle with its plane, for segment tests.
class CollisionTriangle {
 public:
  CollisionTriangle() = default;
  explicit CollisionTriangle(const Triangle& triangle) { Set(triangle); }

  void Set(const Triangle& triangle) {
    corners_ = triangle;
    normal_ = Cross(triangle.b - triangle.a, triangle.c - triangle.a);
  }

  const Triangle& corners() const { return corners_; }
  // Not normalised.
  Vector3 normal() const { return normal_; }

  // Both faces are hit, and the edges, so that nothing falls through between two triangles. A
  // segment in the triangle's plane misses.
  bool IntersectSegment(Vector3 start, Vector3 end, Vector3& hit) const {
    const float approach = Dot(normal_, end - start);
    if (approach == 0) return false;
    const float t = Dot(normal_, corners_.a - start) / approach;
    if (!(t >= 0 && t <= 1)) return false;
    hit = Lerp(start, end, t);
    return IsInside(corners_.a, corners_.b, hit) && IsInside(corners_.b, corners_.c, hit) &&
           IsInside(corners_.c, corners_.a, hit);
  }

 private:
  bool IsInside(Vector3 edge_start, Vector3 edge_end, Vector3 point) const {
    constexpr float kRounding = 1e-5f;  // of the triangle's height over that edge
    return Dot(Cross(normal_, edge_start - edge_end), point - edge_start) <=
           kRounding * LengthSquared(normal_);
  }

  Triangle corners_;
  Vector3 normal_;
};

// Of the triangles it is shown, keeps the one that a segment hits first. Ties keep the earlier one.
struct NearestHit {
  Vector3 start;
  Vector3 end;
  float distance = kNoHit;
  Triangle triangle = {};

  void Test(const Triangle& candidate) {
    Vector3 point;
    if (CollisionTriangle(candidate).IntersectSegment(start, end, point)) {
      Offer(Distance(start, point), candidate);
    }
  }
  void Offer(float candidate_distance, const Triangle& candidate) {
    if (!(candidate_distance < distance)) return;
    distance = candidate_distance;
    triangle = candidate;
  }
  // Returns the distance, and copies the triangle out when there is one and it is wanted.
  float Report(Triangle* hit) const {
    if (hit && distance < kNoHit) *hit = triangle;
    return distance;
  }
};

}  // namespace quorli
