/*
 * Finds the meshes and lights near a place without testing whole lists. Each class keeps a plain
 * list and a tree derived from it; a change only raises is_dirty_, and queries call Rebuild before
 * they read a node. Nodes are a coarse filter, so each object found is tested again by its own
 * bounds. Mesh queries then pass on to the atomics, and light queries end in PickLights. Listed
 * objects must be removed before they die.
 */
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

// Those that are enabled, as far as there is room. Where the device can't take all, the strongest
// at the point come first.
int PickLights(std::vector<LightSource*> reaching, Vector3 point, std::span<LightSource*> lights) {
  // Tested here and not when the tree is built, so switching a light on or off needs no rebuild.
  std::erase_if(reaching, [](const LightSource* light) { return !light->IsEnabled(); });
  // Equal intensities keep the order in which they were gathered. Up to the device's limit nothing
  // is sorted, and a shorter span just loses the last ones.
  if (reaching.size() > DxDevice::kMaxLights) {
    std::ranges::stable_sort(reaching, std::greater(), [&](const LightSource* light) {
      return light->EstimateIntensity(point);
    });
  }
  // Slots past the count are left as they were.
  const size_t count = std::min(reaching.size(), lights.size());
  std::copy_n(reaching.begin(), count, lights.begin());
  return count;
}

}  // namespace

bool AtomicTree::AddClump(const Clump& clump) {
  // One atomic stands for the clump, because its atomics are listed and removed together.
  if (clump.atomics().empty() || std::ranges::count(atomics_, clump.GetAtomic(0)) > 0) return false;
  for (const auto& atomic : clump.atomics()) atomics_.push_back(atomic.get());
  return is_dirty_ = true;
}

bool AtomicTree::RemoveClump(const Clump& clump) {
  // Each listed atomic is asked for its clump, so all of them must still be alive here.
  const auto belongs = [&](const Atomic* atomic) { return atomic->clump() == &clump; };
  if (std::erase_if(atomics_, belongs) == 0) return false;
  return is_dirty_ = true;
}

void AtomicTree::Rebuild() {
  if (!std::exchange(is_dirty_, false)) return;
  // The root box comes from the atomics themselves, so they needn't lie inside the world's box.
  BoundingBox box;
  for (const Atomic* atomic : atomics_) box.Merge(atomic->GetWorldBoundingBox());
  std::vector<Atomic*> offered = atomics_;
  Build(offered, kAtomicsPerLeaf, box, std::mem_fn(&Atomic::GetWorldBoundingBox), kDepthBudget);
}

template <typename BoxTest, typename SphereTest, typename Visitor>
void AtomicTree::VisitAtomics(BoxTest box_test, SphereTest sphere_test, Visitor visit) {
  Rebuild();
  VisitWhere(box_test, [&](const Node& node) {
    for (Atomic* atomic : node.objects) {
      // The sphere is current but the node dates from the last rebuild, so an atomic that moved
      // without MarkMoved can be missed.
      if (sphere_test(atomic->GetWorldBoundingSphere())) visit(*atomic);
    }
    return true;
  });
}

template <typename Visitor>
void AtomicTree::VisitAtomicsOnSegment(Vector3 start, Vector3 end, Visitor visit) {
  VisitAtomics([&](const BoundingBox& node) { return Reaches(node, start, end); },
               [&](const BoundingSphere& s) { return s.IntersectsSegment(start, end); }, visit);
}

void AtomicTree::ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) {
  VisitAtomics([&](const BoundingBox& node) { return node.Overlaps(box); },
               [&](const BoundingSphere& s) { return box.OverlapsSphere(s.center, s.radius); },
               [&](const Atomic& atomic) { atomic.ForEachTriangleInBox(box, callback); });
}

void AtomicTree::ForEachTriangleInSphere(Vector3 center, float radius,
                                         const TriangleCallback& callback) {
  VisitAtomics(
      [&](const BoundingBox& node) { return node.OverlapsSphere(center, radius); },
      [&](const BoundingSphere& sphere) { return sphere.Overlaps(center, radius); },
      [&](const Atomic& atomic) { atomic.ForEachTriangleInSphere(center, radius, callback); });
}

void AtomicTree::ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                          const TriangleCallback& callback) {
  VisitAtomicsOnSegment(start, end, [&](const Atomic& atomic) {
    atomic.ForEachTriangleOnSegment(start, end, callback);
  });
}

float AtomicTree::IntersectSegment(Vector3 start, Vector3 end, Triangle* hit) {
  NearestHit nearest{start, end};
  // The segment isn't shortened after a hit. Each atomic whose sphere it meets is asked, and
  // NearestHit keeps the closest answer.
  VisitAtomicsOnSegment(start, end, [&](const Atomic& atomic) {
    Triangle triangle;
    nearest.Offer(atomic.IntersectSegment(start, end, &triangle), triangle);
  });
  return nearest.Report(hit);
}

bool AtomicTree::FindCrossingsXZ(Vector3 start, Vector3 end, std::vector<GroundPoint>* points) {
  GroundCover cover(start, end);
  // The cover also sees a wall right behind the end.
  constexpr float kMargin = 1;
  // Widens boxes and spheres so that meshes just past the segment reach the cover. With an end at
  // x = 10, a box that starts at 10.5 is tested as from 9.5. Height plays no part, so Y needs no
  // margin.
  const Vector3 margin{kMargin, 0, kMargin};
  VisitAtomics(
      [&](const BoundingBox& node) {
        return BoundingBox{node.min - margin, node.max + margin}.IntersectsSegmentXZ(start, end);
      },
      [&](const BoundingSphere& sphere) {
        return BoundingSphere{sphere.center, sphere.radius + kMargin}.IntersectsSegmentXZ(start,
                                                                                          end);
      },
      [&](const Atomic& atomic) { atomic.AddTo(cover); });
  const std::vector<GroundPoint> crossings = cover.FindCrossings();
  if (points) *points = crossings;
  return !crossings.empty();
}

void AtomicTree::DrawHighlighted(uint32_t argb) {
  const ViewCamera* camera = ViewCamera::Current();
  if (!camera) return;
  RenderMaterial highlight;
  highlight.color = UnpackColor(argb);
  // UnpackColor has red and blue the other way round from 0xAARRGGBB; without the swap 0xFFFF0000
  // would show blue.
  std::swap(highlight.color.r, highlight.color.b);
  const DxStateGuard guard;
  DxDevice& device = GetDxDevice();
  // The meshes were drawn before at the same depths; a slight bias towards the viewer lets this
  // second drawing win.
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
  lights.insert(lights.end(), local_lights_.begin(), local_lights_.end());
  return lights;
}

bool LightManager::AddLight(LightSource& light) {
  if (std::ranges::count(GetLights(), &light) > 0) return false;
  // The list is chosen once, by the type at this moment. RemoveLight searches both lists, so a
  // later change of type doesn't matter to it.
  const bool is_global = light.GetType() == LightType::kDirectional;
  (is_global ? global_lights_ : local_lights_).push_back(&light);
  return is_dirty_ = true;
}

bool LightManager::RemoveLight(const LightSource& light) {
  if (std::erase(global_lights_, &light) + std::erase(local_lights_, &light) == 0) return false;
  return is_dirty_ = true;
}

void LightManager::Rebuild() {
  if (!std::exchange(is_dirty_, false)) return;
  // A cube around the sphere of reach: at x = 10 with a range of 5, it spans 5 to 15. Directional
  // lights have no such extent and stay out of the tree.
  const auto reach_of = [](const LightSource& light) {
    const Vector3 reach = Vector3{1, 1, 1} * light.GetRange();
    return BoundingBox{light.record().position - reach, light.record().position + reach};
  };
  std::vector<LightSource*> offered = local_lights_;
  Build(offered, kLightsPerLeaf, world_.GetBoundingBox(), reach_of, kDepthBudget);
}

int LightManager::GatherLights(Vector3 center, float radius, std::span<LightSource*> lights) {
  Rebuild();
  // Directional lights reach every sphere, so they skip the tests. They go first, and keep that
  // place unless PickLights has to sort.
  std::vector<LightSource*> reaching = global_lights_;
  VisitSphere(center, radius, [&](const Node& node) {
    for (LightSource* light : node.objects) {
      const BoundingSphere reach{light->record().position, light->GetRange()};
      if (reach.Overlaps(center, radius)) reaching.push_back(light);
    }
    return true;
  });
  return PickLights(std::move(reaching), center, lights);
}

bool LightBoxTree::AddLight(LightSource& light, const BoundingBox& box) {
  if (std::ranges::count(entries_, &light, &BoxedLight::light) > 0) return false;
  entries_.push_back({box, &light});
  return is_dirty_ = true;
}

bool LightBoxTree::RemoveLight(const LightSource& light) {
  const auto entry = std::ranges::find(entries_, &light, &BoxedLight::light);
  if (entry == entries_.end()) return false;
  // The tree points at the erased entry until the next rebuild, which GatherLights runs before it
  // visits a node.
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

// The box alone decides whether a light reaches the sphere. Its type, position and range aren't
// looked at here, so a directional light also ends at its box.
int LightBoxTree::GatherLights(Vector3 center, float radius, std::span<LightSource*> lights) {
  Rebuild();
  std::vector<LightSource*> reaching;
  VisitSphere(center, radius, [&](const Node& node) {
    for (const BoxedLight* entry : node.objects) {
      if (entry->box.OverlapsSphere(center, radius)) reaching.push_back(entry->light);
    }
    return true;
  });
  return PickLights(std::move(reaching), center, lights);
}

}  // namespace quorli
