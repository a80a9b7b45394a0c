#pragma once

#include <optional>
#include <span>
#include <vector>

#include "kit/engine/math/bounds.h"
#include "kit/engine/mesh/vertex_arrays.h"

namespace quorli {

class DcGeometry;
class Frame;

// One shape of a geometry: positions, normals and their bounds. The first is the base shape and
// lies in the geometry's mesh; where there are several, each has a buffer of its own too.
class MorphTarget {
 public:
  explicit MorphTarget(DcGeometry& geometry) : geometry_(geometry) {}

  bool IsBase() const;

  // False when already locked. Unless the lock only reads, Unlock writes the copies back.
  bool Lock(LockMode mode = LockMode::kReadWrite);
  void Unlock();
  // Editable copies, made at first use. There are no normals without the geometry's flag.
  std::span<Vector3> GetPositions();
  std::span<Vector3> GetNormals();
  void FreeArrays();

  const BoundingBox& bounding_box() const { return box_; }
  const BoundingSphere& bounding_sphere() const { return sphere_; }
  void SetBoundingBox(const BoundingBox& box) { box_ = box; }
  void SetBoundingSphere(const BoundingSphere& sphere) { sphere_ = sphere; }
  void CalcBoundingBox();
  void CalcBoundingSphere();
  // Puts the bounds where the skin's first bone takes the shape, as seen from the atomic's frame.
  bool FitBoundsToSkin(Frame* atomic_frame);

  // Null for the only target of a geometry.
  DxVertexBuffer* buffer() const { return buffer_.get(); }

 private:
  friend class DcGeometry;

  std::vector<Vector3> ReadChannel(VertexUsage usage) const;
  void WriteBack();

  DcGeometry& geometry_;
  std::vector<Vector3> positions_;
  std::vector<Vector3> normals_;
  RefPtr<DxVertexBuffer> buffer_;
  BoundingSphere sphere_;
  BoundingBox box_;
  std::optional<LockMode> lock_;
};

}  // namespace quorli
