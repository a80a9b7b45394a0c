/*
 * Keeps a mesh in device buffers and edits it through copies that are filled on first access.
 * Changed triangles, colours and coordinates reach the buffers at Unlock, if Lock named that kind
 * of data; Unlock then refreshes the skinned mesh and, when the geometry is dirty, reorders the
 * triangles and drops their copies. The draw methods share one loop over the subsets and differ in
 * how they place the vertices. The remaining functions write moved vertices into another mesh, or
 * build a geometry from plain arrays through the same lock and unlock steps.
 */
#include "kit/engine/mesh/dc_geometry.h"

#include <algorithm>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/engine/device/dx_device.h"

namespace quorli {
namespace {

template <typename T>
bool EraseAfterFirst(std::vector<T>& list, size_t first, size_t count) {
  // The second test keeps the subtraction in the third from wrapping. In a list of 4, first 1 with
  // count 3 passes, and count 4 is refused with nothing erased.
  if (first == 0 || first > list.size() || count > list.size() - first) return false;
  list.erase(list.begin() + first, list.begin() + first + count);
  return true;
}

template <typename T>
void Free(std::vector<T>& list) {
  // Unlike clear(), this gives the memory back as well.
  list = std::vector<T>();
}

}  // namespace

bool DcGeometry::Create(size_t vertex_count, size_t triangle_count, uint32_t flags) {
  // The old contents go first, so a failed Create leaves an empty geometry, not the previous one.
  Destroy();
  auto mesh = MakeRef<MeshBuffer>();
  if (!mesh->Create(triangle_count, vertex_count, MakeVertexLayout(flags))) return false;
  mesh_ = std::move(mesh);
  flags_ = flags;
  AddMorphTargets(1);
  return true;
}

void DcGeometry::Destroy() {
  FreeArrays();
  flags_ = lock_flags_ = 0;
  is_dirty_ = false;
  materials_.clear();
  morph_targets_.clear();
  mesh_ = nullptr;
  skin_.reset();
}

void DcGeometry::FreeArrays() {
  Free(triangles_);
  Free(triangle_materials_);
  Free(colors_);
  for (std::vector<TexCoord>& set : tex_coords_) Free(set);
  for (const auto& target : morph_targets_) target->FreeArrays();
}

RenderMaterial* DcGeometry::GetMaterial(size_t index) const {
  return index < materials_.size() ? materials_[index].get() : nullptr;
}

void DcGeometry::AddMaterials(size_t count) {
  while (count-- > 0) materials_.push_back(std::make_unique<RenderMaterial>());
}

bool DcGeometry::SetMaterial(size_t index, std::unique_ptr<RenderMaterial> material) {
  if (index >= materials_.size() || !material) return false;
  materials_[index] = std::move(material);
  return true;
}

bool DcGeometry::RemoveMaterials(size_t first, size_t count) {
  return EraseAfterFirst(materials_, first, count);
}

MorphTarget* DcGeometry::GetMorphTarget(size_t index) const {
  return index < morph_targets_.size() ? morph_targets_[index].get() : nullptr;
}

void DcGeometry::AddMorphTargets(size_t count) {
  while (count-- > 0) morph_targets_.push_back(std::make_unique<MorphTarget>(*this));
  // With a second target the next Unlock has to run Rebuild, which writes all targets back.
  is_dirty_ |= morph_targets_.size() > 1;
}

bool DcGeometry::RemoveMorphTargets(size_t first, size_t count) {
  return EraseAfterFirst(morph_targets_, first, count);
}

void DcGeometry::SetSkin(Skin skin) {
  skin_.emplace(std::move(skin));
  // Under an open lock the edits aren't in the buffers yet, so building the skinned mesh waits for
  // Unlock.
  if (lock_flags_) {
    is_dirty_ = true;
  } else if (mesh_) {
    skin_->Rebuild(*mesh_);
  }
}

bool DcGeometry::Lock(uint32_t lock_flags) {
  if (mesh_) lock_flags_ = lock_flags;
  return mesh_.IsSet();
}

void DcGeometry::Unlock() {
  if (!mesh_) return;
  const uint32_t locked = std::exchange(lock_flags_, 0);
  // Having fetched a copy counts as a change, even if nothing in it was altered.
  if ((locked & kLockTriangles) && !(triangles_.empty() && triangle_materials_.empty())) {
    std::ranges::copy(triangle_materials_, mesh_->attributes().begin());
    if (!triangles_.empty() && !mesh_->SetTriangles(triangles_)) {
      DebugLog("DcGeometry: a triangle names a vertex that isn't there.");
    }
    is_dirty_ = true;
  }
  // All bits of kLockVertices are needed: a lock with 0x02 alone writes no colours or coordinates.
  const bool wrote_vertices = (locked & kLockVertices) == kLockVertices && WriteVertexChannels();
  // The skinned mesh is a copy, and would keep the old colours and coordinates.
  if (skin_ && (is_dirty_ || wrote_vertices)) skin_->Rebuild(*mesh_);
  if (std::exchange(is_dirty_, false)) Rebuild();
}

bool DcGeometry::WriteVertexChannels() {
  DxVertexBuffer& buffer = mesh_->vertex_buffer();
  bool wrote = ScatterStrided(colors_, buffer, VertexUsage::kColor);
  for (int set = 0; set < 2; ++set) {
    // `|=` doesn't short-circuit, so the second set is written even when an earlier channel
    // already was. If the flags have only set 1, it lies in element 0; with both sets it lies in
    // element 1.
    wrote |=
        ScatterStrided(tex_coords_[set], buffer, VertexUsage::kTexCoord, GetTexCoordElement(set));
  }
  return wrote;
}

void DcGeometry::Rebuild() {
  mesh_->Optimize(MeshBuffer::kSortByAttribute | MeshBuffer::kOrderForVertexCache);
  // These copies have the old order.
  Free(triangles_);
  Free(triangle_materials_);
  if (morph_targets_.size() < 2) return;
  for (const auto& target : morph_targets_) target->WriteBack();
}

std::span<TriangleIndices> DcGeometry::GetTriangles() {
  // An empty copy means "not fetched yet". The span is good only until FreeArrays, or an Unlock
  // that rebuilds, frees the copy.
  if (triangles_.empty() && mesh_) triangles_ = mesh_->GetTriangles();
  return triangles_;
}

std::span<int32_t> DcGeometry::GetTriangleMaterials() {
  if (triangle_materials_.empty() && mesh_) {
    triangle_materials_.assign(mesh_->attributes().begin(), mesh_->attributes().end());
  }
  return triangle_materials_;
}

std::span<PackedColor> DcGeometry::GetColors() {
  if (colors_.empty() && mesh_) {
    colors_ = GatherStrided<PackedColor>(mesh_->vertex_buffer(), VertexUsage::kColor);
  }
  return colors_;
}

std::span<TexCoord> DcGeometry::GetTexCoords(int set) {
  // No test of mesh_ is needed below: a coordinate flag is set only by a successful Create, and
  // Destroy clears it.
  if ((set != 0 && set != 1) || !(flags_ & (kGeometryTexCoords0 << set))) return {};
  if (tex_coords_[set].empty()) {
    tex_coords_[set] = GatherStrided<TexCoord>(mesh_->vertex_buffer(), VertexUsage::kTexCoord,
                                               GetTexCoordElement(set));
  }
  return tex_coords_[set];
}

bool DcGeometry::GetTriangle(size_t index, TriangleIndices& corners) const {
  if (index >= triangle_count()) return false;
  // The copy comes first, so edits that aren't unlocked yet are already seen. The range check
  // above also rules out a null mesh_, whose count is 0.
  corners = triangles_.empty() ? mesh_->GetTriangle(index) : triangles_[index];
  return true;
}

bool DcGeometry::SetTriangle(size_t index, const TriangleIndices& corners) {
  // Checking the largest corner covers all three: with 4 vertices, 0, 1, 3 passes and 0, 1, 4
  // fails.
  if (index >= triangle_count() || std::ranges::max(corners) >= vertex_count()) return false;
  GetTriangles()[index] = corners;
  return true;
}

bool DcGeometry::GetTriangleMaterial(size_t index, int& material) const {
  if (index >= triangle_count()) return false;
  material = triangle_materials_.empty() ? mesh_->attributes()[index] : triangle_materials_[index];
  return true;
}

bool DcGeometry::SetTriangleMaterial(size_t index, int material) {
  // A negative number turns into a huge index here and is refused too. Materials must therefore be
  // added before triangles can name them.
  if (index >= triangle_count() || !GetMaterial(material)) return false;
  GetTriangleMaterials()[index] = material;
  return true;
}

template <typename DrawSubset>
void DcGeometry::DrawSubsets(const MeshBuffer& mesh, MaterialSpan shown, bool with_effects,
                             DrawSubset draw) const {
  ApplyRenderStates();
  const RenderMaterial* applied = nullptr;
  for (size_t i = 0; i < mesh.subsets().size(); ++i) {
    const size_t index = mesh.subsets()[i].attribute;
    // The choice is made for each subset: with two shown materials, attributes 0 and 1 use those,
    // and attribute 2 uses the geometry's own. A null entry in `shown` doesn't fall back; its
    // triangles are drawn with the states as they are.
    const RenderMaterial* material = index < shown.size() ? shown[index].get() : GetMaterial(index);
    if (DcEffect* effect = material && with_effects ? material->GetEffect() : nullptr) {
      if (!effect->Begin(*material)) continue;
      draw(i);
      effect->End();
    } else {
      if (material && material != applied) material->Apply();
      // Remembering a null material as well makes the next real one be applied again.
      applied = material;
      draw(i);
    }
  }
}

bool DcGeometry::Draw(const Matrix& world, MaterialSpan shown) const {
  if (!mesh_) return false;
  GetDxDevice().SetTransform(TransformKind::kWorld, world);
  DrawSubsets(*mesh_, shown, true, [&](size_t subset) { mesh_->DrawSubset(subset); });
  return true;
}

bool DcGeometry::DrawMorphedMesh(const Matrix& world, int target_a, int target_b, float blend,
                                 MaterialSpan shown) const {
  const MorphTarget* a = GetMorphTarget(target_a);
  const MorphTarget* b = GetMorphTarget(target_b);
  if (!mesh_ || !a || !b) return false;
  // Target 0 with itself needs no blending, so the plain path serves. It is also the only case
  // here in which effects are used.
  if (target_a == 0 && target_b == 0) return Draw(world, shown);
  DxDevice& device = GetDxDevice();
  // The sources are set before the render state, so this early return leaves morphing off.
  if (!a->buffer() || !b->buffer() || !device.SetMorphTargets(a->buffer(), b->buffer())) {
    DebugLog("DcGeometry::DrawMorphedMesh() SetVertexTweeningSource() failed.");
    return false;
  }
  device.SetRenderState(RenderState::kMorphing, true);
  device.SetMorphWeight(blend);
  device.SetTransform(TransformKind::kWorld, world);
  DrawSubsets(*mesh_, shown, false, [&](size_t subset) { mesh_->DrawSubset(subset); });
  // Device state outlives the call, and later meshes would be drawn morphed.
  device.SetRenderState(RenderState::kMorphing, false);
  return true;
}

bool DcGeometry::DrawSkinned(BoneMatrices bones, MaterialSpan shown) const {
  const MeshBuffer* mesh = skin_ ? skin_->partitioned_mesh() : nullptr;
  if (!mesh) return false;
  DrawSubsets(*mesh, shown, false, [&](size_t subset) {
    // Each subset gets its own matrices just before it is drawn. The world transform isn't set
    // here, so `bones` must already place the mesh in the world.
    skin_->SetBoneMatrices(subset, bones);
    mesh->DrawSubset(subset);
  });
  GetDxDevice().SetRenderState(RenderState::kSkinning, false);
  return true;
}

bool DcGeometry::DrawInstances(std::span<const Matrix* const> worlds, MaterialSpan shown) const {
  if (!mesh_) return false;
  DrawSubsets(*mesh_, shown, false, [&](size_t subset) {
    // Materials are the outer loop and copies the inner one: 3 subsets and 10 worlds take 30
    // draws, but at most 3 material set-ups.
    for (const Matrix* world : worlds) {
      GetDxDevice().SetTransform(TransformKind::kWorld, *world);
      mesh_->DrawSubset(subset);
    }
  });
  return true;
}

bool DcGeometry::SkinToMesh(BoneMatrices bones, MeshBuffer& target) const {
  if (!mesh_ || !skin_ || target.vertex_count() != vertex_count()) return false;
  if (bones.size() < skin()->bones().size()) return false;
  std::vector<Matrix> matrices;
  for (const SkinBone& bone : skin()->bones()) {
    // The size before the push is the index of the current bone, so bone 0 pairs with bones[0].
    // Extra matrices are ignored; too few were refused above.
    matrices.push_back(bone.offset * *bones[matrices.size()]);
  }
  // Reading from the unposed mesh, not from the target, keeps repeated calls from piling one pose
  // on another.
  auto positions = GatherStrided<Vector3>(mesh_->vertex_buffer(), VertexUsage::kPosition);
  auto normals = GatherStrided<Vector3>(mesh_->vertex_buffer(), VertexUsage::kNormal);
  skin()->Deform(matrices, positions, normals);
  ScatterStrided(normals, target.vertex_buffer(), VertexUsage::kNormal);
  // Only the positions decide the result; whether normals were written doesn't count.
  return ScatterStrided(positions, target.vertex_buffer(), VertexUsage::kPosition);
}

bool DcGeometry::TransformToMesh(const Matrix& matrix, MeshBuffer& target, BoundingSphere* sphere,
                                 BoundingBox* box) const {
  if (!mesh_ || target.vertex_count() != vertex_count()) return false;
  auto positions = GatherStrided<Vector3>(mesh_->vertex_buffer(), VertexUsage::kPosition);
  // Only positions are moved: the target keeps its normals, and both bounds enclose the moved
  // points.
  for (Vector3& position : positions) position = matrix.TransformPoint(position);
  if (sphere) *sphere = BoundingSphere::FromPoints(positions.data(), positions.size());
  if (box) *box = BoundingBox::FromPoints(positions.data(), positions.size());
  return ScatterStrided(positions, target.vertex_buffer(), VertexUsage::kPosition);
}

RefPtr<DcGeometry> MakeGeometry(const TriangleMesh& mesh) {
  auto geometry = MakeRef<DcGeometry>();
  uint32_t flags = mesh.GetFlags();
  if (flags & kGeometryNormals) flags |= kGeometryLit;
  if (!mesh.IsValid() || !geometry->Create(mesh.positions.size(), mesh.triangles.size(), flags)) {
    return nullptr;
  }
  geometry->Lock();
  geometry->AddMaterials(
      mesh.triangle_materials.empty() ? 1 : std::ranges::max(mesh.triangle_materials) + 1);
  std::ranges::copy(mesh.triangles, geometry->GetTriangles().begin());
  std::ranges::copy(mesh.triangle_materials, geometry->GetTriangleMaterials().begin());
  std::ranges::copy(mesh.colors, geometry->GetColors().begin());
  for (int set = 0; set < 2; ++set) {
    std::ranges::copy(mesh.tex_coords[set], geometry->GetTexCoords(set).begin());
  }
  MorphTarget& shape = *geometry->GetMorphTarget(0);
  shape.Lock();
  std::ranges::copy(mesh.positions, shape.GetPositions().begin());
  std::ranges::copy(mesh.normals, shape.GetNormals().begin());
  // The bounds are taken while the shape is still locked, after its positions are filled in.
  shape.CalcBoundingBox();
  shape.CalcBoundingSphere();
  shape.Unlock();
  geometry->Unlock();
  // Must follow Unlock, since freeing the copies earlier would discard the data before it is
  // written.
  geometry->FreeArrays();
  return geometry;
}

}  // namespace quorli
