// What a segment through an Area meets: for picking, and for keeping the camera's view free.

#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

// Weighs the distance to walkable ground, which so wins against what lies in the same place.
constexpr float kGroundBias = 0.99f;

// The nearer hit of the world's own test and its receiver tree. FLT_MAX, the mark of a miss, comes
// back only if neither has a nearer hit.
float IntersectWorld(WorldBase& world, Vector3 from, Vector3 to) {
  return std::min(world.IntersectSegment(from, to),
                  world.receiver_tree().IntersectSegment(from, to));
}

// The distance runs from the start along the segment: from (0, 10, 0) to (0, 0, 0), a distance of
// 4 gives the point (0, 6, 0). A miss becomes an empty result.
PickResult HitAt(PickResult::Kind kind, Vector3 from, Vector3 to, float distance) {
  if (distance == FLT_MAX) return {};
  return {.kind = kind, .point = from + Normalize(to - from) * distance, .distance = distance};
}

// On a tie the earlier candidate stays, so the order of the calls decides.
void KeepNearer(PickResult& best, const PickResult& other) {
  if (other.distance < best.distance) best = other;
}

}  // namespace

PickResult Area::PickSegment(Vector3 from, Vector3 to, unsigned targets) const {
  PickResult best;
  const auto pick_object = [&](const RefPtr<PxObject>& object) {
    auto* entity = dynamic_cast<PxEntity*>(object.get());
    if (!entity || !entity->selectable || !entity->IsVisible()) return;
    PickResult hit = HitAt(PickResult::Kind::kObject, from, to, entity->IntersectSegment(from, to));
    // A miss gets the object too, but its default distance is never less than that of the best so
    // far, so KeepNearer drops it.
    hit.object = entity;
    KeepNearer(best, hit);
  };
  if (targets & kPickObjects) {
    std::ranges::for_each(members(), pick_object);
    std::ranges::for_each(static_objects_.FindNearCamera(), pick_object);
  }
  // PickGround and IntersectWorld both need a world, so without one only objects can be hit.
  if (!world_) return best;
  if (targets & kPickGround) KeepNearer(best, PickGround(from, to));
  if (targets & kPickWorld) {
    KeepNearer(best, HitAt(PickResult::Kind::kWorld, from, to, IntersectWorld(*world_, from, to)));
  }
  return best;
}

PickResult Area::PickGround(Vector3 from, Vector3 to) const {
  constexpr auto kGround = PickResult::Kind::kGround;
  PickResult ground;
  if (Vector3 point; nav_mesh_ && nav_mesh_->PickSegment(from, to, point)) {
    // A point 10 away counts as 9.9, and so beats a world surface at 10 but not one at 9.8. The
    // point itself stays exact.
    ground = {.kind = kGround, .point = point, .distance = Distance(from, point) * kGroundBias};
  } else if (terrain_) {
    ground = HitAt(kGround, from, to, terrain_->IntersectSegment(from, to));
    // After a miss this asks about the default point, and either answer leaves the result empty.
    if (!terrain_->IsWalkableAt(ground.point.x, ground.point.z)) ground = {};
  }
  if (const float floor = world_->floor_tree().IntersectSegment(from, to); floor < FLT_MAX) {
    PickResult hit = HitAt(kGround, from, to, floor);
    hit.distance *= kGroundBias;
    KeepNearer(ground, hit);
  }

  const BoundingBox box = world_->GetBoundingBox();
  // An obstacle anywhere on the vertical line through the point, over the full height of the
  // world, makes the ground there count as nothing.
  const Vector3 top{ground.point.x, box.max.y, ground.point.z};
  const Vector3 bottom{ground.point.x, box.min.y, ground.point.z};
  return world_->obstacle_tree().IntersectSegment(top, bottom) < FLT_MAX ? PickResult() : ground;
}

PickResult Area::PickAtPixel(int x, int y, unsigned targets, bool notify) {
  if (!main_camera_) return {};
  const auto [from, to] = main_camera_->ScreenToRay(x, y);
  const PickResult hit = PickSegment(from, to, targets);
  if (notify && hit.object) {
    OnPickObject(*hit.object, hit.distance);
  } else if (notify && hit.kind != PickResult::Kind::kNothing) {
    OnPickPoint(hit.point, hit.kind == PickResult::Kind::kGround);
  }
  return hit;
}

// Probes from the target to five points around the eye, and pulls the eye in front of the nearest
// hit. The spring is slack meanwhile, or it would push the eye back into the wall.
void Area::KeepCameraInSight(float seconds) {
  constexpr float kSpringRecovery = 0.5f;  // per second
  PxCamera& camera = *main_camera_;
  if (!camera.followed()) return;

  float nearest = FLT_MAX;
  float probe_length = 0;
  if (camera.collidable && world_) {
    const Vector3 side = camera.world_matrix().row(0);
    const Vector3 up = camera.world_matrix().row(1);
    const Vector3 ahead = camera.world_matrix().row(2);
    for (const Vector3 offset :
         {ahead * -0.2f, ahead - up, ahead + up, ahead - side, ahead + side}) {
      // With a target offset 2 high the factor is 1, and the offsets apply as listed.
      const Vector3 probe = camera.eye + offset * (camera.target_offset.y / 2);
      const float distance = IntersectWorld(*world_, camera.target, probe);
      if (distance >= nearest) continue;
      nearest = distance;
      // The probes differ in length, so the free share of the way has to be taken from the probe
      // that hit.
      probe_length = Distance(camera.target, probe);
    }
  }
  if (nearest == FLT_MAX) {
    // A fully slack spring is back at 1 after two seconds without a hit.
    camera.spring_const = std::min(camera.spring_const + seconds * kSpringRecovery, 1.f);
    return;
  }
  const float room = std::max(camera.near_plane, nearest);
  // The eye moves on its own line to the target by the share that is free on the probe: a hit at 3
  // on a probe of length 4 leaves it three quarters of the way out. If the near plane reaches past
  // the probe's end, the eye stays where it is.
  if (room < probe_length) camera.eye = Lerp(camera.target, camera.eye, room / probe_length);
  camera.spring_const = 0;
}

}  // namespace quorli
