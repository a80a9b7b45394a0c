#pragma once

#include <memory>
#include <optional>

#include "kit/engine/math/collision_triangle.h"
#include "kit/engine/math/ground_cover.h"
#include "kit/engine/mesh/dc_geometry.h"
#include "kit/engine/mesh/frame.h"
#include "kit/engine/mesh/skeleton_instance.h"

namespace quorli {

class Clump;
class DcWorld;

// The shape that an atomic shows: a blend of two morph targets of its geometry.
struct AtomicMorphState {
  int a = 0;
  int b = 1;
  float blend = 0;

  friend bool operator==(const AtomicMorphState&, const AtomicMorphState&) = default;
};

// One part of a mesh: a geometry, which copies of the mesh share, hung on a frame.
class Atomic {
 public:
  Atomic();
  ~Atomic();

  // Shares the geometry and copies the morph state. The copy has no frame yet.
  std::unique_ptr<Atomic> Clone() const;

  DcGeometry* geometry() const { return geometry_.get(); }
  Frame* frame() const { return frame_; }
  Clump* clump() const { return clump_; }
  // Null unless the frame's tree has more than one frame.
  SkeletonInstance* skeleton() const { return skeleton_.get(); }
  // Null until EnableMorph.
  AtomicMorphState* morph_state() { return morph_state_ ? &*morph_state_ : nullptr; }

  // Both unbind the skeleton.
  void SetGeometry(RefPtr<DcGeometry> geometry);
  void SetFrame(Frame* frame);
  // Whether it shows another shape than its geometry: a posed skin, or a morph.
  bool HasOwnShape() const;
  // False for a geometry with fewer than two morph targets.
  bool EnableMorph();
  // Binds the skeleton to the tree below `root`; null means the atomic's own frame.
  bool BindSkeleton(Frame* root);

  // With these materials in place of the geometry's own.
  void Render(MaterialSpan shown = {});

  // Of the current morph, without the skeleton's pose. Empty without a geometry.
  BoundingBox GetBoundingBox() const;
  BoundingSphere GetBoundingSphere() const;
  // Empty without a frame, too.
  BoundingBox GetWorldBoundingBox() const;
  BoundingSphere GetWorldBoundingSphere() const;

  // The queries take and report world coordinates. These return whether they reported a triangle.
  bool ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) const;
  bool ForEachTriangleInSphere(Vector3 center, float radius,
                               const TriangleCallback& callback) const;
  bool ForEachTriangleOnSegment(Vector3 start, Vector3 end, const TriangleCallback& callback) const;
  // The distance to the nearest hit, or kNoHit.
  float IntersectSegment(Vector3 start, Vector3 end, Triangle* hit = nullptr) const;
  // Against the posed skin.
  float IntersectSegmentSkinned(BoneMatrices bones, Vector3 start, Vector3 end,
                                Triangle* hit = nullptr) const;

  void AddTo(GroundCover& cover) const;

  // Sorts the triangles into a tree that answers the queries from then on.
  bool BuildCollisionWorld();
  bool has_collision_world() const { return collision_world_.IsSet(); }

 private:
  friend class Clump;

  // The morph targets that make its shape. `b` is null without a blend, `a` without a geometry.
  struct Shape {
    const MorphTarget* a = nullptr;
    const MorphTarget* b = nullptr;
    float blend = 0;
  };

  Shape GetShape() const;
  // Null without a geometry or a frame.
  const MeshBuffer* GetPlacedMesh() const;
  // Reports the triangles that pass the test, which sees them in world space. None lies outside the
  // box.
  template <typename Test>
  bool ReportTriangles(const BoundingBox& box, const Test& test,
                       const TriangleCallback& callback) const;

  RefPtr<DcGeometry> geometry_;
  Frame* frame_ = nullptr;
  Clump* clump_ = nullptr;
  std::optional<AtomicMorphState> morph_state_;
  std::unique_ptr<SkeletonInstance> skeleton_;
  RefPtr<DcWorld> collision_world_;  // In the mesh's own space, like the mesh.
};

}  // namespace quorli
