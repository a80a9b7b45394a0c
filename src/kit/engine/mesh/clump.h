#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kit/engine/mesh/atomic.h"
#include "kit/engine/mesh/resource_stats.h"
#include "kit/engine/mesh/uv_anim.h"

namespace quorli {

class MeshObject;

// A mesh: a tree of frames, and atomics that hang on them. To move it, change the root's local
// matrix and update the root.
class Clump {
 public:
  // With one root frame and no atomics.
  Clump() = default;
  ~Clump();
  Clump(const Clump&) = delete;
  Clump& operator=(const Clump&) = delete;

  // Copies the frames and shares the geometries. The copy's skeletons aren't bound yet.
  std::unique_ptr<Clump> Clone() const;

  Frame& root() const { return *root_; }
  // Replaces the frame tree, and so drops the atomics.
  void SetFrame(std::unique_ptr<Frame> root);

  std::span<const std::unique_ptr<Atomic>> atomics() const { return atomics_; }
  // Null for an index out of range.
  Atomic* GetAtomic(size_t index) const;
  Atomic& AddAtomic(std::unique_ptr<Atomic> atomic);
  // Hangs a geometry on a frame of this clump's tree, which should be complete by then.
  Atomic& AddAtomic(RefPtr<DcGeometry> geometry, Frame& frame);
  // Null when the atomic isn't one of this clump's.
  std::unique_ptr<Atomic> RemoveAtomic(const Atomic& atomic);

  // Copies of those of all geometries, in order.
  OwnedMaterials CopyMaterials() const;

  UVAnimPlayer& uv_player() { return uv_player_; }
  // Makes texture matrices of the player's poses, in such copies.
  void ApplyUVPoses(MaterialSpan copies) const;

  // With such copies, or with the geometries' own materials.
  void Render(MaterialSpan shown = {});
  // Frees the geometries' editable copies of their data.
  void FreeArrays();
  // A texture that several materials use counts once.
  ResourceStats GetResourceStats() const;

  // For the atomics with more triangles than the minimum; without `force`, only for those that have
  // none yet. Returns how many were built.
  int BuildCollisionWorlds(int min_triangles, bool force);
  // Atomic's queries, for each atomic whose bounding sphere is concerned.
  bool ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) const;
  bool ForEachTriangleInSphere(Vector3 center, float radius,
                               const TriangleCallback& callback) const;
  bool ForEachTriangleOnSegment(Vector3 start, Vector3 end, const TriangleCallback& callback) const;
  float IntersectSegment(Vector3 start, Vector3 end, Triangle* hit = nullptr) const;

 private:
  std::unique_ptr<Frame> root_ = std::make_unique<Frame>();
  std::vector<std::unique_ptr<Atomic>> atomics_;
  UVAnimPlayer uv_player_;
};

// Collects copies of the same mesh during a frame, to draw them with one set-up of each material.
// A clump that is destroyed meanwhile leaves it.
class ClumpRegistry {
 public:
  // Called before the clumps of one name are drawn, with the object that registered last. Returns
  // the materials to draw them with.
  using Prepare = std::function<OwnedMaterials(const std::string& name, MeshObject* object)>;

  static ClumpRegistry& Get();

  // Clumps of one name must be copies of one mesh.
  void Register(Clump& clump, const std::string& name, MeshObject* object);
  void Unregister(const Clump& clump);
  // Draws name by name, and forgets the clumps.
  void DrawAll(const Prepare& prepare = {});
  void Clear() { entries_.clear(); }

 private:
  struct Instance {
    Clump* clump;
    MeshObject* object;
  };

  std::map<std::string, std::vector<Instance>> entries_;
};

}  // namespace quorli
