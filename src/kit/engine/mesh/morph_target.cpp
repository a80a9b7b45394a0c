/*
 * Keeps a shape's vertices as lazily made copies and moves them to and from vertex buffers. Lock
 * opens an edit, GetPositions and GetNormals fill the copies through ReadChannel, and Unlock
 * passes them to WriteBack. The bounds are computed from the same copies, and only when asked for.
 */
#include "kit/engine/mesh/morph_target.h"

#include <utility>

#include "kit/engine/mesh/dc_geometry.h"
#include "kit/engine/mesh/frame.h"

namespace quorli {

bool MorphTarget::IsBase() const { return geometry_.GetMorphTarget(0) == this; }

bool MorphTarget::Lock(LockMode mode) {
  if (lock_ || !geometry_.mesh()) return false;
  lock_ = mode;
  return true;
}

void MorphTarget::Unlock() {
  // The exchange clears the lock in every case. Without a lock it yields kReadOnly, so a stray
  // Unlock writes nothing.
  if (std::exchange(lock_, std::nullopt).value_or(LockMode::kReadOnly) == LockMode::kReadOnly) {
    return;
  }
  WriteBack();
  if (IsBase()) geometry_.is_dirty_ = true;
}

void MorphTarget::WriteBack() {
  const auto write = [&](DxVertexBuffer& buffer) {
    ScatterStrided(positions_, buffer, VertexUsage::kPosition);
    ScatterStrided(normals_, buffer, VertexUsage::kNormal);
  };
  if (!buffer_ && geometry_.morph_target_count() > 1) {
    // The base shape moves into its buffer from the mesh.
    GetPositions();
    // Both copies must be filled before buffer_ is set, because ReadChannel prefers that buffer
    // and would read the new one.
    GetNormals();
    buffer_ = MakeVertexBuffer(geometry_.vertex_count(),
                               MakeVertexLayout(geometry_.flags() & kGeometryNormals));
  }
  if (buffer_) write(*buffer_);
  // The base shape goes to the mesh as well, even when it has its own buffer, so that the two
  // agree.
  if (IsBase()) write(geometry_.mesh()->vertex_buffer());
}

std::vector<Vector3> MorphTarget::ReadChannel(VertexUsage usage) const {
  if (buffer_) return GatherStrided<Vector3>(*buffer_, usage);
  // Another shape that has no buffer yet starts as default vectors, one per vertex.
  if (!IsBase() || !geometry_.mesh()) return std::vector<Vector3>(geometry_.vertex_count());
  return GatherStrided<Vector3>(geometry_.mesh()->vertex_buffer(), usage);
}

std::span<Vector3> MorphTarget::GetPositions() {
  if (positions_.empty()) positions_ = ReadChannel(VertexUsage::kPosition);
  return positions_;
}

std::span<Vector3> MorphTarget::GetNormals() {
  if (normals_.empty() && (geometry_.flags() & kGeometryNormals)) {
    normals_ = ReadChannel(VertexUsage::kNormal);
  }
  return normals_;
}

void MorphTarget::FreeArrays() {
  positions_ = std::vector<Vector3>();
  normals_ = std::vector<Vector3>();
}

void MorphTarget::CalcBoundingBox() {
  const std::span<const Vector3> points = GetPositions();
  box_ = BoundingBox::FromPoints(points.data(), points.size());
}

void MorphTarget::CalcBoundingSphere() {
  const std::span<const Vector3> points = GetPositions();
  sphere_ = BoundingSphere::FromPoints(points.data(), points.size());
}

bool MorphTarget::FitBoundsToSkin(Frame* atomic_frame) {
  const Skin* skin = geometry_.skin();
  if (!atomic_frame || !skin || skin->bones().empty()) return false;
  const SkinBone& bone = skin->bones().front();
  const Frame* bone_frame = atomic_frame->root().FindInTree(bone.name);
  if (!bone_frame) return false;

  atomic_frame->root().UpdateWorld();
  // The factors apply from left to right. With pure shifts, an offset of -2, the bone at 5 and the
  // atomic's frame at 1 move a point by -2 + 5 - 1 = 2.
  const Matrix to_frame = bone.offset * bone_frame->world * atomic_frame->world.Inverse();
  std::vector<Vector3> points;
  for (const Vector3 position : GetPositions()) {
    // The points are gathered apart from the bounds, so a failure here leaves the old bounds in
    // place.
    if (!IsFinite(points.emplace_back(to_frame.TransformPoint(position)))) return false;
  }
  box_ = BoundingBox::FromPoints(points.data(), points.size());
  sphere_ = BoundingSphere::FromPoints(points.data(), points.size());
  return true;
}

}  // namespace quorli
