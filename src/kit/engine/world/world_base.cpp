/*
 * Builds screen picking and the list forms of the triangle queries on the virtual queries of the
 * derived world, and handles the lights that the world owns, from gathering to letting them go.
 */
#include "kit/engine/world/world_base.h"

#include "kit/engine/device/view_camera.h"

namespace quorli {
namespace {

// The callback holds a reference, so the list has to outlive the query it is passed to.
TriangleCallback AppendTo(std::vector<Triangle>& list) {
  return [&list](const Triangle& triangle, const Vector3&) { list.push_back(triangle); };
}

}  // namespace

WorldBase::~WorldBase() {
  // GetLights returns a copy, so the loop stays valid even if a light leaves the manager
  // meanwhile.
  for (LightSource* light : light_manager_.GetLights()) {
    if (light->GetOwner() == this) light->ForgetOwner();
  }
}

float WorldBase::PickScreen(int x, int y) const {
  const ViewCamera* camera = ViewCamera::Current();
  if (!camera) return kNoHit;
  const ViewCamera::Ray ray = camera->ScreenToRay(x, y);
  return IntersectSegment(ray.near_point, ray.far_point);
}

std::vector<Triangle> WorldBase::CollectTrianglesOnSegment(Vector3 start, Vector3 end) const {
  std::vector<Triangle> found;
  ForEachTriangleOnSegment(start, end, AppendTo(found));
  return found;
}

std::vector<Triangle> WorldBase::CollectTrianglesInBox(const BoundingBox& box) const {
  std::vector<Triangle> found;
  ForEachTriangleInBox(box, AppendTo(found));
  return found;
}

std::vector<Triangle> WorldBase::CollectTrianglesInSphere(Vector3 center, float radius) const {
  std::vector<Triangle> found;
  ForEachTriangleInSphere(center, radius, AppendTo(found));
  return found;
}

std::vector<Triangle> WorldBase::CollectTrianglesAtScreen(int x, int y) const {
  if (!ViewCamera::Current()) return {};
  const ViewCamera::Ray ray = ViewCamera::Current()->ScreenToRay(x, y);
  return CollectTrianglesOnSegment(ray.near_point, ray.far_point);
}

LightSet WorldBase::GatherLights(Vector3 center, float radius) {
  // Starts as all null, because the gathering leaves unused slots untouched and its count is
  // dropped here.
  LightSet lights{};
  light_manager_.GatherLights(center, radius, lights);
  return lights;
}

}  // namespace quorli
