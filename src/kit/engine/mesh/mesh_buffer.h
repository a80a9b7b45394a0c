#pragma once

#include <span>
#include <vector>

#include "kit/engine/math/bounds.h"
#include "kit/engine/mesh/vertex_arrays.h"

namespace quorli {

// A run of triangles that one draw call takes.
struct MeshSubset {
  int32_t attribute = 0;  // The material.
  uint32_t first_triangle = 0;
  uint32_t triangle_count = 0;
  uint32_t first_vertex = 0;
  uint32_t vertex_count = 0;
  // Of a skinned buffer: the bone in each of the device's slots, or -1.
  std::vector<int> bone_palette = {};
};

// An indexed triangle list in the device's buffers. Every vertex begins with its position. Indices
// have 16 bits while there are fewer than 65,536 vertices.
class MeshBuffer : public RefCountable {
 public:
  enum OptimizeFlags {
    kSortByAttribute = 1,
    kOrderForVertexCache = 2,
    kCompact = 4,       // Drops the vertices that no triangle uses.
    kKeepVertices = 8,  // Overrules kCompact.
  };

  // All starts as zeros, without subsets.
  bool Create(size_t triangle_count, size_t vertex_count, VertexElements layout);
  void Clear();
  // Without a layout the copy gets this one. Elements that this buffer lacks stay zero.
  bool CopyTo(MeshBuffer& target, VertexElements layout = {}) const;

  size_t triangle_count() const { return attributes_.size(); }
  size_t vertex_count() const { return vertices_ ? vertices_->vertex_count() : 0; }
  // These need a created buffer.
  DxVertexBuffer& vertex_buffer() const { return *vertices_; }
  DxIndexBuffer& index_buffer() const { return *indices_; }

  // The material of each triangle.
  std::span<int32_t> attributes() { return attributes_; }
  std::span<const int32_t> attributes() const { return attributes_; }
  TriangleIndices GetTriangle(size_t index) const;
  std::vector<TriangleIndices> GetTriangles() const;
  // False, and nothing changes, for another count or a corner that is no vertex.
  bool SetTriangles(std::span<const TriangleIndices> triangles);
  Vector3 GetPosition(size_t vertex) const;
  Triangle GetCorners(size_t triangle) const;
  // Replaces the vertices: the n-th becomes a copy of `sources[n]`, and the triangles index those.
  bool RebuildVertices(std::span<const uint32_t> sources,
                       std::span<const TriangleIndices> triangles);

  std::span<const MeshSubset> subsets() const { return subsets_; }
  void SetSubsets(std::vector<MeshSubset> subsets) { subsets_ = std::move(subsets); }
  bool DrawSubset(size_t index) const;

  // Entry 3t + k is the triangle across the edge that starts at corner k of triangle t, or -1.
  // Vertices within `epsilon` of each other count as one; with a negative one only indices count.
  std::vector<int32_t> BuildAdjacency(float epsilon) const;
  // The mean of the adjoining triangles' normals. False when the layout has no normal.
  bool ComputeNormals();
  // Also makes the subsets: one for each run of an attribute. The face remap gets each old
  // triangle's new number, the vertex remap each new vertex's old number and then -1.
  bool Optimize(int flags, std::vector<int32_t>* face_remap = nullptr,
                std::vector<int32_t>* vertex_remap = nullptr);

 private:
  RefPtr<DxVertexBuffer> vertices_;
  RefPtr<DxIndexBuffer> indices_;
  std::vector<int32_t> attributes_;
  std::vector<MeshSubset> subsets_;
};

}  // namespace quorli
