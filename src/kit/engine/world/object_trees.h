#pragma once

// The lists of meshes and lights that a world keeps for its scene. They borrow their objects. The
// first query after a change sorts them into a tree anew.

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
  // For whoever moves a listed clump.
  void MarkMoved() { is_dirty_ = true; }

  void ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback);
  void ForEachTriangleInSphere(Vector3 center, float radius, const TriangleCallback& callback);
  void ForEachTriangleOnSegment(Vector3 start, Vector3 end, const TriangleCallback& callback);
  // The distance to the nearest hit, or kNoHit.
  float IntersectSegment(Vector3 start, Vector3 end, Triangle* hit = nullptr);
  // Whether the segment meets a mesh, as seen from above. `points` gets where it enters and leaves
  // them, in pairs, the nearest pair first.
  bool FindCrossingsXZ(Vector3 start, Vector3 end, std::vector<GroundPoint>* points = nullptr);

  // Draws the meshes in view again in the colour 0xAARRGGBB, to show what is listed.
  void DrawHighlighted(uint32_t argb);

 private:
  void Rebuild();
  // The atomics whose node and whose own sphere pass the tests.
  template <typename BoxTest, typename SphereTest, typename Visitor>
  void VisitAtomics(BoxTest box_test, SphereTest sphere_test, Visitor visit);
  template <typename Visitor>
  void VisitAtomicsOnSegment(Vector3 start, Vector3 end, Visitor visit);

  std::vector<Atomic*> atomics_;
  bool is_dirty_ = false;
};

// Lights by their position and range.
class LightManager : private PartitionTree<LightSource> {
 public:
  explicit LightManager(const WorldBase& world) : world_(world) {}

  bool AddLight(LightSource& light);
  bool RemoveLight(const LightSource& light);
  // For lights that moved or changed their range.
  void MarkMoved() { is_dirty_ = true; }
  std::vector<LightSource*> GetLights() const;

  // Fills `lights` from the front with those that may reach the sphere, and returns how many:
  // directional ones, then others. Of more than the device takes, the strongest at the centre come
  // first.
  int GatherLights(Vector3 center, float radius, std::span<LightSource*> lights);

 private:
  void Rebuild();

  const WorldBase& world_;
  std::vector<LightSource*> global_lights_;
  std::vector<LightSource*> local_lights_;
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
  int GatherLights(Vector3 center, float radius, std::span<LightSource*> lights);

 private:
  void Rebuild();

  const WorldBase& world_;
  std::list<BoxedLight> entries_;  // The tree points at them.
  bool is_dirty_ = false;
};

// What the gathering fills for ApplyLights.
using LightSet = std::array<LightSource*, kLightSlotCount>;

}  // namespace quorli
