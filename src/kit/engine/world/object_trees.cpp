#include "kit/engine/world/object_trees.h"

#include <algorithm>
#include <utility>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/mesh/clump.h"
#include "kit/engine/world/world_base.h"

namespace quorli {
namespace {

constexpr int kDepthBudget = 10;
constexpr int kAtomicsPerLeaf = 10;
constexpr int kLightsPerLeaf = 8;

// Takes enabled lights while there is room.
struct LightCollector {
  void Add(LightSource* light) {
    if (light->IsEnabled() && count < lights.size()) lights[count++] = light;
  }

  std::span<LightSource*> lights;
  size_t count = 0;
};

// Both lists hold pairs of points. Those of `points` are in order of their first point's distance.
void MergePairs(std::span<const GroundPoint> more, GroundPoint start,
                std::vector<GroundPoint>& points) {
  for (size_t first = 0; first < more.size(); first += 2) {
    const auto pair = more.subspan(first, std::min<size_t>(2, more.size() - first));
    size_t place = 0;
    while (place < points.size() && Distance(start, points[place]) <= Distance(start, pair[0])) {
      place += 2;
    }
    points.insert(points.begin() + std::min(place, points.size()), pair.begin(), pair.end());
  }
}

}  // namespace

bool AtomicTree::AddClump(const Clump& clump) {
  if (clump.atomics().empty() || std::ranges::count(atomics_, clump.GetAtomic(0)) > 0) return false;
  for (const auto& atomic : clump.atomics()) atomics_.push_back(atomic.get());
  return is_dirty_ = true;
}

bool AtomicTree::RemoveClump(const Clump& clump) {
  const auto belongs = [&](const Atomic* atomic) { return atomic->clump() == &clump; };
  if (std::erase_if(atomics_, belongs) == 0) return false;
  RemoveIf(belongs);
  return is_dirty_ = true;
}

void AtomicTree::Rebuild() {
  if (!std::exchange(is_dirty_, false)) return;
  BoundingBox box;
  for (const Atomic* atomic : atomics_) box.Merge(atomic->GetWorldBoundingBox());
  std::vector<Atomic*> offered = atomics_;
  Build(offered, kAtomicsPerLeaf, box, std::mem_fn(&Atomic::GetWorldBoundingBox), kDepthBudget);
}

template <typename BoxTest, typename SphereTest, typename Visitor>
void AtomicTree::VisitAtomics(BoxTest box_test, SphereTest sphere_test, Visitor visit) const {
  VisitWhere(box_test, [&](const Node& node) {
    for (Atomic* atomic : node.objects) {
      if (sphere_test(atomic->GetWorldBoundingSphere())) visit(*atomic);
    }
    return true;
  });
}

template <typename Visitor>
void AtomicTree::VisitAtomicsOnSegment(Vector3 start, Vector3 end, Visitor visit) const {
  const auto meets = [&](const auto& bounds) { return bounds.IntersectsSegment(start, end); };
  VisitAtomics(meets, meets, visit);
}

void AtomicTree::ForEachTriangleInBox(const BoundingBox& box,
                                      const TriangleCallback& callback) const {
  VisitAtomics([&](const BoundingBox& node) { return node.Overlaps(box); },
               [&](const BoundingSphere& s) { return box.OverlapsSphere(s.center, s.radius); },
               [&](const Atomic& atomic) { atomic.ForEachTriangleInBox(box, callback); });
}

void AtomicTree::ForEachTriangleInSphere(Vector3 center, float radius,
                                         const TriangleCallback& callback) const {
  VisitAtomics(
      [&](const BoundingBox& node) { return node.OverlapsSphere(center, radius); },
      [&](const BoundingSphere& sphere) { return sphere.Overlaps(center, radius); },
      [&](const Atomic& atomic) { atomic.ForEachTriangleInSphere(center, radius, callback); });
}

void AtomicTree::ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                          const TriangleCallback& callback) const {
  VisitAtomicsOnSegment(start, end, [&](const Atomic& atomic) {
    atomic.ForEachTriangleOnSegment(start, end, callback);
  });
}

float AtomicTree::IntersectSegment(Vector3 start, Vector3 end, Triangle* hit) const {
  NearestHit nearest{start, end};
  VisitAtomicsOnSegment(start, end, [&](const Atomic& atomic) {
    Triangle triangle;
    nearest.Offer(atomic.IntersectSegment(start, end, &triangle), triangle);
  });
  return nearest.Report(hit);
}

bool AtomicTree::FindCrossingsXZ(Vector3 start, Vector3 end,
                                 std::vector<GroundPoint>* points) const {
  bool found = false;
  const auto meets = [&](const auto& bounds) {
    return (points || !found) && bounds.IntersectsSegmentXZ(start, end);
  };
  VisitAtomics(meets, meets, [&](Atomic& atomic) {
    const SegmentContact contact = atomic.ClassifySegment(start, end);
    if (!points || !contact.any()) {
      found |= contact.any();
      return;
    }
    std::vector<GroundPoint> crossings;
    if (contact.starts_inside) crossings.push_back(GroundPoint::Below(start));
    atomic.IntersectBoundaryEdges(start, end, crossings);
    if (contact.ends_inside) crossings.push_back(GroundPoint::Below(end));
    found |= !crossings.empty();
    MergePairs(crossings, GroundPoint::Below(start), *points);
  });
  return found;
}

void AtomicTree::DrawHighlighted(uint32_t argb) const {
  const ViewCamera* camera = ViewCamera::Current();
  if (!camera) return;
  RenderMaterial highlight;
  highlight.color = UnpackColor(argb);
  std::swap(highlight.color.r, highlight.color.b);
  const DxStateGuard guard;
  DxDevice& device = GetDxDevice();
  device.SetDepthBias(0, -1.f / 65536);
  device.SetRenderState(RenderState::kLighting, false);
  highlight.Apply();
  VisitAtomics([&](const BoundingBox& node) { return camera->IsBoxVisible(node); },
               [&](const BoundingSphere& s) { return camera->IsSphereVisible(s.center, s.radius); },
               [&](const Atomic& atomic) {
                 const MeshBuffer& mesh = *atomic.geometry()->mesh();
                 device.SetTransform(TransformKind::kWorld, atomic.frame()->world);
                 for (size_t i = 0; i < mesh.subsets().size(); ++i) mesh.DrawSubset(i);
               });
}

std::vector<LightSource*> LightManager::GetLights() const {
  std::vector<LightSource*> lights = global_lights_;
  lights.insert(lights.end(), tree_lights_.begin(), tree_lights_.end());
  lights.insert(lights.end(), pending_lights_.begin(), pending_lights_.end());
  return lights;
}

bool LightManager::AddLight(LightSource& light) {
  if (std::ranges::count(GetLights(), &light) > 0) return false;
  if (light.GetType() == LightType::kDirectional) {
    global_lights_.push_back(&light);
  } else {
    pending_lights_.push_back(&light);
    is_dirty_ = true;
  }
  return true;
}

bool LightManager::RemoveLight(const LightSource& light) {
  if (std::erase(global_lights_, &light) > 0) return true;
  if (std::erase(pending_lights_, &light) + std::erase(tree_lights_, &light) == 0) return false;
  RemoveIf([&](const LightSource* each) { return each == &light; });
  return is_dirty_ = true;
}

void LightManager::Rebuild() {
  const auto reach_of = [](const LightSource& light) {
    const Vector3 reach = Vector3{1, 1, 1} * light.GetRange();
    return BoundingBox{light.record().position - reach, light.record().position + reach};
  };
  const auto is_unmoved = [&](const LightSource* light, const BoundingBox& built) {
    return reach_of(*light).min == built.min && reach_of(*light).max == built.max;
  };
  if (!std::exchange(is_dirty_, false) && std::ranges::equal(tree_lights_, reaches_, is_unmoved)) {
    return;
  }
  tree_lights_.insert(tree_lights_.end(), pending_lights_.begin(), pending_lights_.end());
  pending_lights_.clear();
  reaches_.clear();
  for (const LightSource* light : tree_lights_) reaches_.push_back(reach_of(*light));
  std::vector<LightSource*> offered = tree_lights_;
  Build(offered, kLightsPerLeaf, world_.GetBoundingBox(), reach_of, kDepthBudget);
}

int LightManager::GatherLights(Vector3 center, float radius, std::span<LightSource*> lights) const {
  LightCollector found{lights};
  for (LightSource* light : global_lights_) found.Add(light);
  VisitSphere(center, radius, [&](const Node& node) {
    for (LightSource* light : node.objects) {
      const BoundingSphere reach{light->record().position, light->GetRange()};
      if (reach.Overlaps(center, radius)) found.Add(light);
    }
    return true;
  });
  for (LightSource* light : pending_lights_) found.Add(light);
  return found.count;
}

bool LightBoxTree::AddLight(LightSource& light, const BoundingBox& box) {
  if (std::ranges::count(entries_, &light, &BoxedLight::light) > 0) return false;
  entries_.push_back({box, &light});
  return is_dirty_ = true;
}

bool LightBoxTree::RemoveLight(const LightSource& light) {
  const auto entry = std::ranges::find(entries_, &light, &BoxedLight::light);
  if (entry == entries_.end()) return false;
  RemoveIf([&](const BoxedLight* each) { return each == &*entry; });
  entries_.erase(entry);
  return is_dirty_ = true;
}

void LightBoxTree::Rebuild() {
  if (!std::exchange(is_dirty_, false)) return;
  std::vector<BoxedLight*> offered;
  for (BoxedLight& entry : entries_) offered.push_back(&entry);
  Build(offered, kLightsPerLeaf, world_.GetBoundingBox(), std::mem_fn(&BoxedLight::box),
        kDepthBudget);
}

int LightBoxTree::GatherLights(Vector3 center, float radius, std::span<LightSource*> lights) const {
  LightCollector found{lights};
  VisitSphere(center, radius, [&](const Node& node) {
    for (const BoxedLight* entry : node.objects) {
      if (entry->box.OverlapsSphere(center, radius)) found.Add(entry->light);
    }
    return true;
  });
  return found.count;
}

}  // namespace quorli
