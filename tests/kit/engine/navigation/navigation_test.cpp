/*
 * Tests finding the way on foot, over a mesh of linked triangles and over a graph of nodes. The
 * yard is built cell by cell, linked, given a tree, written to bytes and read back, so its tests
 * run on a mesh that has been through the file format. On it they look up cells, walk, slide and
 * search for paths, and also build a graph from the mesh. The remaining tests use small meshes and
 * graphs of their own, including damaged files.
 */
#include <random>

#include "kit/engine/navigation/nav_graph.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/scene/nav_graph_builder.h"
#include "tests/kit/engine/file_checks.h"
#include "tests/kit/engine/grid_mesh.h"
#include "tests/kit/engine/sample_files.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using namespace sample_files;
using testing::ElementsAre;

// A yard of 80 x 80 that rises along x. A wall from x = 30 to 40 leaves a gap beyond z = 60.
class YardTest : public testing::Test {
 protected:
  YardTest() {
    const TriangleMesh grid = MakeGridMesh(8, 8);
    NavMesh built;
    for (const auto [a, b, c] : grid.triangles) {
      const auto corner = [&](uint32_t v) {
        return At(grid.positions[v].x * 10, grid.positions[v].z * 10);
      };
      const NavMeshCell cell(corner(a), corner(b), corner(c));
      // The centroid decides, because corners of cells beside the wall lie on its edge. The wall
      // takes 1 x 6 squares, which is 12 of the 128 triangles.
      if (!IsInWall(cell.centroid())) built.AddCell(cell);
    }
    // Cells are linked once they are all there. A cell added later has no way in or out until it
    // is linked too.
    built.LinkCells(0.01);
    EXPECT_GT(built.BuildTree(8), 3);
    EXPECT_TRUE(mesh_.Read(built.Write()));
  }

  static Vector3 At(float x, float z) { return {x, x / 10, z}; }
  static bool IsInWall(Vector3 p) { return p.x > 30 && p.x < 40 && p.z < 60; }
  // FindCell returns null off the ground, so the point must not lie in the wall or outside the
  // yard.
  const NavMeshCell& CellAt(Vector3 point) { return *mesh_.FindCell(point); }
  bool CanWalk(Vector3 from, Vector3 to) { return mesh_.TestWalk(CellAt(from), from, to); }

  NavMesh mesh_;
};

TEST_F(YardTest, PicksAndSearchesFindTheGroundEverywhereButInTheWall) {
  // With these starts and steps no sample falls on a side or a diagonal of the 10 x 10 squares. On
  // a shared edge the two searches could rightly name different cells.
  for (float x = 0.13; x < 80; x += 1.9) {
    for (float z = 0.31; z < 80; z += 1.9) {
      Vector3 hit;
      const NavMeshCell* cell = mesh_.PickSegment({x, 50, z}, {x, -50, z}, hit);
      ASSERT_EQ(cell, mesh_.FindCell({x, 0, z})) << x << ' ' << z;
      ASSERT_EQ(!cell, IsInWall(At(x, z)));
      // After a miss the hit must still be zero.
      ASSERT_THAT(hit, IsNearPoint(cell ? At(x, z) : Vector3{}));
    }
  }
  // The point is inside the wall, 2 from its far side and 8 from its near side, so it snaps to
  // just beyond x = 40. Its height must then fit the slope at the new x.
  const Vector3 snapped = mesh_.FindNearestAndSnap(At(38, 25))->position;
  EXPECT_NEAR(snapped.x, 40.5, 0.5);
  EXPECT_THAT(snapped, IsNearPoint(At(snapped.x, snapped.z)));
  EXPECT_FALSE(NavMesh().FindNearestAndSnap({}));

  // The first triangle would cover ground that is already there; its corner at 10.001 matches the
  // one at 10 within the tolerance. The second has its corners in one line and no area. The third
  // lies outside and shares only an edge with the yard.
  EXPECT_FALSE(mesh_.CanAddCell({At(10, 10), At(0, 0), At(0, 10.001)}, 0.01));
  EXPECT_FALSE(mesh_.CanAddCell({At(0, 0), At(0, -5), At(0, -9)}, 0.01));
  EXPECT_TRUE(mesh_.CanAddCell({At(0, 0), At(10, 0), At(0, -9)}, 0.01));
}

// From (23, 12) to (51, 16) the line rises 1 in 7, so it meets the wall at x = 30 after 7 units,
// at z = 13. The first walk crosses the wall's x range near z = 69, inside the gap.
TEST_F(YardTest, AWalkStopsAtTheWallAndAMoveSlidesAlongIt) {
  EXPECT_TRUE(CanWalk(At(3, 72), At(77, 64)));
  const Vector3 start = At(23, 12);
  Vector3 stop;
  EXPECT_FALSE(mesh_.TestWalk(CellAt(start), start, At(51, 16), &stop));
  EXPECT_THAT(stop, IsNearPoint(At(30, 13)));

  // The end is passed in and corrected in place. A plain stop would leave it at (30, 15); a slide
  // keeps most of the way along z and ends near 17.5, a little short of the wall.
  Vector3 end = At(37, 18);
  EXPECT_EQ(&mesh_.ResolveMove(start, CellAt(start), end), &CellAt(At(29.9, 17)));
  EXPECT_NEAR(end.x, 29.7, 0.3);
  EXPECT_NEAR(end.z, 17.5, 0.4);
}

TEST_F(YardTest, ARandomWalkerNeverLeavesTheGround) {
  std::mt19937 random(1);
  // Whole steps from -30 to 30. The generator is used directly because its numbers are the same on
  // every platform, unlike those of the standard distributions. One step can be three times as
  // long as the wall is thick, so only ResolveMove keeps the walker out.
  const auto step = [&] { return static_cast<int>(random() % 61) - 30.f; };
  Vector3 place = At(5, 5);
  const NavMeshCell* cell = &CellAt(place);
  float farthest = 0;
  for (int i = 0; i < 5000; ++i) {
    Vector3 end = place + Vector3{step(), 0, step()};
    cell = &mesh_.ResolveMove(place, *cell, end);
    ASSERT_TRUE(cell->ContainsXZ(GroundPoint::Below(end))) << i;
    ASSERT_THAT(end, IsNearPoint(At(end.x, end.z)));
    place = end;
    farthest = std::max(farthest, place.x);
  }
  // The walker starts at x = 5, so it must have found the gap. Without this check one that is
  // stuck would pass as well.
  EXPECT_GT(farthest, 70);
}

// The straight line is 50 long but crosses the wall. Round its corners the way is about 58 + 10 +
// 60 = 128, and the limit of 170 leaves room for a path that is not pulled tight. Short legs with
// their midpoints outside the wall show that no leg cuts through.
TEST_F(YardTest, APathLeadsThroughTheGap) {
  const Vector3 start = At(13, 5);
  const Vector3 end = At(63, 5);
  NavPath path;
  ASSERT_TRUE(mesh_.FindPath(path, CellAt(start), start, CellAt(end), end));
  EXPECT_EQ(path.waypoints.front().position, start);
  EXPECT_EQ(path.waypoints.back().position, end);
  float length = 0;
  for (size_t i = 1; i < path.waypoints.size(); ++i) {
    const Vector3 from = path.waypoints[i - 1].position;
    const Vector3 to = path.waypoints[i].position;
    EXPECT_LT(Distance(from, to), 10);
    EXPECT_FALSE(IsInWall(Lerp(from, to, 0.5)));
    length += Distance(from, to);
  }
  EXPECT_LT(length, 170);

  // A path from a place to itself still holds both its start and its end.
  ASSERT_TRUE(mesh_.FindPath(path, CellAt(start), start, CellAt(start), start));
  EXPECT_EQ(path.waypoints.size(), 2);
  const NavMeshCell& island = mesh_.AddCell({At(90, 0), At(90, 9), At(99, 0)});
  EXPECT_FALSE(mesh_.FindPath(path, CellAt(start), start, island, At(92, 2)));
}

// Links on the path are checked against the mesh: each one must be a straight walk. Height 0 is
// good enough for the lookups, as the yard has a single storey.
TEST_F(YardTest, ABuiltGraphLinksWhatSeesEachOtherAndLeadsRoundTheWall) {
  const std::unique_ptr<NavGraph> graph = NavGraphBuilder(10, 4).BuildFromMesh(mesh_, 4);
  std::vector<int> path;
  ASSERT_TRUE(
      graph->FindPath(graph->NodesByDistance({5, 5})[0], graph->NodesByDistance({75, 5})[0], path));
  const auto place = [&](int node) { return graph->GetNode(node)->position.AtHeight(0); };
  EXPECT_LT(place(path.front()).x, 30);
  EXPECT_GT(place(path.back()).x, 40);
  for (size_t i = 1; i < path.size(); ++i) EXPECT_TRUE(CanWalk(place(path[i - 1]), place(path[i])));
  EXPECT_EQ(NavGraphBuilder().BuildFromMesh(mesh_, 4)->node_count(), 0) << "less than one block";
}

TEST(NavMeshTest, APointBelongsToTheStoreyThatIsNearest) {
  NavMesh house;
  for (const float floor : {0, 10, 20}) {
    house.AddCell({{0, floor, 0}, {0, floor, 9}, {9, floor, 9}});
    house.AddCell({{0, floor, 0}, {9, floor, 9}, {9, floor, 0}});
  }
  // The answers must be the same with and without the tree. The expected floor is the nearest
  // multiple of 10, kept within 0 to 20: 4 gives 0, 6 gives 10, and 30 is brought down to 20.
  for (const bool has_tree : {false, true}) {
    if (has_tree) house.BuildTree(1);
    for (const float height : {-3, 4, 6, 16, 30}) {
      const float floor = std::clamp(std::round(height / 10) * 10, 0.f, 20.f);
      EXPECT_EQ(house.FindNearestAndSnap({2, height, 5})->position.y, floor) << height;
      EXPECT_EQ(house.FindCell({2, height, 5})->centroid().y, floor) << height;
    }
  }
}

TEST(NavFilesTest, AMeshIsReadAndWrittenByteForByte) {
  const TemporaryFolder folder;
  NavMesh mesh;
  ASSERT_TRUE(mesh.Load(folder.Write("a.nav", NavigationMesh())));
  EXPECT_EQ(mesh.path(), folder / "a.nav");
  EXPECT_EQ(mesh.GetCell(0)->link(1), mesh.GetCell(1));
  EXPECT_EQ(mesh.FindNearestAndSnap({3, 9, 3})->position, (Vector3{3, 1.5, 3}));
  // A read that fails leaves the mesh as it was, which the next line shows.
  EXPECT_FALSE(mesh.Read(I32({-1})));
  EXPECT_EQ(mesh.Write(), NavigationMesh());

  // The file may end after the links.
  const auto use = [](const std::string& bytes) {
    NavMesh damaged;
    if (!damaged.Read(bytes)) return false;
    if (damaged.CellCount() < 2) return true;
    Vector3 end{9, 0, 7};
    NavPath path;
    damaged.TestWalk(*damaged.GetCell(0), {1, 0, 1}, end);
    damaged.ResolveMove({1, 0, 1}, *damaged.GetCell(0), end);
    damaged.FindPath(path, *damaged.GetCell(0), {}, *damaged.GetCell(1), end);
    return true;
  };
  // The count takes 4 bytes, and each of the two cells has 36 for three corners and 12 for three
  // links: 4 + 2 * 48 = 100.
  ExpectDamageIsHarmless(NavigationMesh(), use, 4 + 2 * (36 + 12));
}

TEST(NavFilesTest, AGraphIsReadAndWrittenByteForByte) {
  const TemporaryFolder folder;
  NavGraph graph(true);
  ASSERT_TRUE(graph.Load(folder.Write("a.graph", NavigationGraph())));
  EXPECT_EQ(graph.ValidNodeCount(), 3);
  // A slot without a valid node is listed as -1. Here it is number 1, so callers must check an
  // entry before they use it.
  EXPECT_THAT(graph.NodesByDistance({9, 9}), ElementsAre(-1, 3, 2, 0));
  ASSERT_TRUE(graph.Save(folder / "b.graph"));
  EXPECT_EQ(folder.Read("b.graph"), NavigationGraph());

  ExpectDamageIsHarmless(NavigationGraph(), [&](const std::string& bytes) {
    std::vector<int> path;
    const bool is_read = graph.Read(bytes);
    graph.FindPath(0, 3, path);
    return is_read;
  });
}

// The way 1, 4, 3, 0 measures about 5.4 + 3 + 2.8 = 11.2, while 1, 2, 0 takes 8.1 + 12 = 20.1.
// More links can thus be shorter, and length decides.
TEST(NavGraphTest, ThePathIsTheShortestThatTheLinksAllow) {
  NavGraph graph(false);
  for (const GroundPoint point : {GroundPoint{0, 0}, {10, 0}, {9, 8}, {2, -2}, {5, -2}}) {
    graph.AddNode({graph.node_count(), point});
  }
  for (const NavGraphLink link :
       {NavGraphLink{0, 2}, {2, 1}, {0, 3}, {3, 4}, {4, 1}, {1, 4}, {1, 7}}) {
    graph.AddLink(link);
  }
  // This graph stores each link in both directions. The link from 1 to 4 is there already and node
  // 7 does not exist, so five links remain and count as 10.
  EXPECT_EQ(graph.LinkCount(), 10);
  const auto path = [&](int start, int goal, bool is_found) {
    std::vector<int> nodes;
    EXPECT_EQ(graph.FindPath(start, goal, nodes), is_found);
    return nodes;
  };
  EXPECT_THAT(path(1, 0, true), ElementsAre(1, 4, 3, 0));
  graph.RemoveNode(4);
  EXPECT_THAT(path(1, 0, true), ElementsAre(1, 2, 0));
  // Removing 0 to 2 also removes the way back, which was the last one to node 0. A failed search
  // leaves just the goal in the list, and an invalid start leaves it empty.
  graph.RemoveLink(0, 2);
  EXPECT_THAT(path(1, 0, false), ElementsAre(0));
  // A start that is also the goal succeeds without a search, even for the node removed above.
  EXPECT_THAT(path(4, 4, true), ElementsAre(4));
  EXPECT_THAT(path(-1, 0, false), ElementsAre());
}

}  // namespace
}  // namespace quorli
