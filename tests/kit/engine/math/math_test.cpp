/*
 * Checks the math types with figures small enough to work out by hand, and the two search and
 * ordering structures against slower reference answers. Matrix results are compared as transformed
 * points, within a tolerance, so that neither storage nor a quaternion's sign matters. The
 * partition tree is compared with a plain count over the boxes, and the cache optimizer with a
 * replay of its output through a VertexCache. Random input comes from generators with a fixed
 * seed, so a failure can be repeated.
 */
#include <gmock/gmock.h>

#include <random>

#include "kit/engine/math/matrix.h"
#include "kit/engine/math/partition_tree.h"
#include "kit/engine/math/vertex_cache_optimizer.h"

namespace quorli {
namespace {

using testing::ElementsAre;

MATCHER_P(IsNear, expected, "") {
  *result_listener << "which is " << arg.x << ' ' << arg.y << ' ' << arg.z;
  return Distance(arg, expected) < 1e-3f;
}

TEST(MatrixTest, RotationsAgreeAsMatricesAndQuaternions) {
  EXPECT_THAT(Matrix::RotationAxis({0, 1, 0}, 90).TransformPoint({0, 0, 1}),
              IsNear(Vector3{1, 0, 0}));
  const Vector3 point{1, 2, 3};
  // Half turns take the other branches of GetRotation.
  for (const Vector3 axis : {Vector3{0.8f, 0.6f, 0}, {0, 0.8f, 0.6f}, {0.6f, 0, 0.8f}}) {
    for (const float degrees : {30, 170, 180}) {
      Matrix matrix = Matrix::RotationAxis(axis, degrees);
      const Vector3 turned = matrix.TransformPoint(point);
      // The scale goes in ahead of the turn, so GetRotation has to divide out 2, 3 and 4 to find
      // the same rotation again.
      matrix.PreScale({2, 3, 4});
      const Quaternion rotation = matrix.GetRotation();
      EXPECT_THAT(rotation.Rotate(point), IsNear(turned));
      // SetRotation must replace the scale too: the point lands on `turned` again, without the
      // factors of PreScale.
      matrix.SetRotation(rotation);
      EXPECT_THAT(matrix.TransformPoint(point), IsNear(turned));
    }
  }
}

TEST(MatrixTest, AViewAndItsProjectionCanBeUndone) {
  const Matrix matrix =
      Matrix::LookAt({5, 0, 0}, {9, 0, 0}, {0, 1, 0}) * Matrix::Perspective(kPi / 2, 2, 1, 11);
  // The eye at x = 5 looks along +x, so the point is 11 deep, on the far plane, which gives z = 1.
  // At 90 degrees the view reaches 11 up there, so y = 11 / 11 = 1. With an aspect of 2 it reaches
  // 22 sideways, so x = 11 / 22 = 0.5; right is -z.
  const Vector4 clip = matrix.TransformPoint4({16, 11, -11});
  EXPECT_THAT(clip.xyz() / clip.w, IsNear(Vector3{0.5f, 1, 1}));
  // Depth 0 is the near plane, 1 in front of the eye, hence x = 5 + 1 = 6. The inverse of a
  // projection also yields a w to divide by.
  const Vector4 back = matrix.Inverse().TransformPoint4({0, 0, 0});
  EXPECT_THAT(back.xyz() / back.w, IsNear(Vector3{6, 0, 0}));
}

TEST(BoundsTest, BoxesMeetSegmentsAndTriangles) {
  const BoundingBox box{{0, 0, 0}, {2, 2, 2}};
  // Boxes that share no more than a face overlap, while a default box is empty and overlaps
  // nothing.
  EXPECT_TRUE(box.Overlaps({{2, 0, 0}, {3, 1, 1}}));
  EXPECT_FALSE(box.Overlaps({}));
  EXPECT_TRUE(box.IntersectsSegment({-1, 1, 1}, {5, 1, 1}));
  EXPECT_FALSE(box.IntersectsSegment({-1, 1, 1}, {0, 1, 1}));
  // The segment climbs as it goes: at x = 0 it is already at y = 2.5, above the top at 2. Seen
  // from above, where y is left out, the same segment crosses the box.
  EXPECT_FALSE(box.IntersectsSegment({-1, 1.5f, 1}, {1, 3.5f, 1}));
  EXPECT_TRUE(box.IntersectsSegmentXZ({-1, 1.5f, 1}, {1, 3.5f, 1}));
  // The triangle lies in the plane x + y + z = 5.9, and the box's far corner sums to 6, so that
  // corner just pokes through. At 6.1 the plane passes it by, though the ranges on each axis still
  // overlap.
  EXPECT_TRUE(box.OverlapsTriangle({{5.9f, 0, 0}, {0, 5.9f, 0}, {0, 0, 5.9f}}));
  EXPECT_FALSE(box.OverlapsTriangle({{6.1f, 0, 0}, {0, 6.1f, 0}, {0, 0, 6.1f}}));
  // Neither the axes nor the triangle's plane separate these two. The edge x + y = 4.2 does, since
  // the box's corner sums to 4 in x and y.
  EXPECT_FALSE(box.OverlapsTriangle({{4.2f, 0, 1}, {0, 4.2f, 1}, {5, 5, 1}}));
}

TEST(BoundsTest, SpheresMergeAndMeetSegmentsAndTriangles) {
  BoundingSphere sphere;
  sphere.Merge({{0, 0, 0}, 1});
  sphere.Merge({{4, 0, 0}, 1});
  // The two spheres span x from -1 to 5, so the merged one has its centre at 2 and a radius of 3.
  EXPECT_EQ(sphere, (BoundingSphere{{2, 0, 0}, 3}));
  float distance = 0;
  EXPECT_TRUE(sphere.IntersectsSegment({2, 10, 0}, {2, -10, 0}, &distance));
  EXPECT_FLOAT_EQ(distance, 7);
  EXPECT_FALSE(sphere.IntersectsSegment({2, 10, 0}, {2, 4, 0}));
  // All corners are far outside the sphere, but the plane at y = 2 is within the radius of 3. The
  // last triangle is the reverse case: its plane runs through the centre, yet its nearest point is
  // 8 away.
  EXPECT_TRUE(sphere.OverlapsTriangle({{-90, 2, -90}, {0, 2, 90}, {90, 2, -90}}));
  EXPECT_FALSE(sphere.OverlapsTriangle({{-90, 4, -90}, {0, 4, 90}, {90, 4, -90}}));
  EXPECT_FALSE(sphere.OverlapsTriangle({{10, 0, 0}, {10, 0, 5}, {15, 0, 0}}));
}

TEST(PartitionTreeTest, FindsEachObjectOnceAndSkipsMost) {
  std::mt19937 random(1);
  const auto near = [&](int most) { return Vector3(random() % most, 0, random() % most); };
  std::vector<BoundingBox> boxes(500);
  std::vector<BoundingBox*> objects;
  for (BoundingBox& box : boxes) {
    box.min = near(1000);
    box.max = box.min + near(40);
    objects.push_back(&box);
  }
  PartitionTree<BoundingBox> tree;
  tree.Build(objects, 8, {{0, 0, 0}, {1000, 0, 1000}}, std::identity(), 10);
  // Build takes the pointers out of the caller's list and leaves nulls behind, so `boxes` has to
  // outlive the tree.
  EXPECT_THAT(objects, testing::Each(nullptr));

  for (const BoundingBox& query : std::span(boxes).first(50)) {
    const auto overlaps = [&](const BoundingBox& box) { return box.Overlaps(query); };
    int found = 0, offered = 0;
    tree.VisitBox(query, [&](const auto& node) {
      for (const BoundingBox* box : node.objects) found += overlaps(*box);
      offered += node.objects.size();
      return true;
    });
    // The query is one of the boxes, so it counts itself on both sides. A lost object lowers
    // `found` and one stored twice raises it.
    EXPECT_EQ(found, std::ranges::count_if(boxes, overlaps));
    // Fewer than 60 of the 500 may be offered, which a walk through the whole tree would exceed.
    EXPECT_LT(offered, 60);
  }
}

// Triangle 4, 5, 6 goes first because none of its vertices has another use. The other two tie,
// with one single-use vertex and two shared ones each, so the lower number wins.
TEST(VertexCacheTest, OrdersByScoreAndThenByNumber) {
  std::vector<int32_t> indices{0, 1, 2, 1, 2, 3, 4, 5, 6};
  EXPECT_EQ(VertexCacheOptimizer::Optimize(indices), VertexCacheOptimizer::Result::kDone);
  EXPECT_THAT(indices, ElementsAre(4, 5, 6, 0, 1, 2, 1, 2, 3));
  indices[8] = -1;
  EXPECT_EQ(VertexCacheOptimizer::Optimize(indices), VertexCacheOptimizer::Result::kNegativeIndex);
}

// Whenever the cache has nothing to offer, a search through all that wait names the next triangle.
TEST(VertexCacheTest, EachFreshStartIsTheBestThatIsLeft) {
  using Corners = std::array<int32_t, 3>;
  std::mt19937 random(1);
  std::vector<Corners> waiting;  // A grid with holes, which strands triangles.
  for (int v = 0; v < 40 * 39; ++v) {
    if (v % 40 == 39) continue;
    if (random() % 100 < 80) waiting.push_back({v, v + 40, v + 1});
    if (random() % 100 < 80) waiting.push_back({v + 1, v + 40, v + 41});
  }
  std::vector<Corners> ordered = waiting;
  // The optimizer works in place on a flat run of indices, so the triangles are viewed as size * 3
  // integers.
  VertexCacheOptimizer::Optimize({ordered[0].data(), ordered.size() * 3});

  std::vector<int> uses(1600);
  for (const Corners& t : waiting) std::ranges::for_each(t, [&](int v) { ++uses[v]; });
  const auto score = [&](const Corners& t) {
    float sum = 0;
    // A fresh start has no useful vertex in the cache, so each corner is scored with -1 for its
    // position and by its remaining uses alone.
    for (const int v : t) sum += VertexCacheOptimizer::VertexScore(-1, uses[v]);
    return sum;
  };
  VertexCache cache;
  int fresh_starts = 0;
  for (const Corners& next : ordered) {
    if (std::ranges::none_of(cache.vertices(), [&](int v) { return uses[v] > 0; })) {
      // max_element returns the first of equals, and erasing keeps `waiting` in its first order,
      // so a tie goes to the lowest triangle number, as in the optimizer.
      ASSERT_EQ(next, *std::ranges::max_element(waiting, {}, score)) << fresh_starts;
      ++fresh_starts;
    }
    waiting.erase(std::ranges::find(waiting, next));
    // Uses must fall as triangles are emitted, because both the test for a fresh start and the
    // scores are about the triangles still waiting.
    for (const int v : next) --uses[v], cache.Touch(v);
  }
  EXPECT_GT(fresh_starts, 5);
}

TEST(VertexCacheTest, AShuffledGridKeepsItsTrianglesAndMissesLess) {
  std::vector<std::array<int32_t, 3>> triangles;
  for (int v = 0; v < 40 * 39; ++v) {
    if (v % 40 == 39) continue;
    triangles.push_back({v, v + 40, v + 1});
    triangles.push_back({v + 1, v + 40, v + 41});
  }
  std::ranges::shuffle(triangles, std::mt19937(1));
  const auto shuffled = triangles;
  const std::span indices(triangles[0].data(), triangles.size() * 3);
  // There are 39 * 39 * 2 = 3042 triangles on 1600 vertices. Shuffled, nearly each corner misses;
  // ordered, fewer than 0.8 per triangle may, where 1600 / 3042, about 0.53, is the least
  // possible.
  EXPECT_GT(VertexCache::Simulate(indices), 2.5 * triangles.size());
  VertexCacheOptimizer::Optimize(indices);
  EXPECT_LT(VertexCache::Simulate(indices), 0.8 * triangles.size());
  // Whole triangles are compared, corner order included, so a flipped winding would fail as well
  // as a lost triangle.
  EXPECT_TRUE(std::ranges::is_permutation(triangles, shuffled));
}

}  // namespace
}  // namespace quorli
