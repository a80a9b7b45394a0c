#pragma once

#include <span>
#include <string>
#include <vector>

#include "kit/engine/math/matrix.h"
#include "kit/engine/mesh/mesh_buffer.h"

namespace quorli {

// The world matrix of each bone of a skin, in the skin's order.
using BoneMatrices = std::span<const Matrix* const>;

struct SkinInfluence {
  uint32_t vertex = 0;
  float weight = 0;
};

struct SkinBone {
  std::string name;  // That of its frame.
  std::vector<SkinInfluence> influences = {};
  Matrix offset = {};  // From the mesh's space to the bone's, in the pose that it was modelled in.
};

// The bones of a mesh, and how much each of them moves which vertex.
class Skin {
 public:
  static constexpr size_t kMaxBones = 255;

  // Replaces the bones by empty ones.
  void Allocate(size_t vertex_count, size_t bone_count);
  // False for a bone or a vertex that isn't there.
  bool SetBone(size_t index, SkinBone bone);

  std::span<const SkinBone> bones() const { return bones_; }
  size_t vertex_count() const { return vertex_count_; }

  int MaxInfluencesPerVertex() const;
  // Counts the four strongest bones of each corner.
  int MaxBonesPerTriangle(const MeshBuffer& mesh) const;

  // A copy of the mesh that a device can skin: each vertex carries its strongest 1 to 4 bones, and
  // each subset uses at most `max_bones`. A vertex that several subsets use is split. Null when an
  // argument is out of range or one triangle alone needs more bones.
  RefPtr<MeshBuffer> Partition(const MeshBuffer& source, int max_bones,
                               int weights_per_vertex) const;

  // Skins on the processor. The matrices, one for each bone, lead from the mesh's space to the
  // world. The normals may be empty.
  void Deform(std::span<const Matrix> matrices, std::span<Vector3> positions,
              std::span<Vector3> normals) const;

 private:
  std::vector<SkinBone> bones_;
  size_t vertex_count_ = 0;
};

// The skin of a geometry, with the mesh that the device draws it from.
class SkinInfo {
 public:
  explicit SkinInfo(Skin skin) : skin_(std::move(skin)) {}

  const Skin& skin() const { return skin_; }
  // Null until the first Rebuild that succeeds; one that fails keeps the old mesh.
  const MeshBuffer* partitioned_mesh() const { return partitioned_.get(); }
  bool Rebuild(const MeshBuffer& mesh);

  // Gives the device the palette of one subset of the partitioned mesh. A single bone needs no
  // skinning: it becomes the world matrix.
  void SetBoneMatrices(size_t subset, BoneMatrices bones) const;

 private:
  Skin skin_;
  RefPtr<MeshBuffer> partitioned_;
};

}  // namespace quorli
