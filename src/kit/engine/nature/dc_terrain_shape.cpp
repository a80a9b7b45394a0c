/*
 * Answers questions about the ground's shape in world space. Queries are brought into terrain
 * space, where the ground lies in a unit square, and put to heights_, and the results are brought
 * back; GetSurfaceNormal alone stays in terrain space. FirstHit serves both segment queries,
 * ForEachTriangleBetween those for a box and a sphere. SetHeightAt changes one sample and marks
 * the tree, so the drawn ground follows at the next DrawGround.
 */
#include <cmath>

#include "kit/engine/nature/dc_terrain.h"

namespace quorli {

GroundPoint DcTerrain::ToTerrain(float x, float z) const {
  const Vector3 point = to_terrain_.TransformPoint({x, 0, z});
  // Points outside get the nearest border. fmax returns its other argument for NaN, so NaN becomes
  // 0, where std::clamp would pass it on.
  const auto limit = [](float value) { return std::fmin(std::fmax(value, 0.f), 1.f); };
  return {limit(point.x), limit(point.z)};
}

BoundingBox DcTerrain::GetBoundingBox() const {
  return {to_world_.TransformPoint({}), to_world_.TransformPoint({1, 1, 1})};
}

float DcTerrain::GetHeightAt(float x, float z, bool interpolate) const {
  const GroundPoint p = ToTerrain(x, z);
  const float height =
      interpolate ? heights_.InterpolatedHeight(p.x, p.z) : heights_.NearestHeight(p.x, p.z);
  return to_world_.TransformPoint(p.AtHeight(height)).y;
}

Vector3 DcTerrain::GetNormalAt(float x, float z) const {
  const GroundPoint p = ToTerrain(x, z);
  return heights_.NormalOf(heights_.NearestSample(p.x, p.z), scale_);
}

Vector3 DcTerrain::GetSurfaceNormal(float x, float z) const {
  const float d = 1.f / heights_.longer_side();
  // The heights one sample to either side give the slope. With d 0.25, a height of 0.5 on the left
  // and 0.25 on the right, x is 0.25 against a y of 0.5, so the normal leans downhill. scale_
  // plays no part, unlike in GetNormalAt.
  return Normalize({heights_.NearestHeight(x - d, z) - heights_.NearestHeight(x + d, z), 2 * d,
                    heights_.NearestHeight(x, z - d) - heights_.NearestHeight(x, z + d)});
}

void DcTerrain::SetHeightAt(Vector3 point) {
  const Vector3 p = to_terrain_.TransformPoint(point);
  heights_.SetHeight(heights_.NearestSample(p.x, p.z), p.y);
  is_tree_outdated_ = true;
}

std::optional<HeightField::Hit> DcTerrain::FirstHit(Vector3 from, Vector3 to) const {
  // Where layer 0 is blank the ground has a hole, and the line goes on through it. The fraction
  // along the line is the same in both spaces, so only the triangle is converted.
  std::optional<HeightField::Hit> hit = heights_.Intersect(
      to_terrain_.TransformPoint(from), to_terrain_.TransformPoint(to),
      [this](Vector3 point) { return ValueAt(GroundPoint::Below(point), 0) > TerrainMap::kBlank; });
  if (hit) hit->triangle = TransformTriangle(hit->triangle, to_world_);
  return hit;
}

float DcTerrain::IntersectSegment(Vector3 from, Vector3 to, Triangle* triangle) const {
  const auto hit = FirstHit(from, to);
  if (!hit) return kNoHit;
  if (triangle) *triangle = hit->triangle;
  return hit->fraction * Distance(from, to);
}

bool DcTerrain::ForEachTriangleOnSegment(Vector3 from, Vector3 to,
                                         const TriangleCallback& visit) const {
  const auto hit = FirstHit(from, to);
  // Visits only the triangle that is hit first, not all that the line crosses.
  if (hit) visit(hit->triangle, hit->triangle.Normal());
  return hit.has_value();
}

// The triangles under the box that have a corner between its bottom and its top, in world space.
void DcTerrain::ForEachTriangleBetween(const BoundingBox& box,
                                       const std::function<void(const Triangle&)>& visit) const {
  if (!indices_) return;
  const BoundingBox local{to_terrain_.TransformPoint(box.min), to_terrain_.TransformPoint(box.max)};
  const auto is_between = [&](Vector3 p) { return p.y >= local.min.y && p.y <= local.max.y; };
  heights_.ForEachTriangleUnder(local, [&](const Triangle& t) {
    if (is_between(t.a) || is_between(t.b) || is_between(t.c)) {
      visit(TransformTriangle(t, to_world_));
    }
  });
}

bool DcTerrain::ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& visit) const {
  constexpr Vector3 kLift{0, 0.1f, 0};
  bool is_found = false;
  ForEachTriangleBetween(box, [&](const Triangle& t) {
    is_found = true;
    // The callback gets the triangle raised by 0.1 in world space. Moving it doesn't turn it, so
    // the normal can come from the original.
    visit({t.a + kLift, t.b + kLift, t.c + kLift}, t.Normal());
  });
  return is_found;
}

bool DcTerrain::ForEachTriangleInSphere(Vector3 center, float radius,
                                        const TriangleCallback& visit) const {
  const Vector3 reach{radius, radius, radius};
  const auto is_inside = [&](Vector3 p) { return Distance(center, p) <= radius; };
  bool is_found = false;
  ForEachTriangleBetween({center - reach, center + reach}, [&](const Triangle& t) {
    if (!is_inside(t.a) && !is_inside(t.b) && !is_inside(t.c)) return;
    is_found = true;
    visit(t, t.Normal());
  });
  return is_found;
}

}  // namespace quorli
