/*
 * Prepares skinned meshes for a device with limits on bones per draw and weights per vertex, and
 * can also skin on the processor. Partition picks the strongest bones of each vertex, cuts the
 * subsets into runs of triangles whose bones fit one palette, duplicates vertices that several
 * runs share, and writes palette slots and weights into the new vertices. SkinInfo keeps the
 * result, and SetBoneMatrices loads the palette of one subset. Vertices name slots and not bones,
 * so each subset has to be drawn with its own palette.
 */
#include "kit/engine/mesh/skin.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <utility>

#include "kit/engine/device/dx_device.h"

namespace quorli {
namespace {

// Bone numbers end at 254, because Allocate keeps at most kMaxBones, so 255 is free as a marker.
constexpr uint8_t kNoBone = 255;

// The strongest bones of one vertex.
struct VertexBones {
  // Fills free slots from the front, then replaces the weakest bone if the new one is stronger.
  // With two slots at 0.5 and 0.3, an offer of 0.4 takes the place of 0.3, while another 0.3 is
  // turned away.
  void Offer(uint8_t bone, float weight, int slots) {
    int slot = std::find(bones.begin(), bones.begin() + slots, kNoBone) - bones.begin();
    if (slot == slots) {
      slot = std::min_element(weights.begin(), weights.begin() + slots) - weights.begin();
      if (weight <= weights[slot]) return;
    }
    bones[slot] = bone;
    weights[slot] = weight;
  }

  // The list names four values; with a larger kMaxBlendWeights the rest would start as bone 0 and
  // not as free.
  std::array<uint8_t, DxDevice::kMaxBlendWeights> bones = {kNoBone, kNoBone, kNoBone, kNoBone};
  std::array<float, DxDevice::kMaxBlendWeights> weights = {};
};

std::vector<VertexBones> FindVertexBones(const Skin& skin, int slots) {
  std::vector<VertexBones> vertices(skin.vertex_count());
  for (size_t bone = 0; bone < skin.bones().size(); ++bone) {
    for (const auto [vertex, weight] : skin.bones()[bone].influences) {
      vertices[vertex].Offer(bone, weight, slots);
    }
  }
  return vertices;
}

// The palette, and behind it the triangle's bones that it lacks.
std::vector<int> WithBonesOf(const TriangleIndices& corners, std::span<const VertexBones> vertices,
                             std::vector<int> palette = {}) {
  for (const uint32_t vertex : corners) {
    for (const int bone : vertices[vertex].bones) {
      if (bone != kNoBone && std::ranges::count(palette, bone) == 0) palette.push_back(bone);
    }
  }
  return palette;
}

// Cuts the mesh's subsets wherever the palette is full. Empty when a triangle fits into none.
std::vector<MeshSubset> FindPartitions(const MeshBuffer& mesh,
                                       std::span<const VertexBones> vertices, size_t max_bones) {
  std::vector<MeshSubset> partitions;
  for (MeshSubset subset : mesh.subsets()) {
    // Taking the count out leaves the subset as an empty template, from which each of its
    // partitions is started.
    const uint32_t end = subset.first_triangle + std::exchange(subset.triangle_count, 0);
    partitions.push_back(subset);
    for (uint32_t t = subset.first_triangle; t < end; ++t) {
      const TriangleIndices corners = mesh.GetTriangle(t);
      std::vector<int> palette = WithBonesOf(corners, vertices, partitions.back().bone_palette);
      // With room for 4 bones, a palette of 0, 1, 2 and a triangle on 2, 3, 4 would make 5, so the
      // triangle opens a new partition with the palette 2, 3, 4.
      if (palette.size() > max_bones) {
        palette = WithBonesOf(corners, vertices);
        if (palette.size() > max_bones) return {};
        partitions.emplace_back(subset).first_triangle = t;
      }
      partitions.back().bone_palette = std::move(palette);
      ++partitions.back().triangle_count;
    }
  }
  // All palettes get the same length; SetBoneMatrices skips the -1 entries.
  for (MeshSubset& partition : partitions) partition.bone_palette.resize(max_bones, -1);
  return partitions;
}

DxVertexDeclaration WithBlendElements(DxVertexDeclaration layout, int weight_count) {
  if (FindVertexElement(layout, VertexUsage::kBlendIndices)) return layout;
  // The type's number is the weight count less one, 2 for three weights, so VertexType has to keep
  // its first values in that order.
  layout.insert(layout.begin() + 1, {{VertexUsage::kBlendWeights, VertexType(weight_count - 1)},
                                     {VertexUsage::kBlendIndices, VertexType::kBytes4}});
  return layout;
}

// Which vertex of the source each vertex of the partitioned mesh is, and whose palette it uses.
struct SplitVertices {
  std::vector<uint32_t> sources;
  std::vector<const MeshSubset*> owners;
};

// A vertex belongs to the first partition that uses it; each later one gets a copy.
SplitVertices SplitSharedVertices(std::span<const MeshSubset> partitions,
                                  std::span<TriangleIndices> triangles, size_t vertex_count) {
  SplitVertices split{std::vector<uint32_t>(vertex_count),
                      std::vector<const MeshSubset*>(vertex_count)};
  std::iota(split.sources.begin(), split.sources.end(), 0);
  for (const MeshSubset& partition : partitions) {
    std::unordered_map<uint32_t, uint32_t> copies;
    for (auto& corners : triangles.subspan(partition.first_triangle, partition.triangle_count)) {
      for (uint32_t& vertex : corners) {
        if (!split.owners[vertex]) split.owners[vertex] = &partition;
        if (split.owners[vertex] == &partition) continue;
        // If vertex 7 of 100 belongs to an earlier partition, the first copy gets the number 100
        // and sources[100] is 7. Further corners of this partition on 7 find that copy in the map.
        const auto [copy, is_new] = copies.emplace(vertex, split.sources.size());
        if (is_new) {
          split.sources.push_back(vertex);
          split.owners.push_back(&partition);
        }
        vertex = copy->second;
      }
    }
  }
  return split;
}

bool WriteBlendElements(DxVertexBuffer& buffer, const SplitVertices& split,
                        std::span<const VertexBones> vertices) {
  std::vector<decltype(VertexBones::bones)> slots(split.sources.size());
  std::vector<decltype(VertexBones::weights)> weights(split.sources.size());
  for (size_t v = 0; v < split.sources.size(); ++v) {
    if (!split.owners[v]) continue;
    const std::vector<int>& palette = split.owners[v]->bone_palette;
    const VertexBones& source = vertices[split.sources[v]];
    const float sum = std::accumulate(source.weights.begin(), source.weights.end(), 0.f);
    for (size_t k = 0; k < source.bones.size() && source.bones[k] != kNoBone; ++k) {
      // What is stored is the place in the palette, not the bone's number: bone 9 in a palette of
      // 4, 9 becomes 1.
      slots[v][k] = std::ranges::find(palette, source.bones[k]) - palette.begin();
      // Makes up for bones that found no slot: 0.5 and 0.3 become 0.625 and 0.375. A sum of 0 is
      // not divided by.
      weights[v][k] = sum > 0 ? source.weights[k] / sum : source.weights[k];
    }
  }
  const auto element = FindVertexElement(buffer.declaration(), VertexUsage::kBlendWeights);
  return element && ScatterStrided(slots, buffer, VertexUsage::kBlendIndices) &&
         ScatterStrided(weights, buffer, VertexUsage::kBlendWeights, 0,
                        GetVertexTypeSize(buffer.declaration()[element->index].type));
}

}  // namespace

void Skin::Allocate(size_t vertex_count, size_t bone_count) {
  vertex_count_ = vertex_count;
  // Bones beyond the limit are dropped, and SetBone returns false for them.
  bones_.assign(std::min(bone_count, kMaxBones), {});
}

bool Skin::SetBone(size_t index, SkinBone bone) {
  const auto is_vertex = [&](SkinInfluence influence) { return influence.vertex < vertex_count_; };
  if (index >= bones_.size() || !std::ranges::all_of(bone.influences, is_vertex)) return false;
  bones_[index] = std::move(bone);
  return true;
}

int Skin::MaxInfluencesPerVertex() const {
  std::vector<int> counts(vertex_count_);
  int most = 0;
  for (const SkinBone& bone : bones_) {
    // Every influence counts, even one of weight 0, so the result can exceed what a vertex can
    // carry; Rebuild caps it.
    for (const SkinInfluence each : bone.influences) most = std::max(most, ++counts[each.vertex]);
  }
  return most;
}

int Skin::MaxBonesPerTriangle(const MeshBuffer& mesh) const {
  if (mesh.vertex_count() != vertex_count_) return -1;
  const std::vector<VertexBones> vertices = FindVertexBones(*this, DxDevice::kMaxBlendWeights);
  size_t most = 0;
  for (const TriangleIndices& corners : mesh.GetTriangles()) {
    most = std::max(most, WithBonesOf(corners, vertices).size());
  }
  return most;
}

RefPtr<MeshBuffer> Skin::Partition(const MeshBuffer& source, int max_bones,
                                   int weights_per_vertex) const {
  if (vertex_count_ == 0 || source.vertex_count() != vertex_count_ || max_bones < 1 ||
      max_bones > int{kMaxBones} || weights_per_vertex < 1 ||
      weights_per_vertex > DxDevice::kMaxBlendWeights) {
    return nullptr;
  }
  auto mesh = MakeRef<MeshBuffer>();
  const DxVertexDeclaration layout =
      WithBlendElements(source.vertex_buffer().declaration(), weights_per_vertex);
  // Sorting comes before the cut, since a partition is a run of neighbouring triangles. Vertices
  // have to keep their numbers here, because the skin's influences refer to those of the source.
  if (!source.CopyTo(*mesh, layout) ||
      !mesh->Optimize(MeshBuffer::kSortByAttribute | MeshBuffer::kOrderForVertexCache)) {
    return nullptr;
  }
  const std::vector<VertexBones> vertices = FindVertexBones(*this, weights_per_vertex);
  std::vector<MeshSubset> partitions = FindPartitions(*mesh, vertices, max_bones);
  std::vector<TriangleIndices> triangles = mesh->GetTriangles();
  // The split points into `partitions`, so that vector must not change until the blend elements
  // are written; this is why SetSubsets comes last.
  const SplitVertices split = SplitSharedVertices(partitions, triangles, vertex_count_);
  if (partitions.empty() || !mesh->RebuildVertices(split.sources, triangles) ||
      !WriteBlendElements(mesh->vertex_buffer(), split, vertices)) {
    return nullptr;
  }
  mesh->SetSubsets(std::move(partitions));
  return mesh;
}

void Skin::Deform(std::span<const Matrix> matrices, std::span<Vector3> positions,
                  std::span<Vector3> normals) const {
  const auto deform = [&](std::span<Vector3> values, auto transform) {
    if (values.size() != vertex_count_) return;
    // Each bone starts from the undeformed value and adds its weighted shift. At x = 1, two bones
    // of weight 0.5 that shift by 2 and by 0 give 1 + 1 + 0 = 2. A vertex without influences stays
    // where it is.
    const std::vector<Vector3> rest(values.begin(), values.end());
    for (size_t bone = 0; bone < std::min(bones_.size(), matrices.size()); ++bone) {
      for (const auto [vertex, weight] : bones_[bone].influences) {
        values[vertex] += ((matrices[bone].*transform)(rest[vertex]) - rest[vertex]) * weight;
      }
    }
  };
  deform(positions, &Matrix::TransformPoint);
  deform(normals, &Matrix::TransformNormal);
}

bool SkinInfo::Rebuild(const MeshBuffer& mesh) {
  RefPtr<MeshBuffer> partitioned =
      skin_.Partition(mesh, std::min<int>(skin_.bones().size(), DxDevice::kMaxBoneMatrices),
                      std::min(skin_.MaxInfluencesPerVertex(), DxDevice::kMaxBlendWeights));
  if (!partitioned) return false;
  partitioned_ = std::move(partitioned);
  return true;
}

void SkinInfo::SetBoneMatrices(size_t subset, BoneMatrices bones) const {
  if (!partitioned_ || subset >= partitioned_->subsets().size()) return;
  DxDevice& device = GetDxDevice();
  const std::vector<int>& palette = partitioned_->subsets()[subset].bone_palette;
  for (size_t slot = 0; slot < palette.size(); ++slot) {
    // An unused entry of -1 turns into a huge number and fails the next test.
    const size_t bone = palette[slot];
    if (bone >= bones.size()) continue;
    const Matrix matrix = skin_.bones()[bone].offset * *bones[bone];
    if (palette.size() > 1) {
      device.SetBoneMatrix(slot, matrix);
    } else {
      device.SetTransform(TransformKind::kWorld, matrix);
    }
  }
  // Set on each call, so that a subset with a single bone switches off the skinning that an
  // earlier one left on.
  device.SetRenderState(RenderState::kSkinning, palette.size() > 1);
}

}  // namespace quorli
