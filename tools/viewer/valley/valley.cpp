/*
 * Writes a landscape to disk, loads it back as two areas, one inside the other, and sends a walker
 * along a route through it. The constructor does the writing, loading and planning; afterwards
 * Update moves walker, camera and area, and Draw renders them. If a step of the loading fails,
 * route_ stays empty, and Update and Draw do nothing.
 */
#include "tools/viewer/valley/valley.h"

#include <algorithm>

#include "kit/base/files/file_system.h"
#include "kit/engine/device/scene_pass.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/navigation/nav_graph.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/scene/standard_types.h"
#include "tools/viewer/valley/files.h"

namespace quorli {
namespace {

// Belongs to the gait in models.cpp: at 0.9 seconds a cycle the walker covers 81 units in each.
// Changing one without the other makes the feet slide.
constexpr float kWalkingSpeed = 90;

// The first is the view to start with, as lookout_ begins at the front.
constexpr Valley::Lookout kLookouts[] = {
    {"path", {2900, 470, 1150}, {2750, 330, 3000}},
    {"pond", {2420, 400, 2330}, {2330, 330, 3700}},
    {"river", {3520, 400, 1900}, {3900, 260, 3600}},
    {"hut", {2800, 400, 3050}, {2350, 390, 3700}},
    {"walker", {90, 150, -300}, {0, 70, 0}, true},
    {"above", {3700, 1700, 700}, {2900, 250, 3300}},
};

}  // namespace

std::span<const Valley::Lookout> Valley::lookouts() { return kLookouts; }

Valley::Valley() {
  RegisterStandardTypes();
  // Files are written and read by bare names, so the scope has to last until both areas are
  // loaded.
  const FileDirectoryScope scope(folder_ / ".");
  // Pictures come before models because WriteSky loads one of them.
  if (!valley::WritePictures() || !valley::WriteGround() || !valley::WriteModels() ||
      !valley::WriteDescriptions()) {
    return;
  }
  textures_.Clear();
  if (!hut_->LoadFromText("hut.xml") || !area_->LoadFromText("valley.xml")) return;
  if (!area_->main_entity() || !area_->nav_mesh() || !area_->nav_graph()) return;
  area_->AddChild(hut_);
  area_->main_camera()->SetTarget(nullptr);
  PlanRoute();
  Update(0);
}

Valley::~Valley() {
  // Members outlive this body, so the areas are let go here, ahead of the template libraries.
  area_ = nullptr;
  hut_ = nullptr;
  ReleaseTemplateLibraries();
}

bool Valley::LookFrom(std::string_view lookout) {
  const auto found = std::ranges::find(kLookouts, lookout, &Lookout::name);
  if (found == std::end(kLookouts)) return false;
  lookout_ = found;
  Update(0);
  return true;
}

// The graph knows the way; where a leg of it can't be walked straight, the mesh knows a detour.
void Valley::PlanRoute() {
  const NavGraph& graph = *area_->nav_graph();
  NavMesh& mesh = *area_->nav_mesh();
  std::vector<int> nodes;
  if (!graph.FindPath(0, graph.node_count() - 1, nodes)) return;
  NavWaypoint here = *mesh.FindNearestAndSnap(area_->main_entity()->GetPosition());
  for (const int node : nodes) {
    // A node has no height, so the search for its place on the mesh starts from that of the
    // previous stop.
    const NavWaypoint next =
        *mesh.FindNearestAndSnap(graph.GetNode(node)->position.AtHeight(here.position.y));
    if (NavPath detour;
        !area_->TestMove(here.position, next.position) &&
        mesh.FindPath(detour, *here.cell, here.position, *next.cell, next.position)) {
      for (const NavWaypoint& waypoint : detour.waypoints) route_.push_back(waypoint.position);
    }
    route_.push_back(next.position);
    here = next;
  }
}

// To the end of the route, and back again. The area keeps the feet on the ground.
void Valley::Walk(float seconds) {
  PxEntity& walker = *area_->main_entity();
  const Vector3 feet = walker.GetPosition();
  const GroundPoint way = GroundPoint::Below(route_[next_waypoint_] - feet);
  const float step = kWalkingSpeed * seconds;
  // Height doesn't count. A step that would overshoot ends at the waypoint and the rest is
  // dropped: with a step of 9 and 5 to go, the walker moves 5.
  if (Length(way) > step) {
    walker.FaceTowards(route_[next_waypoint_]);
    walker.SetPosition(feet + way.AtHeight(0) * (step / Length(way)));
    return;
  }
  walker.SetPosition(feet + way.AtHeight(0));
  if (++next_waypoint_ < route_.size()) return;
  // The first waypoint is now the one just reached, so the next call merely goes on to the second.
  std::ranges::reverse(route_);
  next_waypoint_ = 0;
}

void Valley::Update(float seconds) {
  if (!is_loaded()) return;
  // Comes before the camera, so that a lookout that follows the walker uses the new position.
  Walk(seconds);
  const Vector3 origin = lookout_->follows_walker ? area_->main_entity()->GetPosition() : Vector3{};
  area_->main_camera()->eye = origin + lookout_->eye;
  area_->main_camera()->target = origin + lookout_->target;
  area_->Update(seconds);
}

void Valley::Draw(const Rect& rectangle) {
  if (!is_loaded()) return;
  PxCamera& camera = *area_->main_camera();
  camera.viewport = rectangle;  // where picks and places on the screen are counted
  // The pass lives until the end of this statement, so it is open while the area renders.
  if (const ScenePass pass(rectangle, camera); pass) area_->Render();
}

}  // namespace quorli
