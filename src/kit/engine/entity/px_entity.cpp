/*
 * Joins a scene object, which has a matrix relative to its parent, with a mesh, which has one in
 * world space; the methods that place the entity mostly write both. Update runs the animations,
 * joints and materials and notes where the entity stood before, while Render draws the shadow, the
 * attachments and the mesh, or leaves a distant mesh to be drawn with its copies. The world's
 * trees refer to the entity's meshes, so code that replaces a mesh or changes the world first
 * creates an OutsideWorld, which takes them out and lists them again when its scope ends.
 */
#include "kit/engine/entity/px_entity.h"

#include <cmath>
#include <utility>

#include "kit/engine/device/view_camera.h"
#include "kit/engine/entity/dx_shadow.h"
#include "kit/engine/entity/px_light.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/world/world_base.h"

namespace quorli {
namespace {

constexpr float kSeeThroughOpacity = 0.3f;
constexpr int kCollisionWorldTriangles = 1000;

template <typename T>
std::unique_ptr<T> CopyOf(const std::unique_ptr<T>& original) {
  return original ? std::make_unique<T>(*original) : nullptr;
}

// Visits direct children only and skips those that aren't entities. A visitor that wants to go
// deeper has to recurse, as SeeThroughTest does.
template <typename Function>
void ForEachChildEntity(const PxObject& parent, Function visit) {
  if (!parent.child_group()) return;
  for (const RefPtr<PxObject>& child : parent.child_group()->members()) {
    if (auto* entity = dynamic_cast<PxEntity*>(child.get())) visit(*entity);
  }
}

}  // namespace

// Defined here because the header only declares DxShadow, and unique_ptr needs the complete type
// to delete it.
PxEntity::PxEntity() = default;

// Starts from fresh bases and assigns, so that animations and joints are bound to this entity and
// not to the other.
PxEntity::PxEntity(const PxEntity& other) : PxObject(), MeshObject() { *this = other; }

PxEntity& PxEntity::operator=(const PxEntity& other) {
  if (this == &other) return *this;
  const OutsideWorld outside(*this);
  PxObject::operator=(other);
  EntitySwitches::operator=(other);
  // Copying the mesh may bring the other's world along, so this entity's own is kept and put back.
  WorldBase* const world = lighting();
  CopyFrom(other);
  SetLighting(world);
  animations.Assign(other.animations);
  joints.Assign(other.joints);
  materials = other.materials;
  nav_cell = nullptr;
  scale_ = other.scale_;
  last_position_ = other.last_position_;
  is_camera_opaque_ = other.is_camera_opaque_;
  lod_distance_ = other.lod_distance_;
  shadow_ = CopyOf(other.shadow_);
  // Comes after the shadow is copied, to take the other's light from it. Update sets the light of
  // this entity's scene.
  SetMainLight(nullptr);
  blocking_mesh_ = CopyOf(other.blocking_mesh_);
  walkable_mesh_ = CopyOf(other.walkable_mesh_);
  PxObject::SetScene(world);
  return *this;
}

// The trees must let go of the meshes before the members that own them are destroyed.
PxEntity::~PxEntity() { LeaveWorld(); }

void PxEntity::Clear() {
  const OutsideWorld outside(*this);
  animations.Clear();
  joints.Clear();
  materials.Clear();
  shadow_.reset();
  blocking_mesh_.reset();
  walkable_mesh_.reset();
  Unload();
  scale_ = {1, 1, 1};
  last_position_ = {};
  rotation_set_ = false;
}

// --- Each frame ---

void PxEntity::Update(float seconds) {
  // Taken before the animations run, since they can move the entity, and stored only at the end.
  // HasMoved then covers the moves made in this update and after it.
  const Vector3 position = MeshObject::GetPosition();
  animations.Update(seconds);
  joints.Update(seconds);
  materials.Update(seconds);
  PxObject::Update(seconds);
  is_shadow_outdated_ = true;
  if (shadow_) {
    if (scene_) SetMainLight(scene_->main_light());
    if (!shadow_->keep_fresh) shadow_->UpdateFrame(*this, true);
  }
  last_position_ = position;
}

void PxEntity::Render() {
  const int level = GetLodLevel();
  if (shadow_ && shadow_->enabled && level < 2 && lighting()) {
    if (shadow_->keep_fresh) shadow_->UpdateFrame(*this, true);
    // The scene may be drawn several times, for reflections.
    if (shadow_->keep_fresh && shadow_->IsInView(*lighting()) &&
        (std::exchange(is_shadow_outdated_, false) || shadow_->LacksOutline())) {
      UpdateShadow();
    }
    shadow_->Draw(*lighting());
  }
  if (render_child_first) RenderAttachments();
  // From level 1 on, an opaque entity that looks like its copies is only registered here under its
  // clump and state key, not drawn.
  if (level == 0 || IsTransparent() || !LooksLikeItsCopies()) {
    RenderMesh();
  } else if (!is_empty()) {
    ClumpRegistry::Get().Register(clump(), GetStateKey(), this);
  }
  if (!render_child_first) RenderAttachments();
}

void PxEntity::OverrideMaterials(MaterialSpan shown) const {
  materials.ApplyTo(shown, /*with_offsets=*/!has_uv_anim());
}

bool PxEntity::LooksLikeItsCopies() const {
  return !has_own_look_ && materials.IsEmpty() && !has_uv_anim() && !light_map() &&
         !settings().receives_shadow && !settings().depth_bias &&
         Rgb(settings().color) == Vector3{1, 1, 1};
}

void PxEntity::RenderMesh() {
  // The fading is meant for this one draw. Without the restore, the opacity would shrink with each
  // frame: 0.3, 0.09, 0.027.
  const MeshSettings usual = settings();
  if (hides_focus_) {
    settings().color.a *= kSeeThroughOpacity;
    settings().no_depth_write = true;
  }
  SetUVAnimTime(materials.time());
  MeshObject::Render();
  settings() = usual;
}

void PxEntity::RenderAttachments() {
  joints.Render();
  PxObject::Render();
}

bool PxEntity::IsTransparent() const {
  return !is_camera_opaque_ &&
         (NeedsAlphaSort() || hides_focus_ || PxObject::IsTransparent() || joints.IsTransparent());
}

// For a sphere of radius 10 whose centre is 100 deep in the view, this is the point at depth 110.
// An empty mesh has no sphere and gives its position.
Vector3 PxEntity::GetFarSide(const ViewCamera& camera) const {
  if (is_empty()) return MeshObject::GetPosition();
  const BoundingSphere sphere = GetWorldBoundingSphere();
  return sphere.center + camera.world_matrix().row(2) * sphere.radius;
}

float PxEntity::GetSortDepth() const {
  const ViewCamera* camera = ViewCamera::Current();
  if (!camera) return 0;
  const float depth = camera->GetDepth(GetFarSide(*camera));
  if (!is_empty()) return depth;
  return std::max(depth, child_group() ? child_group()->GetSortDepth() : 0);
}

void PxEntity::EnableLod(bool enable) {
  if (!enable) {
    lod_distance_ = 0;
  } else if (lod_distance_ == 0 && scene_) {
    // A view test distance of 3000 gives 1000: level 0 lies below 1000, level 1 below 2000 and
    // level 2 beyond. Without a scene the call has no effect.
    lod_distance_ = scene_->partition_view_test_distance / 3;
  }
}

int PxEntity::GetLodLevel() const {
  const ViewCamera* camera = ViewCamera::Current();
  if (lod_distance_ == 0 || !camera || !scene_) return 0;
  const float distance = camera->view_matrix().TransformPoint(GetFarSide(*camera)).z;
  return distance < lod_distance_ ? 0 : distance < 2 * lod_distance_ ? 1 : 2;
}

ResourceStats PxEntity::GetResourceStats() const {
  ResourceStats stats = PxObject::GetResourceStats();
  stats += clump().GetResourceStats();
  if (blocking_mesh_) stats += blocking_mesh_->clump().GetResourceStats();
  if (walkable_mesh_) stats += walkable_mesh_->clump().GetResourceStats();
  if (shadow_) stats += shadow_->GetResourceStats();
  stats.other_bytes += animations.GetResourceStats();
  for (const RefPtr<PxJoint>& joint : joints.all()) stats += joint->GetResourceStats();
  return stats;
}

// --- Scene ---

void PxEntity::SetScene(WorldBase* world) {
  if (world != lighting()) {
    // Leaves the world that lighting() names now. By the end of the block SetLighting has changed
    // it, so the meshes join the new one.
    const OutsideWorld outside(*this);
    SetLighting(world);
    SetMainLight(nullptr);
    nav_cell = nullptr;
  }
  joints.SetScene(world);
  PxObject::SetScene(world);
}

void PxEntity::JoinWorld() {
  WorldBase* world = lighting();
  if (!world) return;
  if (camera_collidable && !is_empty()) {
    // Asks the base class, because this class's own IsTransparent answers false as soon as the
    // flag is set.
    is_camera_opaque_ = !PxObject::IsTransparent();
    clump().BuildCollisionWorlds(kCollisionWorldTriangles, /*force=*/false);
    world->receiver_tree().AddClump(clump());
  }
  if (blocking_mesh_) world->obstacle_tree().AddClump(blocking_mesh_->clump());
  if (walkable_mesh_) world->floor_tree().AddClump(walkable_mesh_->clump());
}

void PxEntity::LeaveWorld() {
  WorldBase* world = lighting();
  if (!world) return;
  // Doesn't look at camera_collidable, which may have been switched since the mesh was listed. The
  // clump may thus not be in the tree at all.
  world->receiver_tree().RemoveClump(clump());
  if (blocking_mesh_) world->obstacle_tree().RemoveClump(blocking_mesh_->clump());
  if (walkable_mesh_) world->floor_tree().RemoveClump(walkable_mesh_->clump());
}

// --- Place ---

void PxEntity::SetWorldMatrix(const Matrix& world) {
  SetTransform(world);
  // The member scale_ isn't derived from the matrix, so its axes should already hold that scale,
  // as those from Upright do.
  DeriveLocalMatrix(world);
}

void PxEntity::SetPosition(Vector3 position) {
  MeshObject::SetPosition(ToWorld(position));
  local_.set_translation(position);
}

void PxEntity::MoveLocal(Vector3 offset) {
  MeshObject::MoveLocal(offset);
  local_.PreTranslate(offset);
}

// A rotation replaces the axes, and with them the scale that they held.
void PxEntity::SetRotation(const Quaternion& rotation) {
  // The new axes have a length of 1, so scale_ must say so too. For a scale of 2, SetScale would
  // otherwise multiply them by 2 / 2 and the scale would be lost.
  const Vector3 scale = std::exchange(scale_, {1, 1, 1});
  PxObject::SetRotation(rotation);
  SetScale(scale);
}

void PxEntity::SetScale(Vector3 scale) {
  for (int axis = 0; axis < 3; ++axis) {
    if (!(scale[axis] > 0)) continue;
    local_.set_row(axis, local_.row(axis) * (scale[axis] / scale_[axis]));
    scale_[axis] = scale[axis];
  }
  SetTransform(ToWorld(local_));
}

// The direction must be level and of length 1, or it would stretch the axes beyond the scale.
Matrix PxEntity::Upright(Vector3 forward, Vector3 position) const {
  const Vector3 up{0, 1, 0};
  return Matrix::FromRows(Cross(up, forward) * scale_.x, up * scale_.y, forward * scale_.z,
                          position);
}

void PxEntity::SetDirection(float degrees) {
  if (rotation_set_) return;
  const float angle = ToRadians(degrees);
  local_ = Upright({-std::sin(angle), 0, std::cos(angle)}, local_.translation());
  SetTransform(ToWorld(local_));
}

float PxEntity::GetDirection() const {
  // Undoes SetDirection, whose axes have z parts of sin and cos of the angle. They are normalized
  // first, as unequal scales would bend the result. For 270 degrees atan2 gives -90, and the last
  // step adds 360.
  const float degrees =
      ToDegrees(std::atan2(Normalize(local_.row(0)).z, Normalize(local_.row(2)).z));
  return degrees < 0 ? degrees + 360 : degrees;
}

void PxEntity::FaceTowards(Vector3 point) {
  const Vector3 position = MeshObject::GetPosition();
  const Vector3 forward = Normalize({point.x - position.x, 0, point.z - position.z});
  if (!rotation_set_ && forward != Vector3()) SetWorldMatrix(Upright(forward, position));
}

bool PxEntity::AlignUpAxis(Vector3 normal) {
  Matrix world = GetTransform();
  const Vector3 from = Normalize(world.row(1));
  const Vector3 to = Normalize(normal);
  const Vector3 axis = Normalize(Cross(from, to));
  // There is no axis to turn about when the two directions are equal, nor when they are exactly
  // opposite.
  if (axis == Vector3()) return false;
  // Rounding can push the product just above 1, where acos gives no number.
  const float angle = ToDegrees(std::acos(std::clamp(Dot(from, to), -1.f, 1.f)));
  const Quaternion turn = Quaternion::FromAxisAngle(axis, angle);
  world.set_row(0, turn.Rotate(world.row(0)));
  world.set_row(1, to * Length(world.row(1)));
  world.set_row(2, turn.Rotate(world.row(2)));
  // The tilt goes into the world transform alone. A later SetScale or SetDirection builds that
  // from local_ again and drops the tilt.
  SetTransform(world);
  return true;
}

void PxEntity::RevertPosition() {
  Matrix world = GetTransform();
  world.set_translation(last_position_);
  SetWorldMatrix(world);
}

void PxEntity::OnMoved() {
  transform_changed_ = true;
  // The helper meshes have transforms of their own, and follow even without a world, so that they
  // are in place when the entity joins one.
  if (blocking_mesh_) blocking_mesh_->SetTransform(GetTransform());
  if (walkable_mesh_) walkable_mesh_->SetTransform(GetTransform());
  WorldBase* world = lighting();
  if (!world) return;
  if (camera_collidable) world->receiver_tree().MarkMoved();
  if (blocking_mesh_) world->obstacle_tree().MarkMoved();
  if (walkable_mesh_) world->floor_tree().MarkMoved();
}

void PxEntity::OnReshaped() {
  MeshObject::OnReshaped();
  // Only the visible mesh changes its shape, so the trees with the helper meshes aren't concerned.
  if (camera_collidable && lighting()) lighting()->receiver_tree().MarkMoved();
}

// --- Picking and collision ---

float PxEntity::IntersectSegment(Vector3 from, Vector3 to, Triangle* hit) {
  float nearest = MeshObject::IntersectSegment(from, to, hit);
  ForEachChildEntity(*this, [&](PxEntity& child) {
    if (!child.selectable) return;
    // The child is tested in this entity's picking mode for the one call, then gets its own back.
    const bool own_way = std::exchange(child.settings().pick_triangles, settings().pick_triangles);
    Triangle triangle;
    // The mesh's version is called, not the entity's, so grandchildren aren't tested.
    const float distance = child.MeshObject::IntersectSegment(from, to, &triangle);
    child.settings().pick_triangles = own_way;
    if (distance >= nearest) return;
    nearest = distance;
    if (hit) *hit = triangle;
  });
  return nearest;
}

void PxEntity::SeeThroughTest(Vector3 from, Vector3 to) {
  // Set anew by each test, so the fading ends once the mesh is out of the way. What the camera
  // collides with is left out.
  hides_focus_ =
      see_through && !camera_collidable && MeshObject::IntersectSegment(from, to) < FLT_MAX;
  if (!see_through) return;
  ForEachChildEntity(*this, [&](PxEntity& child) { child.SeeThroughTest(from, to); });
}

bool PxEntity::LoadHelperMesh(std::unique_ptr<MeshObject>& mesh, const std::string& path) {
  auto loaded = std::make_unique<MeshObject>();
  if (!loaded->LoadClump(path)) return false;
  loaded->SetTransform(GetTransform());
  // Opened only after the file has loaded, and before the old mesh goes, so that its clump is
  // still there to be taken out of the tree.
  const OutsideWorld outside(*this);
  mesh = std::move(loaded);
  return true;
}

// --- Shadow ---

bool PxEntity::CreateShadow(int map_size) {
  auto shadow = std::make_unique<DxShadow>();
  if (!shadow->Create(map_size)) return false;
  shadow_ = std::move(shadow);
  return true;
}

void PxEntity::SetMainLight(LightSource* light) {
  if (shadow_) shadow_->SetLight(light);
}

bool PxEntity::UpdateShadow() {
  if (!shadow_) return false;
  shadow_->UpdateFrame(*this, true);
  // The map is ended only if it was begun. The result is true even when it wasn't, as it just
  // tells that there is a shadow.
  if (shadow_->BeginShadowMap()) {
    shadow_->RenderCaster(*this);
    shadow_->EndShadowMap();
  }
  shadow_->Blur();
  return true;
}

}  // namespace quorli
