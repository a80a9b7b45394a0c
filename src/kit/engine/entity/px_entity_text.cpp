// The text form of PxEntity.

#include "kit/base/files/file_system.h"
#include "kit/engine/entity/dx_shadow.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

// An empty path writes no element, so an entity that lacks one of its files simply leaves that
// element out.
void WriteFileName(DocNode& node, std::string_view element, const std::string& path) {
  if (!path.empty()) node.WriteField(element, MakeWorkingRelativePath(path));
}

}  // namespace

// Tries the path as a mesh file first, and only when LoadMesh fails as the text form. Clear comes
// before both attempts, so the earlier contents don't survive even when both fail.
bool PxEntity::LoadFromText(const std::string& path) {
  Clear();
  return LoadMesh(path, {}) || PxObject::LoadFromText(path);
}

bool PxEntity::LoadMesh(const std::string& mesh_file, const std::string& uv_anim_file) {
  const OutsideWorld outside(*this);
  if (!LoadClump(mesh_file, uv_anim_file)) return false;
  // The root matrix of the mesh becomes the entity's local placement, and the lengths of its axis
  // rows become scale_. An axis of length 0 counts as scale 1, which also keeps the division by
  // scale_.y below valid.
  const Matrix& root = GetTransform();
  for (int axis = 0; axis < 3; ++axis) {
    const float length = Length(root.row(axis));
    scale_[axis] = length > 0 ? length : 1;
  }
  last_position_ = root.translation();
  // A tilted mesh can't be described by a direction.
  constexpr float kLeastUpright = 0.9f;
  // Dividing by the scale leaves the cosine of the tilt: 1 for an upright mesh, 0.9 at about 26
  // degrees. Beyond that, rotation_set_ makes WriteProperties leave Direction out.
  if (root.m[1][1] / scale_.y < kLeastUpright) rotation_set_ = true;
  local_ = root;
  SetTransform(ToWorld(local_));
  return true;
}

// The mesh files have to come before the joints: a joint that is read at once derives its matrix
// from a bone of this entity.
bool PxEntity::SerializeCommon(TextForm form) {
  PxObject::SerializeCommon(form);
  SerializeMeshFiles(form);
  SerializeSwitches(form);
  if (const auto child = form.Child("AnimationSet", animations.GetCount() > 0)) {
    animations.Serialize(*child);
  }
  if (const auto child = form.Child("JointSet", joints.Count() > 0)) joints.Serialize(*child);
  if (const auto child = form.Child("MaterialSet", !materials.IsEmpty())) {
    materials.Serialize(*child);
  }
  SerializeShadow(form);
  if (form.saving()) {
    if (blocking_mesh_) WriteFileName(form.output(), "BlockingMesh", blocking_mesh_->clump_file());
    if (walkable_mesh_) WriteFileName(form.output(), "WalkableMesh", walkable_mesh_->clump_file());
  }
  if (std::string path; form.Read("BlockingMesh", path)) SetBlockingMesh(path);
  if (std::string path; form.Read("WalkableMesh", path)) SetWalkableMesh(path);
  return true;
}

void PxEntity::SerializeMeshFiles(TextForm form) {
  if (form.saving()) {
    if (is_empty()) return;
    WriteFileName(form.output(), "P2M", clump_file());
    WriteFileName(form.output(), "P2U", uv_anim_file());
    return;
  }
  std::string mesh_file;
  std::string uv_anim_file;
  form.Read("P2M", mesh_file);
  form.Read("P2U", uv_anim_file);
  // Without P2M nothing is loaded, even when P2U is given. A mesh that fails to load doesn't stop
  // the reading of the rest.
  if (!mesh_file.empty()) LoadMesh(mesh_file, uv_anim_file);
}

void PxEntity::SerializeSwitches(TextForm form) {
  MeshSettings& mesh = settings();
  form.Field("SeeThrough", see_through);
  form.Field("Highlight", mesh.additive);
  form.Field("NoZWritting", mesh.no_depth_write);
  form.Field("EnableViewTest", mesh.use_bounds);
  form.Field("TrianglePickTest", mesh.pick_triangles);
  form.Field("AlphaTestThreshold", mesh.alpha_test_level);
  form.Field("SolveZFighting", mesh.depth_bias);
  form.Field("Collidable", collidable);
  if (form.Field("CameraCollidable", camera_collidable)) {
    LeaveWorld();
    JoinWorld();
  }
  form.Field("RenderChildFirst", render_child_first);
  form.Field("AlignToGround", align_to_ground);
  form.Field("ShadowCaster", casts_shadow);
  form.Field("ShadowReceiver", mesh.receives_shadow);
  // This must follow the reading of EnableViewTest, which it overrides: a camera-collidable entity
  // uses its bounds whatever the text says. Saving leaves the setting alone.
  if (camera_collidable && !form.saving()) mesh.use_bounds = true;
}

void PxEntity::SerializeShadow(TextForm form) {
  const auto child = form.Child("Shadow", shadow_ != nullptr);
  if (!child) return;
  if (form.saving()) {
    shadow_->Serialize(*child);
  } else if (auto shadow = std::make_unique<DxShadow>(); shadow->Serialize(*child)) {
    shadow_ = std::move(shadow);
  }
}

void PxEntity::SerializeProperties(TextForm form) {
  PxObject::SerializeProperties(form);
  if (form.saving()) {
    WriteProperties(form.output());
  } else {
    ReadProperties(form);
  }
}

void PxEntity::WriteProperties(DocNode& node) const {
  node.WriteField("Position", GetPosition());
  node.WriteField("Scale", scale_);
  node.WriteField("Opacity", settings().color.a);
  node.WriteField("Walkable", walkable);
  node.WriteField("Selectable", selectable);
  if (light_map()) node.WriteField("LightmapName", light_map()->name());
  if (!rotation_set_) node.WriteField("Direction", GetDirection());
}

// An element that is absent leaves its property as it was. CurrentAnim, AnimPlaySpeed,
// ClampAnimTime and MaterialColor are accepted here although WriteProperties doesn't write them.
void PxEntity::ReadProperties(TextForm form) {
  Color& color = settings().color;
  if (std::string texture; form.Read("LightmapName", texture)) LoadLightMap(texture);
  if (float degrees = 0; form.Read("Direction", degrees)) SetDirection(degrees);
  if (Vector3 scale; form.Read("Scale", scale)) {
    // A zero Y or Z takes the X scale, so a single number scales evenly: 2 0 0 becomes 2 2 2, and
    // 2 0 3 becomes 2 2 3.
    SetScale({scale.x, scale.y != 0 ? scale.y : scale.x, scale.z != 0 ? scale.z : scale.x});
  }
  if (Vector3 position; form.Read("Position", position)) SetPosition(position);
  form.Read("Opacity", color.a);
  if (form.Read("Walkable", walkable) && !walkable) nav_cell = nullptr;
  form.Read("Selectable", selectable);
  // Play comes before the speed and the clamp, so that these act on the animation just started.
  if (std::string animation; form.Read("CurrentAnim", animation)) animations.Play(animation);
  form.Read("AnimPlaySpeed", animations.play_speed);
  if (float seconds = 0; form.Read("ClampAnimTime", seconds)) animations.ClampAnimTime(seconds);
  // MaterialColor carries no alpha. The current one is kept, which is the new Opacity if that was
  // read above.
  if (Vector3 rgb = Rgb(color); form.Read("MaterialColor", rgb)) color = ToColor(rgb, color.a);
}

void PxEntity::LoadLightMap(const std::string& texture_name) {
  // The scope makes the light map folder the place to look for the texture until this method
  // returns. A texture without a device texture is dropped, and the present light map stays.
  const TextureFolderScope folder(GetLightmapPath(), TextureFolderScope::Mode::kReplace);
  RefPtr<DcTexture> texture = LoadTexture(texture_name);
  if (texture && texture->device_texture()) SetLightMap(std::move(texture));
}

}  // namespace quorli
