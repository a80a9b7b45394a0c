#pragma once

#include <bit>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "kit/engine/mesh/morph_target.h"
#include "kit/engine/mesh/render_material.h"
#include "kit/engine/mesh/skin.h"

namespace quorli {

// The shape of one piece of a mesh: vertices, triangles, materials, morph targets and perhaps a
// skin. The data lives in the device's buffers and is edited through copies:
//
//   geometry.Lock();
//   geometry.GetColors()[0] = red;
//   geometry.Unlock();
class DcGeometry : public RefCountable {
 public:
  enum LockFlags : uint32_t {
    kLockTriangles = 0x01,
    kLockVertices = 0x3E,  // A bit for each channel; they can only be locked together.
    kLockAll = 0xFFF,
  };

  DcGeometry() = default;
  DcGeometry(const DcGeometry&) = delete;
  DcGeometry& operator=(const DcGeometry&) = delete;

  // With one morph target and no material. The flags are GeometryFlags.
  bool Create(size_t vertex_count, size_t triangle_count, uint32_t flags);
  void Destroy();
  // Frees the editable copies.
  void FreeArrays();

  size_t vertex_count() const { return mesh_ ? mesh_->vertex_count() : 0; }
  size_t triangle_count() const { return mesh_ ? mesh_->triangle_count() : 0; }
  uint32_t flags() const { return flags_; }
  // The vertices keep their channels: only kGeometryLit changes.
  void SetFlags(uint32_t flags) { flags_ = (flags_ & ~kGeometryLit) | (flags & kGeometryLit); }
  int GetTexCoordSetCount() const {
    return std::popcount(flags_ & (kGeometryTexCoords0 | kGeometryTexCoords1));
  }
  // Null before Create.
  const MeshBuffer* mesh() const { return mesh_.get(); }

  MaterialSpan materials() const { return materials_; }
  // Null for an index out of range.
  RenderMaterial* GetMaterial(size_t index) const;
  void AddMaterials(size_t count);
  bool SetMaterial(size_t index, std::unique_ptr<RenderMaterial> material);
  // The first material and the first morph target can't be removed.
  bool RemoveMaterials(size_t first, size_t count);

  size_t morph_target_count() const { return morph_targets_.size(); }
  MorphTarget* GetMorphTarget(size_t index) const;
  void AddMorphTargets(size_t count);
  bool RemoveMorphTargets(size_t first, size_t count);

  // Null when it isn't skinned.
  const SkinInfo* skin_info() const { return skin_ ? &*skin_ : nullptr; }
  const Skin* skin() const { return skin_ ? &skin_->skin() : nullptr; }
  // Takes effect at once, or at the end of an open lock.
  void SetSkin(Skin skin);

  bool Lock(uint32_t lock_flags = kLockAll);
  // Writes the copies back. After a change to triangles or positions it sorts the triangles by
  // material and for the vertex cache, so their numbers change.
  void Unlock();

  // Editable copies, made at first use. A channel that the flags lack is empty.
  std::span<TriangleIndices> GetTriangles();
  std::span<int32_t> GetTriangleMaterials();
  std::span<PackedColor> GetColors();
  std::span<TexCoord> GetTexCoords(int set);
  // False for a triangle, a vertex or a material that isn't there.
  bool GetTriangle(size_t index, TriangleIndices& corners) const;
  bool SetTriangle(size_t index, const TriangleIndices& corners);
  bool GetTriangleMaterial(size_t index, int& material) const;
  bool SetTriangleMaterial(size_t index, int material);

  void ApplyRenderStates() const { ApplyGeometryStates(flags_); }
  // These draw with the given materials, and with the geometry's own where those end.
  bool Draw(const Matrix& world, MaterialSpan shown = {}) const;
  bool DrawMorphedMesh(const Matrix& world, int target_a, int target_b, float blend,
                       MaterialSpan shown = {}) const;
  bool DrawSkinned(BoneMatrices bones, MaterialSpan shown = {}) const;
  bool DrawInstances(std::span<const Matrix* const> worlds, MaterialSpan shown = {}) const;

  // These write the posed or moved vertices into a copy of the mesh.
  bool SkinToMesh(BoneMatrices bones, MeshBuffer& target) const;
  bool TransformToMesh(const Matrix& matrix, MeshBuffer& target, BoundingSphere* sphere = nullptr,
                       BoundingBox* box = nullptr) const;

 private:
  friend class MorphTarget;

  // Returns whether there was a copy to write.
  bool WriteVertexChannels();
  // Which coordinate element of the vertex holds that set.
  int GetTexCoordElement(int set) const { return set == 1 && (flags_ & kGeometryTexCoords0); }
  void Rebuild();
  // Calls `draw` with each subset's number, after applying its material where that changes.
  template <typename DrawSubset>
  void DrawSubsets(const MeshBuffer& mesh, MaterialSpan shown, bool with_effects,
                   DrawSubset draw) const;

  uint32_t flags_ = 0;
  uint32_t lock_flags_ = 0;
  bool is_dirty_ = false;
  RefPtr<MeshBuffer> mesh_;
  OwnedMaterials materials_;
  std::vector<std::unique_ptr<MorphTarget>> morph_targets_;
  std::optional<SkinInfo> skin_;

  std::vector<TriangleIndices> triangles_;
  std::vector<int32_t> triangle_materials_;
  std::vector<PackedColor> colors_;
  std::array<std::vector<TexCoord>, 2> tex_coords_;
};

// A finished geometry with its bounds, and with plain materials for the triangles. It is lit when
// it has normals. Null for a mesh that is empty or not valid.
RefPtr<DcGeometry> MakeGeometry(const TriangleMesh& mesh);

}  // namespace quorli
