/*
 * Reorders a mesh's triangles so that a small cache of recently used vertices misses less often.
 * Optimize picks one triangle at a time: the best that shares a vertex with the simulated cache,
 * or else the best of the ranked rest. Emit then updates the cache, the lists of waiting triangles
 * and the scores that the next pick relies on. Ranks may go stale in between, so FindBestTriangle
 * checks them when it takes them out.
 */
#include "kit/engine/math/vertex_cache_optimizer.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

namespace quorli {
namespace {

constexpr double kCacheDecayPower = 1.5;
constexpr float kLastTriangleScore = 0.75f;
constexpr float kValenceBoostScale = 2;
constexpr double kValenceBoostPower = 0.5;
// Spreads the slots from 3 on over the range from 1 down to 1 / (kSize - 3).
constexpr float kPositionScaler = 1.f / (VertexCache::kSize - 3);

float CacheScore(int position) {
  static const auto kScores = [] {
    std::array<float, VertexCache::kSize> scores;
    for (int p = 0; p < VertexCache::kSize; ++p) {
      // The first three slots hold the last triangle's corners and score alike, so their order
      // doesn't matter. Slot 3 scores highest with 1, and later ones fall off.
      scores[p] = p < 3 ? kLastTriangleScore
                        : std::pow(double{1 - (p - 3) * kPositionScaler}, kCacheDecayPower);
    }
    return scores;
  }();
  return position < 0 ? 0 : kScores[position];
}

float ValenceBoost(int waiting) {
  // Favours vertices that are nearly done: 2 for one waiting triangle, 1 for four.
  const auto boost = [](int n) {
    return kValenceBoostScale * static_cast<float>(std::pow(n, -kValenceBoostPower));
  };
  static const auto kCommon = [&] {
    // Entry 0 is never asked for, as VertexScore handles vertices without waiting triangles
    // itself.
    std::array<float, 32> boosts{};
    for (int n = 1; n < std::ssize(boosts); ++n) boosts[n] = boost(n);
    return boosts;
  }();
  return waiting < std::ssize(kCommon) ? kCommon[waiting] : boost(waiting);
}

}  // namespace

int VertexCache::Simulate(std::span<const int32_t> indices) {
  VertexCache cache;
  for (const int32_t index : indices) cache.Touch(index);
  return cache.misses_;
}

void VertexCache::Reset() {
  slots_.fill(-1);
  used_ = 0;
  misses_ = 0;
}

void VertexCache::Touch(int32_t vertex) {
  int slot = Find(vertex);
  if (slot < 0) {
    ++misses_;
    // A miss takes a new slot while there is room, and after that the last one, whose vertex drops
    // out.
    used_ = std::min<size_t>(used_ + 1, kSize);
    slot = used_ - 1;
  }
  // Moves the slots before the found one back by one, which frees the front: 7 5 9 becomes 9 7 5
  // when 9 is touched. The ranges overlap, so the copy must run from the back.
  std::copy_backward(slots_.begin(), slots_.begin() + slot, slots_.begin() + slot + 1);
  slots_[0] = vertex;
}

int VertexCache::Find(int32_t vertex) const {
  const auto cached = vertices();
  const auto found = std::ranges::find(cached, vertex);
  return found == cached.end() ? -1 : found - cached.begin();
}

VertexCacheOptimizer::Result VertexCacheOptimizer::Optimize(std::span<int32_t> indices) {
  const int triangle_count = indices.size() / 3;
  if (triangle_count == 0) return Result::kNoTriangles;
  // The loop below overwrites indices while corners are still being read, hence the copy. One or
  // two indices left over at the end stay as they are.
  const std::vector<int32_t> original(indices.begin(), indices.begin() + triangle_count * 3);
  const auto [lowest, highest] = std::ranges::minmax(original);
  if (highest < 0) return Result::kNoTriangles;
  // The indices serve as positions in vertices_, so a negative one ends the work before anything
  // is changed.
  if (lowest < 0) return Result::kNegativeIndex;

  VertexCacheOptimizer optimizer(original, highest + 1);
  for (int emitted = 0; emitted < triangle_count; ++emitted) {
    int next = optimizer.FindBestInCache();
    if (next < 0) next = optimizer.FindBestTriangle();
    optimizer.Emit(next);
    std::ranges::copy(optimizer.Corners(next), indices.begin() + emitted * 3);
  }
  return Result::kDone;
}

float VertexCacheOptimizer::VertexScore(int cache_position, int waiting_triangles) {
  return waiting_triangles <= 0 ? -1 : CacheScore(cache_position) + ValenceBoost(waiting_triangles);
}

VertexCacheOptimizer::VertexCacheOptimizer(std::span<const int32_t> indices, int vertex_count)
    : indices_(indices),
      vertices_(vertex_count),
      triangles_of_vertices_(indices.size()),
      emitted_(indices.size() / 3) {
  // waiting serves first as a count, then as a fill position that ends at the count again. For 0 1
  // 2, 2 1 3 the counts are 1 2 2 1, the lists start at 0 1 3 5 and the triangles are stored as 0,
  // 0 1, 0 1, 1.
  for (const int32_t index : indices) ++vertices_[index].waiting;
  int first = 0;
  for (Vertex& vertex : vertices_) {
    vertex.first = first;
    // Needs the count, so it must come before the exchange that clears it.
    vertex.score = VertexScore(-1, vertex.waiting);
    first += std::exchange(vertex.waiting, 0);
  }
  for (size_t k = 0; k < indices.size(); ++k) {
    Vertex& vertex = vertices_[indices[k]];
    triangles_of_vertices_[vertex.first + vertex.waiting++] = k / 3;
  }
  RankAllTriangles();
}

// A counting sort, since a mesh has few different scores. Loose quads would take every triangle
// out of a heap, at a cost that grows with its size.
void VertexCacheOptimizer::RankAllTriangles() {
  std::vector<float> scores(emitted_.size());
  for (int t = 0; t < std::ssize(scores); ++t) scores[t] = TriangleScore(t);
  std::map<float, size_t> ends;
  for (const float score : scores) ++ends[score];
  // Turns the counts into the end of each score's range. Scores 5, 2, 5 give ends of 1 for 2 and 3
  // for 5, so the order is triangle 1, 2, 0. The best stands last, where it is cheap to remove,
  // and equal scores go by the lower number.
  for (size_t sum = 0; auto& [score, end] : ends) end = sum += end;
  first_ranks_.resize(scores.size());
  for (int t = 0; t < std::ssize(scores); ++t) first_ranks_[--ends[scores[t]]] = {-scores[t], t};
}

std::span<int> VertexCacheOptimizer::WaitingTriangles(const Vertex& vertex) {
  // Emitted triangles lie behind this span, within the vertex's stretch of the array.
  return std::span(triangles_of_vertices_).subspan(vertex.first, vertex.waiting);
}

float VertexCacheOptimizer::TriangleScore(int triangle) const {
  float score = 0;
  for (const int32_t corner : Corners(triangle)) score += vertices_[corner].score;
  return score;
}

void VertexCacheOptimizer::Emit(int triangle) {
  emitted_[triangle] = true;
  // Needed to tell which vertices this triangle pushes out.
  const VertexCache before = cache_;
  for (const int32_t corner : Corners(triangle)) {
    cache_.Touch(corner);
    const std::span<int> waiting = WaitingTriangles(vertices_[corner]);
    const auto place = std::ranges::find(waiting, triangle);
    // Moves the triangle behind the others, where the smaller count cuts it off. One that names a
    // vertex twice is listed there twice and goes once per corner.
    std::rotate(place, place + 1, waiting.end());
    --vertices_[corner].waiting;
  }

  // Old entries are all marked as gone first; those still cached get their slot back below, and
  // the rest stay at -1.
  for (const int32_t index : before.vertices()) vertices_[index].cache_position = -1;
  for (int slot = 0; const int32_t index : cache_.vertices()) {
    Vertex& vertex = vertices_[index];
    vertex.cache_position = slot;
    vertex.score = VertexScore(slot++, vertex.waiting);
  }

  // A vertex loses triangles only while it is cached. Ranking its remaining ones anew when it drops
  // out keeps the ranks exact for the moments when the cache has nothing to offer.
  for (const int32_t index : before.vertices()) {
    Vertex& vertex = vertices_[index];
    if (vertex.cache_position >= 0) continue;
    vertex.score = VertexScore(-1, vertex.waiting);
    for (const int waiting : WaitingTriangles(vertex)) {
      // When several corners of a triangle drop out at once, an early entry may use an old score.
      // The last corner's entry has the exact one.
      later_ranks_.emplace_back(-TriangleScore(waiting), waiting);
      std::ranges::push_heap(later_ranks_, std::greater{});
    }
  }
}

int VertexCacheOptimizer::FindBestInCache() {
  int best = -1;
  // Corners of a waiting triangle all score above 0, so this start turns none away. Ties go to the
  // vertex used last.
  float best_score = 0;
  for (const int32_t index : cache_.vertices()) {
    for (const int triangle : WaitingTriangles(vertices_[index])) {
      const float score = TriangleScore(triangle);
      if (score <= best_score) continue;
      best = triangle;
      best_score = score;
    }
  }
  return best;
}

// Loose pieces in no order lie all over memory, and a large mesh would mostly wait for it. Each
// of the three steps reads what the one before has fetched.
void VertexCacheOptimizer::PrefetchComingTriangles() {
  constexpr int kLead = 8;
  if (std::ssize(first_ranks_) < 3 * kLead) return;
  const auto coming = [&](int step) { return Corners(first_ranks_.end()[-step * kLead].second); };
  // A triangle's vertices are fetched 24 places ahead of its turn, their lists 16 ahead and the
  // corners of a listed triangle 8 ahead.
  for (const int32_t v : coming(3)) __builtin_prefetch(&vertices_[v]);
  for (const int32_t v : coming(2)) __builtin_prefetch(WaitingTriangles(vertices_[v]).data());
  for (const int32_t v : coming(1)) {
    const std::span<int> waiting = WaitingTriangles(vertices_[v]);
    if (!waiting.empty()) __builtin_prefetch(Corners(waiting.back()).data());
  }
}

int VertexCacheOptimizer::FindBestTriangle() {
  // Ends only if some triangle still waits and none touches the cache; each waiting one then has
  // an entry with its exact score.
  while (true) {
    const bool is_later = first_ranks_.empty() ||
                          (!later_ranks_.empty() && later_ranks_.front() < first_ranks_.back());
    // Moves the heap's best entry to the back, so both lists are read alike from there.
    if (is_later) std::ranges::pop_heap(later_ranks_, std::greater{});
    std::vector<Rank>& ranks = is_later ? later_ranks_ : first_ranks_;
    const auto [negated_score, triangle] = ranks.back();
    ranks.pop_back();
    PrefetchComingTriangles();
    // Drops entries that are emitted or outdated. Comparing floats for equality works because the
    // same corner scores are added in the same order.
    if (!emitted_[triangle] && -negated_score == TriangleScore(triangle)) return triangle;
  }
}

}  // namespace quorli
