// How an Area keeps entities on the ground, and where it lets them walk.

#include "kit/engine/entity/px_entity.h"
#include "kit/engine/math/ground_plane.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

GroundPoint Below(Vector3 point) { return GroundPoint::Below(point); }

}  // namespace

// What an entity finds under its feet.
struct Area::Footing {
  // Stands on the ground at that height, or on a floor mesh above it.
  void StandOn(float height, Vector3 ground_normal) {
    position.y = std::max(height, floor.value_or(height));
    if (position.y == height) normal = ground_normal;
  }

  Vector3 position;
  Vector3 normal{0, 1, 0};
  std::optional<float> floor = {};  // the height of a floor mesh
  bool is_blocked = false;          // an obstacle lies on the way here
};

void Area::KeepOnGround(PxEntity& entity) {
  Footing footing{entity.GetPosition()};
  const BoundingBox box = world_->GetBoundingBox();
  const GroundPoint place = Below(footing.position);
  Triangle hit;
  const float depth = world_->floor_tree().IntersectSegment(place.AtHeight(box.max.y),
                                                            place.AtHeight(box.min.y), &hit);
  if (depth < FLT_MAX) {
    footing.floor = box.max.y - depth;
    footing.normal = hit.Normal();
  }
  entity.settings().use_box_lights = false;
  footing.is_blocked = main_entity_ == &entity && world_->obstacle_tree().FindCrossingsXZ(
                                                      entity.last_position(), footing.position);

  if (nav_mesh_) {
    WalkOnNavMesh(entity, footing);
  } else if (terrain_) {
    WalkOnTerrain(entity, footing);
  }
  if (entity.align_to_ground) entity.AlignUpAxis(footing.normal);
}

void Area::WalkOnNavMesh(PxEntity& entity, Footing& footing) {
  Vector3& goal = footing.position;
  const NavMeshCell* cell = entity.nav_cell ? entity.nav_cell : nav_mesh_->FindNearestCell(goal);
  if (!cell) return;
  entity.nav_cell = cell;
  if (footing.is_blocked || !cell->ContainsXZ(Below(goal))) {
    entity.nav_cell = &nav_mesh_->ResolveMove(entity.last_position(), *cell, goal);
    if (footing.is_blocked || entity.nav_cell == cell) {
      // The scene that derives from this one may put the entity where the move ended.
      if (!footing.is_blocked) entity.set_last_position(goal);
      OnEntityBlocked(entity);
      if (entity.GetPosition() != goal) entity.nav_cell = nullptr;
      return;
    }
  }
  entity.nav_cell->HeightAt(goal);
  footing.StandOn(goal.y, entity.nav_cell->normal());
  entity.SetPosition(goal);
}

void Area::WalkOnTerrain(PxEntity& entity, Footing& footing) {
  const auto [x, z] = Below(footing.position);
  const bool is_walkable = terrain_->IsWalkableAt(x, z);
  if (footing.is_blocked || (!is_walkable && !footing.floor)) return OnEntityBlocked(entity);
  if (is_walkable) {
    footing.StandOn(terrain_->GetHeightAt(x, z), terrain_->GetNormalAt(x, z));
  } else {
    footing.position.y = *footing.floor;
  }
  entity.SetPosition(footing.position);
}

bool Area::TestMove(Vector3 from, Vector3 to, Vector3* stop) const {
  if (!world_) return false;
  std::vector<GroundPoint> crossings;
  const bool meets_obstacle =
      world_->obstacle_tree().FindCrossingsXZ(from, to, stop ? &crossings : nullptr);
  if (meets_obstacle && !stop) return false;

  Vector3 end = to;
  bool has_ground = false;
  if (nav_mesh_) {
    const NavMeshCell* cell = nav_mesh_->FindCell(from);
    has_ground = cell && nav_mesh_->TestWalk(*cell, from, to, &end);
  } else if (terrain_) {
    has_ground = TestWalkOnTerrain(from, to, end);
  }
  if (has_ground && !meets_obstacle) return true;
  if (!stop) return false;

  // Whoever stood in a thin wall could leave it on either side.
  constexpr float kClearance = 0.005f;
  const GroundPoint start = Below(from);
  float way = Distance(start, Below(end));
  if (meets_obstacle) way = std::min(way, Distance(start, crossings[0]) - kClearance);
  *stop = way > 0 ? Lerp(from, to, way / Distance(start, Below(to))) : from;
  return false;
}

// Floor meshes bridge what can't be walked on.
bool Area::TestWalkOnTerrain(Vector3 from, Vector3 to, Vector3& stop) const {
  if (terrain_->TestWalkLine(from, to, &stop)) return true;
  const GroundPoint gap = Below(stop);
  std::vector<GroundPoint> crossings;  // in pairs: onto a floor and off it
  world_->floor_tree().FindCrossingsXZ(stop, to, &crossings);
  if (crossings.empty() || crossings[0] != gap) return false;

  crossings.push_back(Below(to));
  for (size_t i = 1; i + 1 < crossings.size(); i += 2) {
    const auto [off, next] = std::pair(crossings[i], crossings[i + 1]);
    if (off != next && !terrain_->TestWalkLine(off.AtHeight(to.y), next.AtHeight(to.y), &stop)) {
      return false;
    }
  }
  return true;
}

}  // namespace quorli
