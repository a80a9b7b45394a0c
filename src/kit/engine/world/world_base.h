#pragma once

#include <string>
#include <vector>

#include "kit/engine/mesh/material_host.h"
#include "kit/engine/mesh/resource_stats.h"
#include "kit/engine/world/object_trees.h"

namespace quorli {

class Area;

// The ground and buildings of a scene, which never move: a sector world or a terrain. It also keeps
// the scene's lights, and its meshes that matter to others.
class WorldBase : public DxResource, public MaterialHost, public LightOwner {
 public:
  WorldBase() = default;
  WorldBase(const WorldBase&) = delete;
  WorldBase& operator=(const WorldBase&) = delete;
  ~WorldBase() override;

  virtual bool CreateEmpty(const BoundingBox& box) = 0;
  virtual bool Load(const std::string& path) = 0;
  virtual void Clear() = 0;
  virtual bool Save(const std::string& path) = 0;

  // Both need a current camera. A pass draws the opaque or the translucent materials only.
  virtual void Draw() = 0;
  virtual bool DrawPass(bool translucent) = 0;

  // The distance to the nearest hit, or kNoHit.
  virtual float IntersectSegment(Vector3 start, Vector3 end, Triangle* hit = nullptr) const = 0;
  float PickScreen(int x, int y) const;
  // These return whether they reported a triangle.
  virtual bool ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                        const TriangleCallback& callback) const = 0;
  virtual bool ForEachTriangleInBox(const BoundingBox& box,
                                    const TriangleCallback& callback) const = 0;
  virtual bool ForEachTriangleInSphere(Vector3 center, float radius,
                                       const TriangleCallback& callback) const = 0;
  // The same as lists. The last is for a pixel of the current camera.
  std::vector<Triangle> CollectTrianglesOnSegment(Vector3 start, Vector3 end) const;
  std::vector<Triangle> CollectTrianglesInBox(const BoundingBox& box) const;
  std::vector<Triangle> CollectTrianglesInSphere(Vector3 center, float radius) const;
  std::vector<Triangle> CollectTrianglesAtScreen(int x, int y) const;

  virtual BoundingBox GetBoundingBox() const = 0;
  virtual ResourceStats GetResourceStats() const = 0;
  bool SetMaterialDiffuse(int index, Vector3 rgb, float alpha) {
    return SetMaterialColour(index, rgb, alpha);
  }

  Area* owner() const { return owner_; }
  void set_owner(Area* owner) { owner_ = owner; }
  // The full path of its file.
  const std::string& name() const { return name_; }

  // The meshes that shadows fall on, that block the way, and that objects stand on.
  AtomicTree& receiver_tree() { return receiver_tree_; }
  AtomicTree& obstacle_tree() { return obstacle_tree_; }
  AtomicTree& floor_tree() { return floor_tree_; }
  LightManager& light_manager() { return light_manager_; }
  LightBoxTree& light_box_tree() { return light_box_tree_; }

  // For LightSource::SetOwner.
  bool AddLight(LightSource& light) override { return light_manager_.AddLight(light); }
  bool RemoveLight(LightSource& light) override { return light_manager_.RemoveLight(light); }
  void OnLightMoved() override { light_manager_.MarkMoved(); }
  // The lights that may reach the sphere, for ApplyLights.
  LightSet GatherLights(Vector3 center, float radius);

 protected:
  std::string name_;

 private:
  Area* owner_ = nullptr;
  AtomicTree receiver_tree_;
  AtomicTree obstacle_tree_;
  AtomicTree floor_tree_;
  LightManager light_manager_{*this};
  LightBoxTree light_box_tree_{*this};
};

}  // namespace quorli
