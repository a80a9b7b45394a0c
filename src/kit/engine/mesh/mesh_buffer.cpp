/*
 * Keeps an indexed triangle mesh in device buffers and reworks it on the processor. The size of
 * the attribute list is the triangle count, so Create sets it last and Clear empties it. Larger
 * changes copy the triangles out, work on plain arrays and write them back through SetTriangles,
 * which checks each corner. Optimize runs its steps in a fixed order, since each relies on the
 * numbering that the one before it left.
 */
#include "kit/engine/mesh/mesh_buffer.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <utility>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/math/vertex_cache_optimizer.h"

namespace quorli {
namespace {

std::vector<uint32_t> CountTo(size_t count) {
  std::vector<uint32_t> numbers(count);
  std::iota(numbers.begin(), numbers.end(), 0);
  return numbers;
}

RefPtr<DxIndexBuffer> MakeIndexBuffer(size_t triangle_count, size_t vertex_count) {
  // With 65,535 vertices the highest index is 65,534 and 16 bits are used; one vertex more
  // switches to 32. A triangle then takes three times two or three times four bytes.
  const bool is_32_bit = vertex_count > 0xFFFF;
  RefPtr<DxIndexBuffer> buffer = GetDxDevice().CreateIndexBuffer();
  const bool made = buffer->Create(nullptr, triangle_count * (is_32_bit ? 12 : 6), is_32_bit);
  return made ? buffer : nullptr;
}

template <typename Index>
TriangleIndices ReadTriangle(const DxIndexBuffer& buffer, size_t triangle) {
  Index corners[3];
  // The buffer is plain bytes, so the corners are copied out. The caller must pick the index type
  // that fits the buffer's width.
  std::memcpy(corners, &buffer.bytes()[triangle * sizeof corners], sizeof corners);
  return {corners[0], corners[1], corners[2]};
}

template <typename Index>
bool WriteTriangles(DxIndexBuffer& buffer, std::span<const TriangleIndices> triangles) {
  const std::span<Index> indices = buffer.LockAs<Index>();
  // Index i is corner i % 3 of triangle i / 3. The loop runs over the buffer's size, so the caller
  // must bring as many triangles as it holds.
  for (size_t i = 0; i < indices.size(); ++i) indices[i] = triangles[i / 3][i % 3];
  return buffer.Unlock();
}

// For each vertex, the one that stands for all in its place.
std::vector<uint32_t> WeldVertices(const std::vector<Vector3>& positions, float epsilon) {
  // At first each vertex stands for itself, and a negative distance leaves it so.
  std::vector<uint32_t> welded = CountTo(positions.size());
  if (epsilon < 0) return welded;
  // Close points have close keys, so only a short run of the sorted list has to be searched.
  const auto key = [&](uint32_t v) { return positions[v].x + positions[v].y + positions[v].z; };
  std::vector<uint32_t> order = welded;
  std::ranges::sort(order, {}, key);
  for (auto first = order.begin(); first != order.end(); ++first) {
    // A welded vertex attracts no others. So each entry names a vertex that stands for itself, and
    // no chain has to be followed.
    if (welded[*first] != *first) continue;
    for (auto other = first + 1; other != order.end(); ++other) {
      // Points within epsilon differ by at most epsilon on each axis, so their sums differ by at
      // most three times that. With 0.1, keys of 2.0 and 2.35 are too far apart, and so are all
      // later ones.
      if (key(*other) - key(*first) > 3 * epsilon) break;
      if (Distance(positions[*first], positions[*other]) <= epsilon) welded[*other] = *first;
    }
  }
  return welded;
}

// Renumbers the triangles' corners without gaps. Returns the old number of each vertex left.
std::vector<uint32_t> CloseGaps(std::span<TriangleIndices> triangles, size_t vertex_count) {
  // The array serves twice: first it marks the vertices in use, then it holds their new numbers.
  std::vector<uint32_t> numbers(vertex_count);
  for (const TriangleIndices& corners : triangles) {
    for (const uint32_t vertex : corners) numbers[vertex] = true;
  }
  std::vector<uint32_t> kept;
  for (uint32_t vertex = 0; vertex < vertex_count; ++vertex) {
    // The exchange reads the mark while it stores the new number. If triangles use 0, 2 and 4 of
    // five vertices, those become 0, 1 and 2; the unused ones get a number too, but no corner asks
    // for it.
    if (std::exchange(numbers[vertex], kept.size())) kept.push_back(vertex);
  }
  for (TriangleIndices& corners : triangles) {
    for (uint32_t& vertex : corners) vertex = numbers[vertex];
  }
  return kept;
}

void SortByAttribute(std::vector<TriangleIndices>& triangles, std::vector<int32_t>& attributes) {
  std::vector<uint32_t> order = CountTo(triangles.size());
  // The sort is stable, so triangles of one attribute keep their order. Compared as unsigned, a
  // negative attribute goes to the end.
  std::ranges::stable_sort(order, {}, [&](uint32_t t) -> uint32_t { return attributes[t]; });
  const std::vector<TriangleIndices> old_triangles = triangles;
  const std::vector<int32_t> old_attributes = attributes;
  for (size_t i = 0; i < order.size(); ++i) {
    triangles[i] = old_triangles[order[i]];
    attributes[i] = old_attributes[order[i]];
  }
}

// Only neighbours in the list are joined: attributes 0, 0, 1, 0 give three subsets, two of them
// for 0. Sorting first gives one for each attribute.
std::vector<MeshSubset> FindSubsets(std::span<const TriangleIndices> triangles,
                                    std::span<const int32_t> attributes) {
  std::vector<MeshSubset> subsets;
  for (uint32_t first = 0, end = 0; first < triangles.size(); first = end) {
    uint32_t lowest = UINT32_MAX;
    uint32_t highest = 0;
    for (; end < triangles.size() && attributes[end] == attributes[first]; ++end) {
      lowest = std::min(lowest, std::ranges::min(triangles[end]));
      highest = std::max(highest, std::ranges::max(triangles[end]));
    }
    // The vertex range runs from the lowest to the highest corner, with any unused vertices
    // between. Corners from 4 to 9 give a first vertex of 4 and a count of 6.
    subsets.push_back({attributes[first], first, end - first, lowest, highest - lowest + 1});
  }
  return subsets;
}

void OrderForVertexCache(std::span<TriangleIndices> triangles, uint32_t first_vertex) {
  std::vector<int32_t> indices(triangles.size() * 3);
  // The optimizer gets numbers that start at 0 for this subset, and the offset is added back
  // afterwards.
  for (size_t i = 0; i < indices.size(); ++i) indices[i] = triangles[i / 3][i % 3] - first_vertex;
  VertexCacheOptimizer::Optimize(indices);
  for (size_t i = 0; i < indices.size(); ++i) triangles[i / 3][i % 3] = indices[i] + first_vertex;
}

std::vector<int32_t> FindFaceRemap(std::span<const TriangleIndices> before,
                                   std::span<const TriangleIndices> after) {
  std::map<TriangleIndices, int32_t> places;
  // A triangle is recognised by its three corners in order. Of identical triangles the first place
  // is kept, so they all map to the same number.
  for (size_t i = 0; i < after.size(); ++i) places.emplace(after[i], i);
  std::vector<int32_t> remap;
  for (const TriangleIndices& corners : before) remap.push_back(places[corners]);
  return remap;
}

}  // namespace

bool MeshBuffer::Create(size_t triangle_count, size_t vertex_count, VertexElements layout) {
  Clear();
  if (triangle_count == 0 || vertex_count == 0 || layout.empty()) return false;
  vertices_ = MakeVertexBuffer(vertex_count, layout);
  indices_ = MakeIndexBuffer(triangle_count, vertex_count);
  if (!vertices_ || !indices_) {
    Clear();
    return false;
  }
  // Until this line the triangle count is 0, which is also what a failed Create leaves.
  attributes_.resize(triangle_count);
  return true;
}

void MeshBuffer::Clear() {
  vertices_ = nullptr;
  indices_ = nullptr;
  attributes_.clear();
  subsets_.clear();
}

bool MeshBuffer::CopyTo(MeshBuffer& target, VertexElements layout) const {
  if (!vertices_) return false;
  if (layout.empty()) layout = vertices_->declaration();
  if (!target.Create(triangle_count(), vertex_count(), layout)) return false;

  const std::span<std::byte> bytes = target.vertices_->Lock();
  // Counts how often each usage has come up, so that the second texture coordinate of the target
  // is filled from the second of the source and not from the first.
  std::map<VertexUsage, int> seen;
  size_t offset = 0;
  for (const auto& [usage, type] : layout) {
    const int nth = seen[usage]++;
    const int source = FindVertexOffset(vertices_->declaration(), usage, nth);
    // Bytes are copied without conversion. The limit stops a wider target type from reading past
    // the end of a source vertex: at offset 24 of a 32-byte vertex, at most 8 bytes are taken.
    const int size = std::min(GetVertexTypeSize(type), vertices_->stride() - source);
    for (size_t v = 0; source >= 0 && v < vertex_count(); ++v) {
      std::memcpy(&bytes[v * target.vertices_->stride() + offset],
                  &vertices_->bytes()[v * vertices_->stride() + source], size);
    }
    offset += GetVertexTypeSize(type);
  }
  target.vertices_->Unlock();
  // The subsets are not copied. The target has none until Optimize or SetSubsets gives it some.
  target.attributes_ = attributes_;
  return target.SetTriangles(GetTriangles());
}

TriangleIndices MeshBuffer::GetTriangle(size_t index) const {
  return indices_->is_32_bit() ? ReadTriangle<uint32_t>(*indices_, index)
                               : ReadTriangle<uint16_t>(*indices_, index);
}

std::vector<TriangleIndices> MeshBuffer::GetTriangles() const {
  std::vector<TriangleIndices> triangles(triangle_count());
  for (size_t i = 0; i < triangles.size(); ++i) triangles[i] = GetTriangle(i);
  return triangles;
}

bool MeshBuffer::SetTriangles(std::span<const TriangleIndices> triangles) {
  if (!indices_ || triangles.size() != triangle_count()) return false;
  const size_t vertices = vertex_count();
  // Every corner is checked before the first one is written, so a refused list leaves the buffer
  // untouched.
  for (const TriangleIndices& corners : triangles) {
    if (std::ranges::max(corners) >= vertices) return false;
  }
  return indices_->is_32_bit() ? WriteTriangles<uint32_t>(*indices_, triangles)
                               : WriteTriangles<uint16_t>(*indices_, triangles);
}

Vector3 MeshBuffer::GetPosition(size_t vertex) const {
  Vector3 position;
  std::memcpy(&position, &vertices_->bytes()[vertex * vertices_->stride()], sizeof position);
  return position;
}

Triangle MeshBuffer::GetCorners(size_t triangle) const {
  const auto [a, b, c] = GetTriangle(triangle);
  return {GetPosition(a), GetPosition(b), GetPosition(c)};
}

bool MeshBuffer::RebuildVertices(std::span<const uint32_t> sources,
                                 std::span<const TriangleIndices> triangles) {
  // The new buffers are made beside the old ones, which are still needed as the source and stay in
  // place if this fails. Each source must be a vertex of the old buffer.
  RefPtr<DxVertexBuffer> vertices = MakeVertexBuffer(sources.size(), vertices_->declaration());
  // The new count may need another width of indices.
  RefPtr<DxIndexBuffer> indices = MakeIndexBuffer(triangle_count(), sources.size());
  if (!vertices || !indices) return false;
  const size_t stride = vertices_->stride();
  const std::span<std::byte> bytes = vertices->Lock();
  for (size_t v = 0; v < sources.size(); ++v) {
    std::memcpy(&bytes[v * stride], &vertices_->bytes()[sources[v] * stride], stride);
  }
  vertices->Unlock();
  // The swap must come before SetTriangles, which checks the corners against the new vertex count
  // and writes to the new indices. The subsets stay as they were, so the caller has to renew them.
  vertices_ = std::move(vertices);
  indices_ = std::move(indices);
  return SetTriangles(triangles);
}

bool MeshBuffer::DrawSubset(size_t index) const {
  if (index >= subsets_.size()) return false;
  DxDevice& device = GetDxDevice();
  device.SetStreamSource(vertices_.get());
  device.SetIndices(indices_.get());
  device.DrawIndexedPrimitive(PrimitiveType::kTriangleList, subsets_[index].first_triangle * 3,
                              subsets_[index].triangle_count);
  return true;
}

std::vector<int32_t> MeshBuffer::BuildAdjacency(float epsilon) const {
  std::vector<int32_t> neighbors(triangle_count() * 3, -1);
  if (!vertices_) return neighbors;
  const std::vector<uint32_t> welded =
      WeldVertices(GatherStrided<Vector3>(*vertices_, VertexUsage::kPosition), epsilon);

  // Neighbours run through the edge that they share in opposite directions.
  std::multimap<std::pair<uint32_t, uint32_t>, size_t> open_edges;
  // An edge is numbered 3t + k, as in the result. Each one looks for an open edge that runs the
  // other way and, if there is none, waits for a later triangle.
  for (size_t edge = 0; edge < neighbors.size(); ++edge) {
    const size_t triangle = edge / 3;
    const TriangleIndices corners = GetTriangle(triangle);
    const uint32_t from = welded[corners[edge % 3]];
    const uint32_t to = welded[corners[(edge + 1) % 3]];
    const auto own = std::span(neighbors).subspan(triangle * 3, 3);
    const auto [first, last] = open_edges.equal_range({to, from});
    // A triangle is never its own neighbour, and two triangles are linked across one edge at most,
    // even when they share more.
    const auto match = std::find_if(first, last, [&](const auto& open) {
      return open.second / 3 != triangle && std::ranges::count(own, open.second / 3) == 0;
    });
    if (match == last) {
      open_edges.emplace(std::pair(from, to), edge);
    } else {
      // For triangles (0, 1, 2) and (2, 1, 3), edge 3 runs from 2 to 1 and finds edge 1 open.
      // Entry 3 becomes 0 and entry 1 becomes 1. The matched edge is removed, so a third triangle
      // there has to find another partner.
      neighbors[edge] = match->second / 3;
      neighbors[match->second] = triangle;
      open_edges.erase(match);
    }
  }
  return neighbors;
}

bool MeshBuffer::ComputeNormals() {
  if (!vertices_) return false;
  TriangleMesh mesh;
  mesh.positions = GatherStrided<Vector3>(*vertices_, VertexUsage::kPosition);
  mesh.triangles = GetTriangles();
  mesh.ComputeNormals();
  return ScatterStrided(mesh.normals, *vertices_, VertexUsage::kNormal);
}

bool MeshBuffer::Optimize(int flags, std::vector<int32_t>* face_remap,
                          std::vector<int32_t>* vertex_remap) {
  if (!vertices_) return false;
  std::vector<TriangleIndices> triangles = GetTriangles();
  const size_t old_count = vertex_count();
  const bool compacts = (flags & kCompact) && !(flags & kKeepVertices);
  const std::vector<uint32_t> kept =
      compacts ? CloseGaps(triangles, old_count) : CountTo(old_count);
  // The buffers are rebuilt only if a vertex was dropped. Up to here just local copies have
  // changed, so a failure leaves the mesh as it was.
  if (kept.size() < old_count && !RebuildVertices(kept, triangles)) return false;
  if (vertex_remap) {
    vertex_remap->assign(kept.begin(), kept.end());
    // With vertices 0, 2 and 4 of five kept, the remap is 0, 2, 4, -1, -1.
    vertex_remap->resize(old_count, -1);
  }

  if (flags & kSortByAttribute) SortByAttribute(triangles, attributes_);
  subsets_ = FindSubsets(triangles, attributes_);
  if (flags & kOrderForVertexCache) {
    // Triangles are reordered only within their subset, so its triangle and vertex ranges stay
    // true.
    for (const MeshSubset& subset : subsets_) {
      OrderForVertexCache(
          std::span(triangles).subspan(subset.first_triangle, subset.triangle_count),
          subset.first_vertex);
    }
  }
  // The buffer still has the old triangle order here, but already the new vertex numbers, so the
  // corners can be compared. This must come before SetTriangles overwrites it.
  if (face_remap) *face_remap = FindFaceRemap(GetTriangles(), triangles);
  return SetTriangles(triangles);
}

}  // namespace quorli
