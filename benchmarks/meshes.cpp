/*
 * Times the reordering of triangles for the vertex cache, rays through a built world, and the
 * posing of skeletons. OrderForVertexCache does the work for both triangle benchmarks, which
 * differ in how many vertices their triangles share. Meshes, rays and clips come from formulas or
 * from generators with a fixed seed, so that runs can be compared.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <deque>
#include <random>

#include "kit/engine/math/vertex_cache_optimizer.h"
#include "kit/engine/mesh/frame.h"
#include "kit/engine/mesh/skeleton_instance.h"
#include "kit/engine/world/world_builder.h"
#include "tests/kit/engine/grid_mesh.h"

namespace quorli {
namespace {

// The work is the same for each triangle. But a large mesh that is shuffled also waits for memory.
void OrderForVertexCache(benchmark::State& state, std::vector<TriangleIndices> triangles) {
  if (state.range(1)) std::ranges::shuffle(triangles, std::mt19937(1));
  std::vector<int32_t> given;
  for (const TriangleIndices& t : triangles) given.insert(given.end(), t.begin(), t.end());
  std::vector<int32_t> ordered;
  // The assignment restores the given order before each call. Without it, every pass after the
  // first would work on triangles that are already ordered. The copy is timed as well.
  for (auto _ : state) VertexCacheOptimizer::Optimize(ordered = given);
  state.counters["misses_before"] = 1. * VertexCache::Simulate(given) / triangles.size();
  state.counters["misses_after"] = 1. * VertexCache::Simulate(ordered) / triangles.size();
}

void SmallAndLarge(benchmark::internal::Benchmark* run) {
  run->ArgNames({"triangles", "shuffled"})->ArgsProduct({{10'000, 100'000}, {false, true}});
  run->Unit(benchmark::kMillisecond);
}

void OrderGrid(benchmark::State& state) {
  // Two triangles for each cell: 10,000 / 200 makes 50 rows of 100 cells.
  OrderForVertexCache(state, MakeGridMesh(100, state.range(0) / 200).triangles);
}
BENCHMARK(OrderGrid)->Apply(SmallAndLarge);

void OrderLooseQuads(benchmark::State& state) {
  std::vector<TriangleIndices> triangles;
  // Quads share no vertices with each other. Two triangles need four new ones, so no order gets
  // below 2 misses per triangle.
  for (uint32_t v = 0; std::ssize(triangles) < state.range(0); v += 4) {
    triangles.insert(triangles.end(), {{v, v + 1, v + 2}, {v, v + 2, v + 3}});
  }
  OrderForVertexCache(state, triangles);
}
BENCHMARK(OrderLooseQuads)->Apply(SmallAndLarge);

// Hills, and rays that cross them from a random place at the given height to one below the ground.
void RayIntoWorldOf100000(benchmark::State& state) {
  WorldBuilderMesh hills{MakeGridMesh(250, 200), {{}}};
  // Heights stay within 5 of zero, so rays that start at 8 or 100 and end at -6 pass through the
  // whole range.
  for (Vector3& p : hills.positions) p.y = 5 * std::sin(p.x / 9) * std::cos(p.z / 13);
  WorldBuilder builder(0);
  builder.AddMesh(hills);
  builder.Build(100);
  DcWorld world;
  DcWorldSerializer(world).ReadRoot(builder.WriteRoot().value());

  std::mt19937 random(1);
  std::uniform_real_distribution<float> across(0, 200);
  int64_t hits = 0;
  for (auto _ : state) {
    const Vector3 start{across(random), 1.f * state.range(0), across(random)};
    hits += world.IntersectSegment(start, {across(random), -6, across(random)}) < kNoHit;
  }
  state.counters["hit_share"] = 1. * hits / state.iterations();
}
BENCHMARK(RayIntoWorldOf100000)->Arg(100)->Arg(8)->Unit(benchmark::kMicrosecond);

void PoseAndBlend100SkeletonsOf26Bones(benchmark::State& state) {
  struct Figure {
    Frame root;
    SkeletonInstance skeleton;
    SkeletonAnimPlayer walk, run;
  };
  std::vector<BoneTrack> tracks;
  for (int bone = 0; bone < 26; ++bone) {
    tracks.push_back({"bone" + std::to_string(bone), bone, {}});
    for (float frame = 0; frame <= 30; ++frame) {
      tracks.back().keys.push_back(
          {frame / 30, {Quaternion::FromAxisAngle({0, 0, 1}, frame), {1, 1, 1}, {1, 0, 0}}});
    }
  }
  const RefPtr<SkeletonAnim> clips[] = {MakeRef<SkeletonAnim>(), MakeRef<SkeletonAnim>()};
  for (const auto& clip : clips) clip->Assign(tracks, 1);
  std::deque<Figure> figures(100);
  for (Figure& figure : figures) {
    Frame* parent = &figure.root;
    // Each bone hangs from the one before, which makes a chain 26 deep.
    for (const BoneTrack& track : tracks)
      parent = &parent->AddChild(std::make_unique<Frame>(track.name));
    figure.skeleton.Bind(figure.root, nullptr);
    for (const auto& clip : clips) clip->EnsureBound(figure.skeleton);
    figure.walk.SetAnimation(clips[0].get());
    figure.run.SetAnimation(clips[1].get());
  }
  float time = 0;
  for (auto _ : state) {
    for (Figure& figure : figures) {
      // The time goes on from figure to figure, so they don't all share one pose. A step of 0.137
      // is 4.11 keys, which mostly lands between two keys.
      time = figure.walk.SetTime(time + 0.137f, true);
      figure.run.SetTime(time * 1.7f, true);
      figure.skeleton.player().Blend(figure.walk, figure.run, 0.3f);
      figure.skeleton.UpdateMatrices();
    }
  }
}
BENCHMARK(PoseAndBlend100SkeletonsOf26Bones)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
