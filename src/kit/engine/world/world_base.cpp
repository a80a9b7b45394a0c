#include "kit/engine/world/world_base.h"

#include "kit/engine/device/view_camera.h"

namespace quorli {

WorldBase::~WorldBase() {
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

void WorldBase::RebuildTrees() {
  receiver_tree_.Rebuild();
  obstacle_tree_.Rebuild();
  floor_tree_.Rebuild();
  light_manager_.Rebuild();
  light_box_tree_.Rebuild();
}

LightSet WorldBase::GatherLights(Vector3 center, float radius) const {
  LightSet lights{};
  light_manager_.GatherLights(center, radius, lights);
  return lights;
}

}  // namespace quorli
