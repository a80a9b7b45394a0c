/*
 * Places a clump in the world, draws it, animates it and answers questions about its shape.
 * Loading, building, copying and unloading all pass through Adopt, which installs the new clump
 * and resets what was derived from the last one. The bounds are cached in object space: moving
 * keeps them, while a new pose or morph drops them. Drawing works on a fresh copy of the materials
 * each time, so the object's settings never alter the stored ones.
 */
#include "kit/engine/mesh/mesh_object.h"

#include <algorithm>
#include <cstdio>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/mesh/anim_serializers.h"
#include "kit/engine/mesh/mesh_serializer.h"
#include "kit/engine/world/world_base.h"

namespace quorli {
namespace {

constexpr float kDepthBias = -1.f / 65536;

bool HasTranslucentVertex(const DcGeometry* geometry) {
  if (!geometry || !geometry->mesh()) return false;
  return std::ranges::any_of(
      GatherStrided<PackedColor>(geometry->mesh()->vertex_buffer(), VertexUsage::kColor),
      [](PackedColor color) { return color < 0xFF000000; });
}

// Gives every triangle corners of its own.
TriangleMesh Flatten(const TriangleMesh& mesh) {
  // Shared corners would get averaged normals. With three points of its own, each triangle keeps
  // one normal across its face; the second triangle, for example, gets points 3, 4 and 5.
  TriangleMesh flat;
  for (const TriangleIndices& corners : mesh.triangles) {
    const uint32_t first = flat.positions.size();
    flat.triangles.push_back({first, first + 1, first + 2});
    for (const uint32_t vertex : corners) flat.positions.push_back(mesh.positions[vertex]);
  }
  return flat;
}

Vector3 ProjectPoint(Vector3 point) {
  const ViewCamera* camera = ViewCamera::Current();
  // Without a current camera the point comes back unprojected, still in world space.
  return camera ? camera->WorldToScreen(point) : point;
}

}  // namespace

bool MeshObject::LoadClump(const std::string& clump_file, const std::string& uv_anim_file) {
  // The former clump goes first, so after a failed load the object is empty and doesn't show the
  // old mesh.
  Unload();
  if (clump_file.empty()) return false;
  auto clump = std::make_unique<Clump>();
  {
    const FileDirectoryScope scope(clump_file);
    // The full name is put together while the scope is alive, as it needs the file's directory.
    // The block then ends the scope before LoadUVAnim opens one for its own path.
    clump_file_ = GetWorkingDirectory() + scope.file_name();
    if (!DcMeshSerializer(*clump).LoadFile(scope.file_name())) {
      DebugLog("Load clump failed. FileName: %s", clump_file_.c_str());
      return false;
    }
  }
  Adopt(std::move(clump));
  // This reads the adopted materials and vertex colours, so it must follow Adopt. The answer is
  // kept, as going through all vertices for each frame would be slow.
  has_translucency_ = FindTranslucency();
  // The clump counts as loaded even if its UV animation fails.
  if (!uv_anim_file.empty()) LoadUVAnim(uv_anim_file);
  return true;
}

void MeshObject::LoadUVAnim(const std::string& file) {
  const FileDirectoryScope scope(file);
  uv_anim_file_ = GetWorkingDirectory() + scope.file_name();
  auto animation = MakeRef<UVAnim>();
  if (!DcUVAnimSerializer(*animation).LoadFile(scope.file_name())) {
    DebugLog("Load UVAnim failed. FileName: %s", scope.file_name().c_str());
    return;
  }
  uv_anim_ = std::move(animation);
  // The player gets a bare pointer; the reference in uv_anim_ is what keeps the animation alive.
  clump_->uv_player().SetAnimation(uv_anim_.get());
}

bool MeshObject::BuildFromTriangles(std::span<const Vector3> points,
                                    std::span<const uint32_t> indices, uint32_t packed_color,
                                    bool flat) {
  Unload();
  TriangleMesh mesh;
  mesh.positions.assign(points.begin(), points.end());
  // One or two indices left at the end are ignored, so seven indices make two triangles.
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    mesh.triangles.push_back({indices[i], indices[i + 1], indices[i + 2]});
  }
  // The check has to come before Flatten, which looks up points by index without testing the
  // range.
  if (!mesh.IsValid()) return false;
  if (flat) mesh = Flatten(mesh);
  mesh.ComputeNormals();
  RefPtr<DcGeometry> geometry = MakeGeometry(mesh);
  if (!geometry) return false;
  // The alpha of the given colour is ignored. The colour must be set before Adopt, which fills the
  // object's own materials from the clump.
  geometry->GetMaterial(0)->surface.diffuse = UnpackColor(packed_color).WithAlpha(1);
  auto clump = std::make_unique<Clump>();
  clump->AddAtomic(std::move(geometry), clump->root());
  Adopt(std::move(clump));
  return true;
}

bool MeshObject::SaveClump(const std::string& file) const {
  return !file.empty() && DcMeshSerializer(*clump_).SaveFile(file);
}

void MeshObject::CopyFrom(const MeshObject& other) {
  if (this == &other) return;
  Adopt(other.clump_->Clone());
  // Adopt has just filled the materials from the clump and cleared the flag, so both are
  // overwritten here with the other object's state.
  materials_ = CloneMaterials(other.materials_);
  has_own_look_ = other.has_own_look_;
  uv_anim_ = other.uv_anim_;
  clump_->uv_player().SetAnimation(uv_anim_.get());
  settings_ = other.settings_;
  light_map_ = other.light_map_;
  has_translucency_ = other.has_translucency_;
  is_empty_ = other.is_empty_;
  clump_file_ = other.clump_file_;
  uv_anim_file_ = other.uv_anim_file_;
}

void MeshObject::Unload() {
  // An empty clump takes the place of the old one, so clump_ is not null and other methods can
  // walk through it. Adopt marks the object as filled, so the flag has to be set after it.
  Adopt(std::make_unique<Clump>());
  is_empty_ = true;
  has_translucency_ = false;
  uv_anim_ = nullptr;
  light_map_ = nullptr;
  // Everything returns to its default except these three, which outlast a change of mesh.
  settings_ = {.use_bounds = settings_.use_bounds,
               .use_box_lights = settings_.use_box_lights,
               .receives_shadow = settings_.receives_shadow};
}

void MeshObject::Adopt(std::unique_ptr<Clump> clump) {
  clump_ = std::move(clump);
  // The world matrices are brought up to date before the skeletons are bound to the frames below.
  clump_->root().UpdateWorld();
  materials_ = clump_->CopyMaterials();
  has_own_look_ = false;
  OnReshaped();
  blend_player_a_ = blend_player_b_ = {};
  is_empty_ = false;
  is_lit_ = false;
  for (const auto& atomic : clump_->atomics()) {
    atomic->BindSkeleton(&clump_->root());
    atomic->EnableMorph();
    // One lit geometry is enough for the object to gather lights when it is drawn.
    is_lit_ |= atomic->geometry() && (atomic->geometry()->flags() & kGeometryLit);
  }
}

void MeshObject::OnReshaped() {
  // An empty bound means that it has to be computed again when next asked for.
  bounding_sphere_.Reset();
  bounding_box_.Reset();
}

bool MeshObject::FindTranslucency() const {
  return std::ranges::any_of(materials_, [](const auto& each) { return each->IsTranslucent(); }) ||
         std::ranges::any_of(clump_->atomics(), HasTranslucentVertex, &Atomic::geometry);
}

void MeshObject::SetTransform(const Matrix& transform) {
  // Only the root's local matrix is set; UpdateWorld carries the change down to the other frames.
  clump_->root().local = transform;
  clump_->root().UpdateWorld();
  OnMoved();
}

void MeshObject::SetPosition(Vector3 position) {
  Matrix transform = GetTransform();
  transform.set_translation(position);
  SetTransform(transform);
}

void MeshObject::MoveLocal(Vector3 offset) {
  Matrix transform = GetTransform();
  // The offset is applied before the present transform, so it follows the object's own axes and is
  // scaled with them.
  transform.PreTranslate(offset);
  SetTransform(transform);
}

void MeshObject::Rotate(Vector3 degrees) {
  Matrix transform = GetTransform();
  for (int axis = 0; axis < 3; ++axis) {
    if (degrees[axis] == 0) continue;
    // Multiplying from the left turns the object about its own axes, on top of its present
    // rotation, and leaves its position alone. The order x, y, z matters, as each turn is about an
    // axis that the earlier ones have moved.
    transform = Matrix::RotationAxis(kIdentityMatrix.row(axis), degrees[axis]) * transform;
  }
  SetTransform(transform);
}

void MeshObject::Scale(Vector3 scale) {
  Matrix transform = GetTransform();
  transform.PreScale(scale);
  SetTransform(transform);
}

void MeshObject::ComputeBoundingSphere() const {
  // Each atomic's sphere goes to world space through its frame and back through this inverse,
  // which leaves it relative to the object.
  const Matrix to_object = GetTransform().Inverse();
  bounding_sphere_.Reset();
  for (const auto& atomic : clump_->atomics()) {
    if (!atomic->frame()) continue;
    bounding_sphere_.Merge(
        TransformSphere(atomic->GetBoundingSphere(), atomic->frame()->world * to_object));
  }
  // With nothing to enclose, a sphere of no size is stored. An empty one would be taken as not
  // computed, and each call would start over.
  if (bounding_sphere_.IsEmpty()) bounding_sphere_ = {{}, 0};
}

void MeshObject::ComputeBoundingBox() const {
  const Matrix to_object = GetTransform().Inverse();
  bounding_box_.Reset();
  for (const auto& atomic : clump_->atomics()) {
    if (!atomic->frame()) continue;
    bounding_box_.Merge(TransformBox(atomic->GetBoundingBox(), atomic->frame()->world * to_object));
  }
  if (bounding_box_.IsEmpty()) bounding_box_ = {{}, {}};
}

BoundingSphere MeshObject::GetBoundingSphere() const {
  if (bounding_sphere_.IsEmpty()) ComputeBoundingSphere();
  return bounding_sphere_;
}

BoundingBox MeshObject::GetBoundingBox() const {
  if (bounding_box_.IsEmpty()) ComputeBoundingBox();
  return bounding_box_;
}

BoundingSphere MeshObject::GetWorldBoundingSphere() const {
  return TransformSphere(GetBoundingSphere(), GetTransform());
}

BoundingBox MeshObject::GetWorldBoundingBox() const {
  // The result is a box along the world axes round the transformed one, so for a turned object it
  // can be larger than the mesh needs.
  return TransformBox(GetBoundingBox(), GetTransform());
}

BoundingSphere MeshObject::ProjectPosition() const {
  const BoundingSphere sphere = GetWorldBoundingSphere();
  // Only the centre is projected; the radius stays in world units.
  return {ProjectPoint(sphere.center), sphere.radius};
}

BoundingBox MeshObject::ProjectBoundingBox() const {
  const BoundingBox box = GetWorldBoundingBox();
  // The two corners are projected one by one and not sorted again, so the first need not have the
  // smaller coordinates.
  return {ProjectPoint(box.min), ProjectPoint(box.max)};
}

void MeshObject::ApplyWorldLights() const {
  const auto [center, radius] = GetWorldBoundingSphere();
  LightSet lights{};
  // Box lights are looked up for the centre alone, with a radius of 0. If they are switched off or
  // none is found, the general lights within the whole sphere take their place.
  if (!settings_.use_box_lights ||
      lighting_->light_box_tree().GatherLights(center, 0, lights) == 0) {
    lights = lighting_->GatherLights(center, radius);
  }
  ApplyLights(lights);
}

void MeshObject::ApplySettings(RenderMaterial& material) const {
  material.color = settings_.color;
  // The stricter of the two tests wins: at full opacity a level of 0.5 gives 127, and a material
  // that asks for 200 keeps 200.
  material.alpha_ref = std::max(ToAlphaRef(settings_.alpha_test_level), material.alpha_ref);
  // The setting can turn depth writing off but never on for a material that has it off.
  material.depth_write &= !settings_.no_depth_write;
  material.receives_shadow = settings_.receives_shadow;
  if (light_map_ && material.GetKind() == MaterialKind::kLightMap) {
    static_cast<LightMapMaterial&>(material).SetLightMap(light_map_);
  }
}

OwnedMaterials MeshObject::GetShownMaterials() const {
  OwnedMaterials shown = CloneMaterials(materials_);
  // The overrides come before the settings, so the object's colour, alpha test and shadow choice
  // have the last word over them.
  OverrideMaterials(shown);
  for (const auto& material : shown) ApplySettings(*material);
  clump_->ApplyUVPoses(shown);
  return shown;
}

OwnedMaterials MeshObject::PrepareRender() const {
  if (is_lit_ && lighting_) ApplyWorldLights();
  // A clump without materials would pass on none of the settings, so a plain material carries them
  // to the device.
  if (materials_.empty()) {
    RenderMaterial plain;
    ApplySettings(plain);
    plain.Apply();
  }

  DxDevice& device = GetDxDevice();
  const bool blends = settings_.additive || GetOpacity() < 1 || has_translucency_;
  device.SetRenderState(RenderState::kAlphaBlend, blends);
  if (blends) {
    device.SetBlendFunc(BlendFactor::kSrcAlpha,
                        settings_.additive ? BlendFactor::kOne : BlendFactor::kInvSrcAlpha);
  }
  // Fog would add its own colour once more for each additive surface. Render puts the old fog
  // state back.
  if (settings_.additive) device.SetRenderState(RenderState::kFog, false);
  return GetShownMaterials();
}

void MeshObject::Render() {
  if (is_empty_ || !IsVisible()) return;
  DxDevice& device = GetDxDevice();
  // This must be read before PrepareRender, which may switch fog off.
  const bool had_fog = device.GetRenderState(RenderState::kFog);
  const OwnedMaterials shown = PrepareRender();
  if (settings_.depth_bias) device.SetDepthBias(0, kDepthBias);
  clump_->Render(shown);
  if (settings_.depth_bias) device.SetDepthBias(0, 0);
  // These states are left as the next object expects them. Blending isn't among them, since
  // PrepareRender sets it on every draw.
  device.SetRenderState(RenderState::kDepthWrite, true);
  device.SetRenderState(RenderState::kAlphaTest, false);
  device.SetRenderState(RenderState::kSpecular, false);
  device.SetRenderState(RenderState::kFog, had_fog);
}

bool MeshObject::IsVisible() const {
  const ViewCamera* camera = ViewCamera::Current();
  // The object's position is tried first, as a single point, which often saves the walk through
  // the atomics.
  if (!settings_.use_bounds || !camera || camera->IsSphereVisible(GetTransform().translation(), 0))
    return true;
  return std::ranges::any_of(clump_->atomics(), [&](const auto& atomic) {
    const BoundingSphere sphere = atomic->GetWorldBoundingSphere();
    return !sphere.IsEmpty() && camera->IsSphereVisible(sphere.center, sphere.radius);
  });
}

bool MeshObject::NeedsAlphaSort() const {
  // Translucent texels with an alpha test are cut out and need no sorting, unlike a faded or
  // additive object.
  return !is_empty_ && (GetOpacity() < 1 || settings_.additive ||
                        (has_translucency_ && settings_.alpha_test_level == 0));
}

bool MeshObject::IsOccludedBy(MeshObject& other) const {
  const ViewCamera* camera = ViewCamera::Current();
  if (!camera) return false;
  const BoundingSphere a = GetWorldBoundingSphere();
  const BoundingSphere b = other.GetWorldBoundingSphere();
  // The other object may be nearer, or farther by no more than the radii allow: at distances 10
  // and 10.3 the squares differ by 6.09, and radii of 2 and 2 allow 8. Only then is the costlier
  // segment from the eye tested.
  return a.radius * a.radius + b.radius * b.radius >
             LengthSquared(b.center - camera->eye) - LengthSquared(a.center - camera->eye) &&
         other.IntersectSegment(camera->eye, a.center) < kNoHit;
}

std::string MeshObject::GetStateKey() const {
  // The low byte holds the alpha reference and the flags sit above it. A level of 0.5 at full
  // opacity, with translucency and no depth write, gives 0x37F and the suffix "-037F".
  int state = ToAlphaRef(settings_.alpha_test_level);
  if (GetOpacity() < 1 || has_translucency_) state |= 0x100;
  if (settings_.no_depth_write) state |= 0x200;
  char suffix[8];
  std::snprintf(suffix, sizeof suffix, "-%04X", state);
  return clump_file_ + suffix;
}

float MeshObject::IntersectSegment(Vector3 from, Vector3 to, Triangle* hit) {
  if (from == to) return kNoHit;
  NearestHit nearest{from, to};
  for (const auto& atomic : clump_->atomics()) {
    const BoundingSphere sphere = atomic->GetWorldBoundingSphere();
    float distance = 0;
    const bool hits_sphere = !sphere.IsEmpty() && sphere.IntersectsSegment(from, to, &distance);
    if (!settings_.pick_triangles) {
      // Without triangle picking the sphere itself is the target. The distance is raised to 0 for
      // a segment that starts inside it.
      if (hits_sphere) nearest.Offer(std::max(distance, 0.f), {});
    } else if (hits_sphere || !settings_.use_bounds) {
      const SkeletonInstance* skeleton = atomic->skeleton();
      Triangle triangle;
      distance =
          skeleton && !skeleton->bone_matrices().empty()
              ? atomic->IntersectSegmentSkinned(skeleton->bone_matrices(), from, to, &triangle)
              : atomic->IntersectSegment(from, to, &triangle);
      nearest.Offer(distance, triangle);
    }
  }
  // A triangle is handed out only when triangles were tested, as a sphere hit has none.
  return nearest.Report(settings_.pick_triangles ? hit : nullptr);
}

float MeshObject::PickScreen(int x, int y) {
  const ViewCamera* camera = ViewCamera::Current();
  if (!camera) return kNoHit;
  const ViewCamera::Ray ray = camera->ScreenToRay(x, y);
  return IntersectSegment(ray.near_point, ray.far_point);
}

bool MeshObject::Evaluate(SkeletonAnimResource& clip, SkeletonAnimPlayer& player) {
  SkeletonAnim* animation = clip.Get();
  if (!animation) return false;
  // The animation must be bound to this skeleton before the player samples it. Callers make sure
  // that there is a skeleton.
  animation->EnsureBound(*skeleton());
  player.SetAnimation(animation);
  player.SetTime(clip.time(), false);
  return true;
}

bool MeshObject::PlayAnimation(SkeletonAnimResource& clip) {
  if (const UVAnim* animation = clip.GetUVAnim()) {
    clump_->uv_player().SetAnimation(animation);
    clump_->uv_player().SetTime(clip.time(), false);
    // The result tells whether the skeleton was posed, so a UV clip gives false although it has
    // been applied.
    return false;
  }
  if (!HasSkeleton() || !Evaluate(clip, skeleton()->player())) return false;
  skeleton()->UpdateMatrices();
  OnReshaped();
  return true;
}

bool MeshObject::BlendAnimations(SkeletonAnimResource& base, SkeletonAnimResource* layer) {
  if (!HasSkeleton() || !base.Get()) return false;
  // If there is no layer, or it has no skeleton animation, the base plays alone.
  if (!layer || !Evaluate(*layer, blend_player_b_)) return PlayAnimation(base);
  Evaluate(base, blend_player_a_);
  skeleton()->player().Add(blend_player_a_, blend_player_b_);
  // The new pose takes effect only once the matrices are updated, and the bounds of the old pose
  // are then out of date.
  skeleton()->UpdateMatrices();
  OnReshaped();
  return true;
}

bool MeshObject::CrossfadeAnimations(SkeletonAnimResource& from, SkeletonAnimResource& to,
                                     float weight) {
  // Both clips are needed. If either has no animation, the skeleton keeps its present pose.
  if (!HasSkeleton() || !Evaluate(from, blend_player_a_) || !Evaluate(to, blend_player_b_)) {
    return false;
  }
  skeleton()->player().Blend(blend_player_a_, blend_player_b_, weight);
  skeleton()->UpdateMatrices();
  OnReshaped();
  return true;
}

bool MeshObject::SetUVAnimTime(float time) {
  if (uv_anim_) clump_->uv_player().SetTime(time, true);
  return has_uv_anim();
}

void MeshObject::SetMorphFrame(float frame) {
  for (const auto& atomic : clump_->atomics()) {
    AtomicMorphState* state = atomic->morph_state();
    const int count = state ? atomic->geometry()->morph_target_count() : 0;
    // Written as a negation, the test also turns away a frame that is not a number. Such atomics
    // keep their state.
    if (!state || !(frame > -1 && frame < count)) continue;
    // The whole part picks the target and the rest is the blend: 2.25 gives targets 2 and 3 with
    // 0.25. Past the last target there is nothing to blend with, so of four targets 3.5 shows just
    // the last.
    const int target = frame;
    *state = target + 1 < count ? AtomicMorphState{target, target + 1, frame - target}
                                : AtomicMorphState{target, target, 0};
  }
  OnReshaped();
}

void MeshObject::SetMorphTargets(int a, int b, float blend) {
  for (const auto& atomic : clump_->atomics()) {
    AtomicMorphState* state = atomic->morph_state();
    // An atomic that lacks either target keeps its state, while the others change.
    if (state && atomic->geometry()->GetMorphTarget(a) && atomic->geometry()->GetMorphTarget(b)) {
      *state = {a, b, blend};
    }
  }
  OnReshaped();
}

int MeshObject::GetMorphTargetCount() const {
  Atomic* last = GetLastAtomic();
  return last && last->morph_state() ? last->geometry()->morph_target_count() : 0;
}

SkeletonInstance* MeshObject::skeleton() const {
  return GetLastAtomic() ? GetLastAtomic()->skeleton() : nullptr;
}

int MeshObject::GetBoneCount() const { return skeleton() ? skeleton()->frames().size() : 0; }

const Matrix& MeshObject::GetBoneMatrix(int index) const {
  const Frame* frame = skeleton() ? skeleton()->GetFrame(index) : nullptr;
  // An unknown bone gives the object's own transform, so the caller always gets a usable matrix.
  return frame ? frame->world : GetTransform();
}

const Matrix& MeshObject::GetBoneMatrix(std::string_view name) const {
  return GetBoneMatrix(skeleton() ? skeleton()->FindFrameIndex(name) : -1);
}

Vector3 MeshObject::GetSkeletonCentre() const {
  if (!HasSkeleton()) return GetTransform().translation();
  Vector3 sum;
  for (const Frame* frame : skeleton()->frames()) sum += frame->world.translation();
  // The mean of the bones' world positions, so there must be at least one bone.
  return sum / GetBoneCount();
}

int MeshObject::Count(CountOf count_of) const {
  int count = 0;
  for (const auto& atomic : clump_->atomics()) {
    if (atomic->geometry()) count += (atomic->geometry()->*count_of)();
  }
  return count;
}

const Atomic* MeshObject::Find(CountOf count_of, int& index) const {
  for (const auto& atomic : clump_->atomics()) {
    const int count = atomic->geometry() ? (atomic->geometry()->*count_of)() : 0;
    // On success the index has become local to the atomic: with 10 and 20 triangles, 14 ends as 4
    // in the second. A negative index matches nothing.
    if (index >= 0 && index < count) return atomic.get();
    if (index >= 0) index -= count;
  }
  return nullptr;
}

bool MeshObject::GetTriangle(int index, TriangleIndices& vertices, int& material) const {
  const Atomic* atomic = Find(&DcGeometry::triangle_count, index);
  if (!atomic) return false;
  atomic->geometry()->GetTriangle(index, vertices);
  atomic->geometry()->GetTriangleMaterial(index, material);
  // The atomic's own numbers become numbers for the whole object by adding the counts of those
  // before it. After one with 8 vertices and 2 materials, corner 3 becomes 11 and material 0
  // becomes 2.
  for (const auto& earlier : clump_->atomics()) {
    if (earlier.get() == atomic) break;
    if (!earlier->geometry()) continue;
    for (uint32_t& vertex : vertices) vertex += earlier->geometry()->vertex_count();
    material += earlier->geometry()->materials().size();
  }
  return true;
}

bool MeshObject::GetVertexPosition(int index, Vector3& position) const {
  const Atomic* atomic = Find(&DcGeometry::vertex_count, index);
  if (!atomic || !atomic->frame()) return false;
  // The position comes from the mesh buffer and is placed by the atomic's frame; no bones are
  // applied here.
  position = atomic->frame()->world.TransformPoint(atomic->geometry()->mesh()->GetPosition(index));
  return true;
}

bool MeshObject::GetVertexNormal(int index, Vector3& normal) const {
  const Atomic* atomic = Find(&DcGeometry::vertex_count, index);
  if (!atomic || !atomic->frame()) return false;
  // Normals are taken from the first morph target, whatever morph is being shown, and a geometry
  // without them gives false.
  const std::span<const Vector3> normals = atomic->geometry()->GetMorphTarget(0)->GetNormals();
  if (normals.empty()) return false;
  normal = atomic->frame()->world.TransformNormal(normals[index]);
  return true;
}

}  // namespace quorli
