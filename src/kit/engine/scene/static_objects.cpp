/*
 * Holds a scene's static objects and finds those near its main camera through a partition tree.
 * The tree stores plain pointers into the list, so each change of the list clears it, and the next
 * FindNearCamera builds it again. An object that moves does not clear it.
 */
#include "kit/engine/scene/static_objects.h"

#include <algorithm>

#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

constexpr int kLeafCapacity = 32;
constexpr int kDepthBudget = 10;

// Starts from the object's position, so even one without a mesh has a box, and takes in all
// descendants.
BoundingBox GetBoundsWithChildren(const PxObject& object) {
  BoundingBox box;
  box.AddPoint(object.GetWorldMatrix().translation());
  const auto* entity = dynamic_cast<const PxEntity*>(&object);
  if (entity && !entity->is_empty()) box.Merge(entity->GetWorldBoundingBox());
  if (const PxObjectList* children = object.child_group()) {
    for (const RefPtr<PxObject>& child : children->members()) {
      box.Merge(GetBoundsWithChildren(*child));
    }
  }
  return box;
}

}  // namespace

bool StaticObjects::Add(RefPtr<PxObject> object) {
  if (!object || std::ranges::count(objects_, object) > 0) return false;
  object->SetScene(scene_.world());
  objects_.push_back(std::move(object));
  tree_.Clear();
  return true;
}

bool StaticObjects::Remove(PxObject* object) {
  const auto place = std::ranges::find(objects_, object, &RefPtr<PxObject>::get);
  if (place == objects_.end()) return false;
  // Has to come before the erase, which may drop the last reference.
  object->SetScene(nullptr);
  objects_.erase(place);
  tree_.Clear();
  return true;
}

void StaticObjects::Clear() {
  // The list is already empty while the loop runs, and the exchanged copy keeps the objects alive
  // until it ends.
  for (const RefPtr<PxObject>& object : std::exchange(objects_, {})) object->SetScene(nullptr);
  tree_.Clear();
}

PxObject* StaticObjects::Find(std::string_view name) const {
  const auto found =
      std::ranges::find_if(objects_, [name](const auto& object) { return object->name == name; });
  return found != objects_.end() ? found->get() : nullptr;
}

void StaticObjects::BuildTree() const {
  std::vector<PxObject*> objects;
  BoundingBox bounds;
  for (const RefPtr<PxObject>& object : objects_) {
    objects.push_back(object.get());
    bounds.Merge(GetBoundsWithChildren(*object));
  }
  tree_.Build(std::span(objects), kLeafCapacity, bounds, GetBoundsWithChildren, kDepthBudget);
}

std::vector<RefPtr<PxObject>> StaticObjects::FindNearCamera() const {
  if (objects_.empty() || !scene_.main_camera()) return {};
  if (!tree_.root()) BuildTree();
  const Vector3 eye = scene_.main_camera()->eye;
  const float reach = scene_.partition_view_test_distance;
  std::vector<RefPtr<PxObject>> found;
  tree_.VisitSphere(eye, reach, [&](const PartitionNode<PxObject>& node) {
    for (PxObject* object : node.objects) {
      // A node may reach beyond the sphere, so each object is tested again, with its box as it is
      // now.
      if (GetBoundsWithChildren(*object).OverlapsSphere(eye, reach)) found.emplace_back(object);
    }
    return true;
  });
  return found;
}

}  // namespace quorli
