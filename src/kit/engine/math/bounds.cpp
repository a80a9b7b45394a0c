/*
 * Builds boxes and spheres around points and tests them against triangles and segments. The
 * triangle tests move the triangle so that the volume's centre is the origin, then look for an
 * axis on which the two lie apart. The XZ variants flatten their input to y = 0 and reuse the full
 * tests, so height plays no part in them. Empty volumes hit nothing, and the code relies on the
 * defaults in the header to tell them apart.
 */
#include "kit/engine/math/bounds.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace quorli {
namespace {

Vector3 PointAt(const void* points, size_t index, size_t stride) {
  Vector3 point;
  // Copying the bytes allows any stride and alignment, as vertex data need not be aligned for
  // Vector3.
  std::memcpy(&point, static_cast<const std::byte*>(points) + index * stride, sizeof point);
  return point;
}

Vector3 OnGround(Vector3 v) { return {v.x, 0, v.z}; }

// Whether the triangle, projected on the axis, lies wholly outside -reach..reach.
bool Separates(Vector3 axis, const Triangle& triangle, float reach) {
  const auto [low, high] =
      std::minmax({Dot(axis, triangle.a), Dot(axis, triangle.b), Dot(axis, triangle.c)});
  return low > reach || high < -reach;
}

Triangle RelativeTo(Vector3 origin, const Triangle& triangle) {
  return {triangle.a - origin, triangle.b - origin, triangle.c - origin};
}

}  // namespace

BoundingBox BoundingBox::FromPoints(const void* points, size_t count, size_t stride) {
  BoundingBox box;
  for (size_t i = 0; points && i < count; ++i) box.AddPoint(PointAt(points, i, stride));
  return box;
}

// The separating-axis test.
bool BoundingBox::OverlapsTriangle(const Triangle& triangle) const {
  // The size of an empty box overflows to minus infinity, which would spoil the projections.
  if (IsEmpty()) return false;
  const Vector3 half = size() * 0.5f;
  const Triangle t = RelativeTo(center(), triangle);
  const auto separates = [&](Vector3 axis) {
    // The box reaches as far along an axis as its half size dotted with the axis's absolute
    // components. The axis needn't have unit length, since both sides grow with it. A zero axis,
    // from an edge parallel to a box axis, never separates.
    return Separates(axis, t, Dot(half, ComponentMax(axis, -axis)));
  };

  const Vector3 edges[] = {t.b - t.a, t.c - t.b, t.a - t.c};
  for (const Vector3 box_axis : {Vector3{1, 0, 0}, Vector3{0, 1, 0}, Vector3{0, 0, 1}}) {
    if (separates(box_axis)) return false;
    for (const Vector3 edge : edges) {
      if (separates(Cross(box_axis, edge))) return false;
    }
  }
  return !separates(Cross(edges[0], edges[1]));
}

bool BoundingBox::IntersectsSegment(Vector3 start, Vector3 end) const {
  if (Contains(start)) return true;
  for (int axis = 0; axis < 3; ++axis) {
    // Only a crossing from outside to inside counts, so start and end differ on this axis and the
    // division below is valid.
    const bool from_below = start[axis] < min[axis] && end[axis] > min[axis];
    const bool from_above = start[axis] > max[axis] && end[axis] < max[axis];
    if (!from_below && !from_above) continue;
    const float face = from_below ? min[axis] : max[axis];
    Vector3 crossing = Lerp(start, end, (face - start[axis]) / (end[axis] - start[axis]));
    // Rounding in Lerp could leave the point just outside the face and make Contains fail.
    crossing[axis] = face;
    if (Contains(crossing)) return true;
  }
  return false;
}

bool BoundingBox::IntersectsSegmentXZ(Vector3 start, Vector3 end) const {
  return BoundingBox{OnGround(min), OnGround(max)}.IntersectsSegment(OnGround(start),
                                                                     OnGround(end));
}

BoundingSphere BoundingSphere::FromPoints(const void* points, size_t count, size_t stride) {
  if (!points || count == 0) return {};
  Vector3 sum;
  for (size_t i = 0; i < count; ++i) sum += PointAt(points, i, stride);
  // The mean keeps this to two simple passes, but the sphere isn't always the smallest one.
  const Vector3 mean = sum * (1.f / count);
  float farthest = 0;
  for (size_t i = 0; i < count; ++i) {
    farthest = std::max(farthest, LengthSquared(PointAt(points, i, stride) - mean));
  }
  return {mean, std::sqrt(farthest)};
}

void BoundingSphere::Merge(const BoundingSphere& other) {
  if (other.IsEmpty()) return;
  const float distance = Distance(center, other.center);
  if (IsEmpty() || other.radius > radius + distance) {
    *this = other;
  } else if (radius < other.radius + distance) {
    // The new sphere just spans both. With centres at 0 and 10 and radii 2 and 4, the radius is (2
    // + 10 + 4) / 2 = 8 and the centre lies 8 - 4 = 4 from the other one, at 6. The centre is
    // computed from the new radius, so the order matters. Distance can't be 0 here.
    radius = (radius + distance + other.radius) / 2;
    center = Lerp(other.center, center, (radius - other.radius) / distance);
  }
}

bool BoundingSphere::OverlapsTriangle(const Triangle& triangle) const {
  const Vector3 normal = triangle.Normal();
  const float height = Dot(normal, center - triangle.a);
  // This also rejects an empty sphere, and keeps the square root below from getting a negative
  // number.
  if (std::abs(height) > radius) return false;

  // What remains is the circle in which the sphere cuts the triangle's plane.
  const float circle_radius = std::sqrt(radius * radius - height * height);
  const Triangle t = RelativeTo(center - normal * height, triangle);
  for (const Vector3 axis : {t.b - t.a, t.c - t.b, t.a - t.c, t.a, t.b, t.c}) {
    if (Separates(axis, t, circle_radius * Length(axis))) return false;
  }
  return true;
}

bool BoundingSphere::IntersectsSegment(Vector3 start, Vector3 end, float* distance) const {
  const float length_squared = LengthSquared(end - start);
  if (IsEmpty() || !(length_squared > 0)) return false;
  const float radius_squared = radius * radius;
  const float start_outside = LengthSquared(center - start) - radius_squared;
  const float along = Dot(center - start, end - start);

  // The centre lies before the start or past the end, so the segment can only hit with one of its
  // ends inside.
  if (along <= 0 || along >= length_squared) {
    if (!(start_outside < 0 || LengthSquared(center - end) < radius_squared)) return false;
    if (distance) *distance = 0;
    return true;
  }
  // From the nearest point: the usual discriminant loses a small sphere on a long segment.
  const Vector3 nearest = Lerp(start, end, along / length_squared);
  const float half_chord_squared = radius_squared - LengthSquared(center - nearest);
  if (!(half_chord_squared > 0)) return false;
  // Going back half the chord from the nearest point gives the entry. For a segment from 0 to 10
  // on X, a centre at 6 3 0 and radius 5, the nearest point is at 6, half the chord is 4 and the
  // distance is 2.
  if (distance) *distance = Distance(start, nearest) - std::sqrt(half_chord_squared);
  return true;
}

bool BoundingSphere::IntersectsSegmentXZ(Vector3 start, Vector3 end) const {
  return BoundingSphere{OnGround(center), radius}.IntersectsSegment(OnGround(start), OnGround(end));
}

}  // namespace quorli
