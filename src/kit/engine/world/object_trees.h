#pragma once

// The lists of meshes and lights that a world keeps for its scene. They borrow their objects. What
// is removed is gone at once; what is added enters the tree at the next Rebuild.

#include <list>
#include <span>
#include <vector>

#include "kit/engine/device/light_source.h"
#include "kit/engine/math/collision_triangle.h"
#include "kit/engine/math/ground_plane.h"
#include "kit/engine/math/partition_tree.h"

namespace quorli {

class Atomic;
class Clump;
class WorldBase;

class AtomicTree : private PartitionTree<Atomic> {
 public:
  // False when the clump has no atomics or is listed already.
  bool AddClump(const Clump& clump);
  bool RemoveClump(const Clump& clump);
  void Rebuild();

  void ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) const;
  void ForEachTriangleInSphere(Vector3 center, float radius,
                               const TriangleCallback& callback) const;
  void ForEachTriangleOnSegment(Vector3 start, Vector3 end, const TriangleCallback& callback) const;
  // The distance to the nearest hit, or kNoHit.
  float IntersectSegment(Vector3 start, Vector3 end, Triangle* hit = nullptr) const;
  // Whether the segment meets a mesh, as seen from above. `points` gets where it enters and leaves
  // them, in pairs, the nearest pair first.
  bool FindCrossingsXZ(Vector3 start, Vector3 end,
                       std::vector<GroundPoint>* points = nullptr) const;

  // Draws the meshes in view again in the colour 0xAARRGGBB, to show what is listed.
  void DrawHighlighted(uint32_t argb) const;

 private:
  // The atomics whose node and whose own sphere pass the tests.
  template <typename BoxTest, typename SphereTest, typename Visitor>
  void VisitAtomics(BoxTest box_test, SphereTest sphere_test, Visitor visit) const;
  template <typename Visitor>
  void VisitAtomicsOnSegment(Vector3 start, Vector3 end, Visitor visit) const;

  std::vector<Atomic*> atomics_;
  bool is_dirty_ = false;
};

// Lights by their position and range.
class LightManager : private PartitionTree<LightSource> {
 public:
  explicit LightManager(const WorldBase& world) : world_(world) {}

  bool AddLight(LightSource& light);
  bool RemoveLight(const LightSource& light);
  // Does nothing unless a light came, went, moved or changed its range.
  void Rebuild();
  std::vector<LightSource*> GetLights() const;

  // Fills `lights` from the front with those that may reach the sphere, and returns how many:
  // directional ones, those of the tree, and then those added since, wherever they are.
  int GatherLights(Vector3 center, float radius, std::span<LightSource*> lights) const;

 private:
  const WorldBase& world_;
  std::vector<LightSource*> global_lights_;
  std::vector<LightSource*> tree_lights_;
  std::vector<BoundingBox> reaches_;  // Of tree_lights_, when the tree was built.
  std::vector<LightSource*> pending_lights_;
  bool is_dirty_ = false;
};

struct BoxedLight {
  BoundingBox box;
  LightSource* light;
};

// Lights that shine inside a box each, such as a room.
class LightBoxTree : private PartitionTree<BoxedLight> {
 public:
  explicit LightBoxTree(const WorldBase& world) : world_(world) {}

  bool AddLight(LightSource& light, const BoundingBox& box);
  bool RemoveLight(const LightSource& light);
  void Rebuild();

  int GatherLights(Vector3 center, float radius, std::span<LightSource*> lights) const;

 private:
  const WorldBase& world_;
  std::list<BoxedLight> entries_;  // The tree points at them.
  bool is_dirty_ = false;
};

// What the gathering fills for ApplyLights.
using LightSet = std::array<LightSource*, kLightSlotCount>;

}  // namespace quorli
