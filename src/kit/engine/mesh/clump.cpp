/*
 * Manages a tree of frames with the atomics hung on it, and draws registered clumps in groups. The
 * order of the atomics carries meaning: one flat list of materials serves the whole clump, and
 * TakeShare deals it out atomic by atomic in the order in which CopyMaterials filled it. Queries
 * first sort out atomics by their world bounding spheres and pass the rest on. ClumpRegistry
 * collects clumps by name, and DrawAll draws each group with shared materials and then empties it.
 */
#include "kit/engine/mesh/clump.h"

#include <algorithm>
#include <unordered_map>

namespace quorli {
namespace {

// Walks two trees of the same shape in step, siblings by the loop and children by recursion. The
// copy's links are followed without a check, so it must match the source frame for frame.
void PairFrames(const Frame* source, Frame* copy, std::unordered_map<const Frame*, Frame*>& pairs) {
  for (; source; source = source->next_sibling(), copy = copy->next_sibling()) {
    pairs[source] = copy;
    PairFrames(source->first_child(), copy->first_child(), pairs);
  }
}

// Cuts an atomic's share off the front of its clump's materials.
MaterialSpan TakeShare(const Atomic& atomic, MaterialSpan& materials) {
  // With 4 materials left for atomics that need 2 and 3, the first gets 2 and the second the
  // remaining 2. The caller's span shrinks with each call, so atomics must be visited in order and
  // none skipped. An empty span yields empty shares.
  const size_t count = atomic.geometry() ? atomic.geometry()->materials().size() : 0;
  const MaterialSpan share = materials.first(std::min(count, materials.size()));
  materials = materials.subspan(share.size());
  return share;
}

ResourceStats GetGeometryStats(const DcGeometry& geometry) {
  ResourceStats stats;
  const auto add_mesh = [&](const MeshBuffer& mesh) {
    stats.vertex_bytes += mesh.vertex_buffer().size();
    stats.index_bytes += mesh.index_buffer().size();
  };
  if (!geometry.mesh()) return stats;
  add_mesh(*geometry.mesh());
  stats.other_bytes += 12 * geometry.triangle_count();
  // The first null target ends the loop.
  for (size_t i = 0; const MorphTarget* target = geometry.GetMorphTarget(i); ++i) {
    if (target->buffer()) stats.vertex_bytes += target->buffer()->size();
  }
  if (const SkinInfo* info = geometry.skin_info(); info && info->partitioned_mesh()) {
    add_mesh(*info->partitioned_mesh());
    stats.other_bytes += 28 * info->partitioned_mesh()->subsets().size() +
                         sizeof(Matrix) * info->skin().bones().size();
  }
  return stats;
}

}  // namespace

// The registry holds plain pointers, so a clump must be gone from it before its memory is.
Clump::~Clump() { ClumpRegistry::Get().Unregister(*this); }

std::unique_ptr<Clump> Clump::Clone() const {
  auto copy = std::make_unique<Clump>();
  copy->root_ = root_->CloneHierarchy();
  std::unordered_map<const Frame*, Frame*> copied_frames;
  PairFrames(root_.get(), copy->root_.get(), copied_frames);
  for (const auto& atomic : atomics_) {
    // The copied atomic gets the frame that stands where the original's does. For an atomic
    // without a frame the lookup yields null, which leaves the copy without one too.
    copy->AddAtomic(atomic->Clone()).SetFrame(copied_frames[atomic->frame()]);
  }
  return copy;
}

void Clump::SetFrame(std::unique_ptr<Frame> root) {
  // The atomics point into the old tree, so they go before it does.
  atomics_.clear();
  root_ = std::move(root);
}

Atomic* Clump::GetAtomic(size_t index) const {
  // DrawAll relies on the null past the end to stop its loop.
  return index < atomics_.size() ? atomics_[index].get() : nullptr;
}

Atomic& Clump::AddAtomic(std::unique_ptr<Atomic> atomic) {
  atomic->clump_ = this;
  // The reference is to the atomic itself and not to its slot, so it stays valid when the vector
  // grows.
  return *atomics_.emplace_back(std::move(atomic));
}

Atomic& Clump::AddAtomic(RefPtr<DcGeometry> geometry, Frame& frame) {
  Atomic& atomic = AddAtomic(std::make_unique<Atomic>());
  atomic.SetGeometry(std::move(geometry));
  atomic.SetFrame(&frame);
  return atomic;
}

std::unique_ptr<Atomic> Clump::RemoveAtomic(const Atomic& atomic) {
  const auto place = std::ranges::find(atomics_, &atomic, &std::unique_ptr<Atomic>::get);
  if (place == atomics_.end()) return nullptr;
  std::unique_ptr<Atomic> removed = std::move(*place);
  // Later atomics move down by one, which changes the index that UV targets and material lists go
  // by. The removed atomic keeps its frame pointer, which still leads into this clump's tree.
  atomics_.erase(place);
  removed->clump_ = nullptr;
  return removed;
}

OwnedMaterials Clump::CopyMaterials() const {
  OwnedMaterials copies;
  for (const auto& atomic : atomics_) {
    // An atomic without a geometry adds nothing, just as TakeShare gives it nothing.
    if (!atomic->geometry()) continue;
    std::ranges::move(CloneMaterials(atomic->geometry()->materials()), std::back_inserter(copies));
  }
  return copies;
}

void Clump::ApplyUVPoses(MaterialSpan copies) const {
  for (size_t i = 0; i < atomics_.size(); ++i) {
    // Taken even if no pose targets this atomic, since the next share starts where this one ends.
    const MaterialSpan share = TakeShare(*atomics_[i], copies);
    for (const auto& [target, transform] : uv_player_.poses()) {
      // An animation may name atomics or materials that this clump lacks; such poses are passed
      // over.
      if (target.atomic != i || target.material >= share.size()) continue;
      RenderMaterial& material = *share[target.material];
      material.EnableTextureMatrix(target.stage, true);
      if (Matrix* matrix = material.GetTextureMatrix(target.stage)) *matrix = transform.ToMatrix();
    }
  }
}

void Clump::Render(MaterialSpan shown) {
  for (const auto& atomic : atomics_) atomic->Render(TakeShare(*atomic, shown));
}

void Clump::FreeArrays() {
  for (const auto& atomic : atomics_) {
    if (atomic->geometry()) atomic->geometry()->FreeArrays();
  }
}

ResourceStats Clump::GetResourceStats() const {
  ResourceStats stats{.texture_bytes = GetTextureBytes(CopyMaterials())};
  for (const auto& atomic : atomics_) {
    if (atomic->geometry()) stats += GetGeometryStats(*atomic->geometry());
  }
  return stats;
}

int Clump::BuildCollisionWorlds(int min_triangles, bool force) {
  int built = 0;
  for (const auto& atomic : atomics_) {
    const int triangles = atomic->geometry() ? atomic->geometry()->triangle_count() : 0;
    // The limit itself is excluded: with a minimum of 100, an atomic of 100 triangles is skipped
    // and one of 101 is built. With `force`, existing collision worlds are rebuilt.
    if (triangles > min_triangles && (force || !atomic->has_collision_world())) {
      built += atomic->BuildCollisionWorld();
    }
  }
  return built;
}

bool Clump::ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) const {
  bool found = false;
  for (const auto& atomic : atomics_) {
    const auto [center, radius] = atomic->GetWorldBoundingSphere();
    // `|=` doesn't cut the evaluation short, so later atomics still report their triangles after a
    // first find.
    if (box.OverlapsSphere(center, radius)) found |= atomic->ForEachTriangleInBox(box, callback);
  }
  return found;
}

bool Clump::ForEachTriangleInSphere(Vector3 center, float radius,
                                    const TriangleCallback& callback) const {
  bool found = false;
  for (const auto& atomic : atomics_) {
    if (!atomic->GetWorldBoundingSphere().Overlaps(center, radius)) continue;
    found |= atomic->ForEachTriangleInSphere(center, radius, callback);
  }
  return found;
}

bool Clump::ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                     const TriangleCallback& callback) const {
  bool found = false;
  for (const auto& atomic : atomics_) {
    if (!atomic->GetWorldBoundingSphere().IntersectsSegment(start, end)) continue;
    found |= atomic->ForEachTriangleOnSegment(start, end, callback);
  }
  return found;
}

float Clump::IntersectSegment(Vector3 start, Vector3 end, Triangle* hit) const {
  NearestHit nearest{start, end};
  for (const auto& atomic : atomics_) {
    if (!atomic->GetWorldBoundingSphere().IntersectsSegment(start, end)) continue;
    Triangle triangle;
    // Atomic::IntersectSegment returns world lengths, so hits on atomics of different scale can be
    // compared.
    nearest.Offer(atomic->IntersectSegment(start, end, &triangle), triangle);
  }
  return nearest.Report(hit);
}

ClumpRegistry& ClumpRegistry::Get() {
  // Never destroyed: static objects may hold clumps.
  static ClumpRegistry& registry = *new ClumpRegistry;
  return registry;
}

void ClumpRegistry::Register(Clump& clump, const std::string& name, MeshObject* object) {
  // An entry lasts until the next DrawAll, so a clump has to be registered again for each one.
  // Registered twice, it is drawn twice.
  entries_[name].push_back({&clump, object});
}

void ClumpRegistry::Unregister(const Clump& clump) {
  for (auto& [name, instances] : entries_) {
    // The name isn't known here, so each list is searched, and repeated entries go as well.
    std::erase_if(instances, [&](const Instance& instance) { return instance.clump == &clump; });
  }
}

void ClumpRegistry::DrawAll(const Prepare& prepare) {
  std::vector<const Matrix*> worlds;
  for (auto& [name, instances] : entries_) {
    // Emptied lists stay in the map under their names, and front() and back() below need at least
    // one instance.
    if (instances.empty()) continue;
    // Prepared once for the group, with the object registered last. `shown` only refers to these
    // materials, so they must live until the group is drawn.
    const OwnedMaterials materials =
        prepare ? prepare(name, instances.back().object) : OwnedMaterials();
    MaterialSpan shown = materials;
    // The first clump stands for the group: its atomics set the count, the shares and the geometry
    // drawn. Clumps under one name should therefore be copies of one model.
    for (size_t i = 0; const Atomic* model = instances.front().clump->GetAtomic(i); ++i) {
      const MaterialSpan share = TakeShare(*model, shown);
      worlds.clear();
      for (const Instance& instance : instances) {
        Atomic* atomic = instance.clump->GetAtomic(i);
        if (!atomic || !atomic->frame()) continue;
        // Posed and morphed atomics are drawn at once, one by one; the others only leave their
        // matrix for the shared draw below.
        if (atomic->HasOwnShape()) {
          atomic->Render(share);
        } else {
          worlds.push_back(&atomic->frame()->world);
        }
      }
      if (model->geometry()) model->geometry()->DrawInstances(worlds, share);
    }
    instances.clear();
  }
}

}  // namespace quorli
