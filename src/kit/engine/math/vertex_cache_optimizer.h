#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace quorli {

// A model of the processor's cache of transformed vertices: the least recently used one drops out.
class VertexCache {
 public:
  static constexpr int kSize = 32;

  VertexCache() { Reset(); }

  // The misses of drawing a triangle list, starting with an empty cache.
  static int Simulate(std::span<const int32_t> indices);

  void Reset();
  void Touch(int32_t vertex);
  // The vertex's slot, 0 for the most recent, or -1.
  int Find(int32_t vertex) const;

  // The cached vertices, most recent first.
  std::span<const int32_t> vertices() const { return {slots_.data(), used_}; }

 private:
  std::array<int32_t, kSize> slots_;
  size_t used_;
  int misses_;
};

// Orders triangles so that neighbours in the list share vertices. It always draws the triangle
// whose vertices score highest: for being in the cache, and for having few triangles left.
class VertexCacheOptimizer {
 public:
  enum class Result { kDone, kNegativeIndex, kNoTriangles };

  // Reorders a triangle list in place. On failure the list is untouched.
  static Result Optimize(std::span<int32_t> indices);

  // A cache position of -1 means not cached.
  static float VertexScore(int cache_position, int waiting_triangles);

 private:
  struct Vertex {
    int cache_position = -1;
    int first = 0;  // Where its triangles begin in triangles_of_vertices_; the waiting ones lead.
    int waiting = 0;
    float score = 0;
  };
  // Sorts the highest score first, and among equals the lowest triangle number.
  using Rank = std::pair<float, int>;

  VertexCacheOptimizer(std::span<const int32_t> indices, int vertex_count);

  void RankAllTriangles();
  std::span<const int32_t> Corners(int triangle) const { return indices_.subspan(triangle * 3, 3); }
  std::span<int> WaitingTriangles(const Vertex& vertex);
  float TriangleScore(int triangle) const;
  void Emit(int triangle);
  int FindBestInCache();
  void PrefetchComingTriangles();
  int FindBestTriangle();

  std::span<const int32_t> indices_;
  std::vector<Vertex> vertices_;
  std::vector<int> triangles_of_vertices_;
  std::vector<bool> emitted_;
  VertexCache cache_;
  // Both have their best rank at hand, and may hold outdated and emitted entries.
  std::vector<Rank> first_ranks_;  // Of all triangles at the start; sorted, the best last.
  std::vector<Rank> later_ranks_;  // A heap.
};

}  // namespace quorli
