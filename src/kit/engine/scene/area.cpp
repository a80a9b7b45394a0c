/*
 * Holds a scene together, moves it once per Update and draws it in Render. Changes of world pass
 * through SetWorld, which keeps the terrain pointer, the shadow map and the objects' scene in step
 * with world_. Update settles an entity's footing, see-through state and light just before the
 * entity's own update, and moves the camera after the objects it may follow. Render starts with
 * the backdrop and ends with the deferred work. It can be entered again from within by water, so
 * it begins and ends the device's scene only in the outermost call.
 */
#include "kit/engine/scene/area.h"

#include <map>
#include <utility>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/effects/sprite_quad.h"
#include "kit/engine/entity/dx_shadow.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/entity/px_light.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/nature/px_water_surface.h"
#include "kit/engine/navigation/nav_graph.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/scene/px_event_dispatcher.h"
#include "kit/engine/world/dc_world.h"

namespace quorli {
namespace {

bool g_is_main_view = true;

// In batches, whose alpha test must not cut into the effects that are drawn next.
void DrawFarEntities() {
  const DxStateGuard outer_states;
  ClumpRegistry::Get().DrawAll(
      [](const std::string&, MeshObject* mesh) { return mesh->PrepareRender(); });
}

}  // namespace

bool IsMainView() { return g_is_main_view; }

Area::Area() = default;

// Runs while the world and the static objects still exist. Virtual dispatch no longer reaches a
// derived class here, so the call names its version outright.
Area::~Area() { Area::RemoveAllChildren(); }

// --- What it is made of ---

void Area::SetWorld(RefPtr<WorldBase> world) {
  // The old world lives until all objects have left it.
  const RefPtr<WorldBase> old_world = std::exchange(world_, std::move(world));
  // Clearing comes before setting: if the same world is passed again, it ends up owned by this
  // Area and not by nobody.
  if (old_world) old_world->set_owner(nullptr);
  if (world_) world_->set_owner(this);
  DcTerrain* const old_terrain = std::exchange(terrain_, dynamic_cast<DcTerrain*>(world_.get()));
  // Also needed when a terrain leaves, or its shadow texture would stay current.
  if (terrain_ || old_terrain) UpdateShadowMap();
  // Area's own SetScene does nothing, so the base version must be named.
  PxObjectList::SetScene(world_.get());
  for (const RefPtr<PxObject>& object : static_objects_.objects()) object->SetScene(world_.get());
}

void Area::CreateEmptyWorld(const BoundingBox& box) {
  auto world = MakeRef<DcWorld>();
  world->CreateEmpty(box);
  SetWorld(std::move(world));
}

void Area::UpdateShadowMap() {
  SetCurrentShadowMap(RefPtr<DxTexture>(terrain_ ? terrain_->shadow_texture() : nullptr));
}

void Area::SetMainCamera(RefPtr<PxCamera> camera) { main_camera_ = std::move(camera); }

void Area::SetMainLight(RefPtr<PxLight> light) {
  AddChild(light);
  // Shadows only borrow the light.
  ForEachMember([&light](PxObject& member) {
    if (auto* entity = dynamic_cast<PxEntity*>(&member)) entity->SetMainLight(light.get());
  });
  // Released only now, so that the old light outlives the pointers that the members' shadows held
  // to it.
  main_light_ = std::move(light);
}

void Area::SetMainEntity(PxEntity* entity) {
  constexpr float kEyeHeight = 1.2f;  // in radii
  main_entity_.Assign(entity);
  if (main_camera_) {
    // A radius of 2 raises the target by 2.4. A null entity has no radius, so the offset stays
    // while the target is cleared.
    if (entity)
      main_camera_->target_offset = {0, kEyeHeight * entity->GetWorldBoundingSphere().radius, 0};
    main_camera_->SetTarget(entity);
  }
  if (entity && entity->shadow()) {
    // Copies of a template share their maps, and this one draws its own.
    entity->shadow()->Recreate();
    entity->shadow()->keep_fresh = true;
  }
}

bool Area::SetMainEntityByName(std::string_view entity_name) {
  auto* entity = dynamic_cast<PxEntity*>(FindChildByName(entity_name));
  if (entity) SetMainEntity(entity);
  return entity;
}

std::unique_ptr<PxEventDispatcher> Area::CreateEventDispatcher() {
  return std::make_unique<PxEventDispatcher>(*this);
}

void Area::SetEventDispatcher(std::unique_ptr<PxEventDispatcher> dispatcher) {
  dispatcher_ = std::move(dispatcher);
}

void Area::RemoveAllChildren() {
  PxObjectList::RemoveAllChildren();
  static_objects_.Clear();
  world_materials.Clear();
  water_surface_.Release();
  dispatcher_.reset();
  sky_.Release();
  main_camera_.Release();
  main_light_.Release();
  main_entity_.Release();
  // Comes after the objects, which leave while their world still exists. SetWorld also resets
  // terrain_ and the shadow map, which a plain release would not.
  SetWorld(nullptr);
  nav_mesh_.reset();
  nav_graph_.reset();
}

ResourceStats Area::GetResourceStats() const {
  constexpr int kBytesPerCell = 276;
  ResourceStats stats = world_ ? world_->GetResourceStats() : ResourceStats();
  if (nav_mesh_) stats.other_bytes += kBytesPerCell * nav_mesh_->CellCount();
  // Copies of one template share their resources.
  std::map<std::string_view, const PxObject*> by_template;
  // The keys borrow the members' strings, which outlive this map. Ten copies of one template leave
  // one entry and count once.
  for (const RefPtr<PxObject>& member : members())
    by_template[member->template_name] = member.get();
  for (const auto& [template_name, object] : by_template) stats += object->GetResourceStats();
  return stats;
}

void Area::PostEvent(const KeyFrameEvent& event, PxObject* sender) {
  // Without a dispatcher the event is dropped.
  if (!dispatcher_) return;
  dispatcher_->QueueEvent(sender ? sender : this, event);
}

// --- Update ---

void Area::Update(float seconds) {
  // PxObject's version and not the list's, because the members are updated below, each entity
  // after its preparation.
  PxObject::Update(seconds);
  if (terrain_) terrain_->UpdateRiver(seconds);
  if (dispatcher_) dispatcher_->DispatchEvents(seconds);
  if (water_surface_) water_surface_->Update(seconds);
  const auto update = [this, seconds](PxObject& object) {
    if (auto* entity = dynamic_cast<PxEntity*>(&object)) PrepareEntity(*entity);
    object.Update(seconds);
  };
  ForEachMember(update);
  for (const RefPtr<PxObject>& object : static_objects_.FindNearCamera()) update(*object);
  if (sky_ && main_entity_) sky_->SetPosition(main_entity_->GetPosition());
  // After the objects, so that the camera follows where its target is now and not where it was a
  // frame ago.
  if (main_camera_) {
    KeepCameraInSight(seconds);
    main_camera_->Update(seconds);
  }
  world_materials.Update(seconds);
}

void Area::PrepareEntity(PxEntity& entity) {
  if (world_ && entity.walkable && entity.HasMoved()) KeepOnGround(entity);
  const PxObject* focus = main_camera_ ? main_camera_->followed() : nullptr;
  // The segment starts at what the camera follows, so that entity is exempt.
  if (focus && focus != &entity && entity.see_through) {
    entity.SeeThroughTest(main_camera_->target, main_camera_->eye);
  }
  // Repeated each frame because SetMainLight reaches only those who are members when it is called;
  // later arrivals and static objects get the light here.
  entity.SetMainLight(main_light_.get());
}

// --- Drawing ---

// Water draws its reflection by calling this again, before anything has been deferred.
void Area::Render() {
  DxDevice& device = GetDxDevice();
  ActivateCamera();
  if (terrain_) terrain_->RenderReflection(*this);
  // A nested call finds the scene begun and leaves ending it to the outer one.
  const bool was_in_scene = device.IsInScene();
  if (!was_in_scene && !device.BeginScene()) return;
  DrawBackdrop();

  device.SetAmbient(ToColor(ambient));
  device.SetFog({FogMode::kLinear, ToColor(fog_color), fog_near, fog_far, fog_density});
  // Must follow DrawBackdrop, which switches the fog off for the sky.
  device.SetRenderState(RenderState::kFog, fog_density > 0);
  ActivateCamera();
  DrawWorldAndObjects();
  if (main_camera_) main_camera_->Render();
  if (!was_in_scene) device.EndScene();
}

void Area::ActivateCamera() {
  if (main_camera_) main_camera_->SetActive(true);
}

void Area::DrawBackdrop() {
  DxDevice& device = GetDxDevice();
  if (draw_background) device.Clear(kClearColor, PackEffectColor(background_color * 255, 255));
  if (!sky_) return;
  ActivateCamera();
  device.SetRenderState(RenderState::kFog, false);
  device.SetRenderState(RenderState::kDepthTest, true);
  // The mesh sets depth writing by its own switch.
  const bool own_way = std::exchange(sky_->settings().no_depth_write, true);
  sky_->Render();
  sky_->settings().no_depth_write = own_way;
  device.SetRenderState(RenderState::kDepthWrite, true);
}

void Area::DrawWorldAndObjects() {
  // With render_world_alpha_last, only the opaque pass is drawn here, and the translucent one
  // follows the objects. If the option is off or DrawPass returns false, Draw is used instead.
  if (world_ && !(render_world_alpha_last && world_->DrawPass(/*translucent=*/false))) {
    world_->Draw();
  }
  if (water_surface_ && water_surface_->IsVisible()) {
    // The former value is put back, not true, so that a nested call leaves the flag false for the
    // reflection around it.
    const bool was_main_view = std::exchange(g_is_main_view, false);
    water_surface_->Render(*this);
    g_is_main_view = was_main_view;
  }
  ForEachMember([this](PxObject& member) { RenderOrDefer(member); });
  for (const RefPtr<PxObject>& object : static_objects_.FindNearCamera()) RenderOrDefer(*object);
  DrawFarEntities();
  if (world_ && render_world_alpha_last) world_->DrawPass(/*translucent=*/true);
  RenderDeferred();
}

// --- Steering the main camera and light ---

void Area::ZoomCamera(float step, bool at_once) {
  if (!main_camera_) return;
  PxCamera& camera = *main_camera_;
  const float wanted = camera.follow_distance * (1 + step);
  // From a distance of 10, a step of 0.1 asks for 11, and a step of -1 asks for 0 and gets
  // min_distance.
  camera.follow_distance = std::min(std::max(wanted, camera.min_distance), camera.max_distance);
  if (!at_once) return;
  // Keeps the viewing direction: with the target at the origin, an eye at (0, 0, 5) and a new
  // distance of 8, the eye goes to (0, 0, 8).
  camera.eye = camera.target + Normalize(camera.eye - camera.target) * camera.follow_distance;
}

void Area::TurnCamera(float step, bool at_once) {
  constexpr float kDegreesPerStep = 0.3f;
  if (!main_camera_) return;
  if (at_once) {
    main_camera_->Orbit(step * kDegreesPerStep);
  } else {
    main_camera_->rotate_speed += step;
  }
}

void Area::TiltCamera(float degrees) {
  if (main_camera_) main_camera_->tilt_angle += degrees;
}

bool Area::PlaceSun(float cycle_position) {
  if (!main_light_) return false;
  // An angle: 0 at 0.25, where the light points level along -x; pi/2 at 0.5, straight down; pi at
  // 0.75, level along +x. Outside that span y is positive and the light points upwards.
  const float height = (cycle_position - 0.25f) * 2 * kPi;
  main_light_->SetDirection({-std::cos(height), -std::sin(height), 0});
  return true;
}

}  // namespace quorli
