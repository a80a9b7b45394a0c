#pragma once

#include <vector>

#include "kit/engine/math/partition_tree.h"
#include "kit/engine/object/px_object.h"

namespace quorli {

// The objects of a scene that never move, in a tree that finds those near a place.
class StaticObjects {
 public:
  explicit StaticObjects(Area& scene) : scene_(scene) {}

  // The object enters the scene. False for null and for one that is there already.
  bool Add(RefPtr<PxObject> object);
  bool Remove(PxObject* object);
  void Clear();
  PxObject* Find(std::string_view name) const;
  const std::vector<RefPtr<PxObject>>& objects() const { return objects_; }

  // Those within the scene's view distance of its main camera.
  std::vector<RefPtr<PxObject>> FindNearCamera() const;

 private:
  void BuildTree() const;

  Area& scene_;
  std::vector<RefPtr<PxObject>> objects_;
  mutable PartitionTree<PxObject> tree_;  // cleared by a change, built by the next query
};

}  // namespace quorli
