/*
 * Tests worlds from file to screen: reading and writing, building from meshes, segment queries,
 * drawing in passes, gathering lights, and the crossings of a walk with meshes. BuildWorld sends
 * meshes through WorldBuilder and reads the output back with DcWorldSerializer, so tests of built
 * worlds cover both. Drawing tests look at the result from above, one pixel per unit. Many
 * expected values follow from level grids whose cells are one unit wide and hold two triangles.
 */
#include <deque>

#include "kit/engine/mesh/clump.h"
#include "kit/engine/world/world_builder.h"
#include "tests/kit/engine/file_checks.h"
#include "tests/kit/engine/grid_mesh.h"
#include "tests/kit/engine/sample_files.h"
#include "tests/kit/engine/top_view.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using namespace sample_files;
using testing::ElementsAre;

// A leaf should hold at most the 100 triangles given to Build. An ASSERT that fails here only
// leaves this function, and the calling test goes on.
void BuildWorld(DcWorld& world, const std::vector<WorldBuilderMesh>& meshes, uint32_t flags = 0) {
  WorldBuilder builder(flags);
  for (const WorldBuilderMesh& mesh : meshes) ASSERT_TRUE(builder.AddMesh(mesh));
  builder.Build(100);
  ASSERT_TRUE(DcWorldSerializer(world).ReadRoot(builder.WriteRoot().value()));
}

WorldBuilderMesh Ground(int columns, int rows, Vector3 corner = {}, Color color = {1, 1, 1, 1}) {
  WorldBuilderMesh mesh{MakeGridMesh(columns, rows), {{.surface = {color}}}};
  for (Vector3& position : mesh.positions) position += corner;
  return mesh;
}

TEST(WorldFileTest, AWorldIsReadAndWrittenByteForByte) {
  const TemporaryFolder folder;
  DcWorld world;
  ASSERT_TRUE(world.Load(folder.Write("sub/a.world", World())));
  EXPECT_EQ(world.name(), folder / "sub/a.world");
  Triangle hit;
  // The triangle lies at y = 1, so the way from y = 4 is 3 long. A segment that ends exactly on
  // the surface still hits it.
  EXPECT_EQ(world.IntersectSegment({1, 4, 1}, {1, 1, 1}, &hit), 3);
  EXPECT_EQ(hit, (Triangle{{0, 1, 0}, {0, 1, 4}, {4, 1, 0}}));
  EXPECT_EQ(world.IntersectSegment({2, 4, 2.1f}, {2, 0, 2.1f}), kNoHit) << "beside its edge";
  ASSERT_TRUE(world.Save(folder / "b.world"));
  EXPECT_EQ(folder.Read("b.world"), World());
}

TEST(WorldFileTest, ABadWorldIsRefusedWithOneLine) {
  LogLines log;
  const std::pair<std::string, std::string> kCases[] = {
      {U16({0, 0}), "No faces in the face tank."},
      {U16({0, 2, 0, 1, 2}), "Read face tank's indices failed."},
      {U16({0, 1, 0, 1, 3}), "Read world failed(invalid index)."},
      {U16({1, 1, 0, 1, 2}), "Read world failed(invalid index)."},
  };
  for (const auto& [faces, message] : kCases) {
    DcWorld world;
    EXPECT_FALSE(DcWorldSerializer(world).ReadRoot(World(faces)));
    EXPECT_EQ(log.Take(), "DcWorldSerializer: " + message + "\n");
    EXPECT_EQ(world.GetMaterialCount(), 0);
  }
  // The segment is tried even after a refused read, since a world that failed to load must still
  // answer queries.
  ExpectDamageIsHarmless(World(), [](const std::string& bytes) {
    DcWorld world;
    const bool is_read = DcWorldSerializer(world).ReadRoot(bytes);
    world.IntersectSegment({1, 4, 1}, {1, 0, 1});
    return is_read;
  });
}

TEST(WorldBuilderTest, EveryTriangleLandsInOneSmallLeafAndInATankThatFits) {
  // Its 271 x 271 = 73,441 grid points are more than a 16-bit index can tell apart (65,536), so
  // this ground needs two vertex tanks. The small one brings the third.
  WorldBuilderMesh large = Ground(270, 270);
  large.materials.push_back({.surface = {{1, 0, 0, 1}}});  // No triangle uses it.
  DcWorld world;
  BuildWorld(world, {large, Ground(2, 2, {7, 5, 7})}, kGeometryNormals);
  // The white material of both grounds is kept once, and the unused red one is dropped.
  EXPECT_EQ(world.GetMaterialCount(), 1);
  EXPECT_EQ(world.geometry().vertex_tanks.size(), 3);
  EXPECT_EQ(world.geometry().vertex_tanks[1].normals[0], (Vector3{0, 1, 0}));
  EXPECT_EQ(world.GetBoundingBox(), (BoundingBox{{0, 0, 0}, {270, 5, 270}}));

  size_t most = 0;
  world.geometry().root->VisitAll([&](const SectorNode& sector) {
    size_t count = 0;
    for (const FaceTank& faces : sector.face_tanks) count += faces.indices.size() / 3;
    most = std::max(most, count);
  });
  EXPECT_LE(most, 100);
  double area = 0;
  world.ForEachTriangleInBox(world.GetBoundingBox(), [&](const Triangle& t, const Vector3&) {
    // For a level triangle, y of the cross product is twice its area, and positive only if it
    // faces up. Half a cell gives 0.5, which adds up without rounding, so a triangle lost, doubled
    // or turned over would change the sum.
    area += Cross(t.b - t.a, t.c - t.a).y / 2;
  });
  EXPECT_EQ(area, 270 * 270 + 4);
  // The nearer floor counts, from either side.
  EXPECT_FLOAT_EQ(world.IntersectSegment({8.2, 9, 8.7}, {8.2, -9, 8.7}), 4);
  // From above, the floor at 5 is met after 9 - 5 = 4. From below it is the one at 0, after 9.
  EXPECT_FLOAT_EQ(world.IntersectSegment({8.2, -9, 8.7}, {8.2, 9, 8.7}), 9);
}

TEST(WorldBuilderTest, TrianglesInOneColumnEndTheHalving) {
  WorldBuilderMesh stack = Ground(1, 1);
  // 150 copies are more than a leaf's 100, but no cut can part them, so the builder has to stop
  // halving at some point.
  stack.triangles.assign(150, stack.triangles[0]);
  DcWorld world;
  BuildWorld(world, {stack});
  int count = 0;
  world.ForEachTriangleOnSegment({0.2, 1, 0.7}, {0.2, -1, 0.7}, [&](auto&, auto&) { ++count; });
  EXPECT_EQ(count, 150);
}

using WorldDrawingTest = TopViewTest;

TEST_F(WorldDrawingTest, VisibleSectorsAreDrawnInBatchesAndPasses) {
  DcWorld world;
  // White ground of 50 x 60 x 2 = 6,000 triangles, a half-transparent red one of 200 above it, and
  // one at 500 that is out of view and must not be counted.
  BuildWorld(world, {Ground(50, 60), Ground(10, 10, {0, 1, 0}, {1, 0, 0, 0.5}),
                     Ground(20, 20, {500, 0, 500})});
  EXPECT_EQ(DrawScene([&] { world.DrawPass(false); }), 3) << "6,000 triangles, 2,048 a batch";
  EXPECT_EQ(world.drawn_triangle_count(), 6000);
  // The count begins anew with this scene. The opaque pass comes first, so that the red has
  // something to blend with.
  DrawScene([&] { world.DrawPass(false), world.DrawPass(true); });
  EXPECT_EQ(world.drawn_triangle_count(), 6200);
  EXPECT_THAT(ColorAt(5, 5), IsNearPoint(Vector3{1, 0.5, 0.5}));
  EXPECT_EQ(ColorAt(49, 59), (Vector3{1, 1, 1}));
}

TEST_F(WorldDrawingTest, EachSectorKeepsItsOwnLights) {
  DcWorld world;
  BuildWorld(world, {Ground(60, 4)}, kGeometryNormals | kGeometryLit);
  device_.SetAmbient({0, 0, 0, 1});
  // More than the device has, and all over one vertex tank.
  std::deque<LightSource> lamps;
  // Lamps stand 10 apart and reach 4, so no two light the same spot, and red and green take turns.
  // With a black ambient, the other channel stays 0 unless a neighbour's light leaks in.
  for (int i = 0; i < 6; ++i) {
    LightSource& lamp = lamps.emplace_back(LightType::kPoint);
    lamp.SetPosition({5.f + i * 10, 1, 2});
    lamp.SetRange(4);
    lamp.SetColor(i % 2 ? Vector3{0, 1, 0} : Vector3{1, 0, 0});
    lamp.SetOwner(&world);
  }
  DrawScene([&] { world.Draw(); });
  for (int i = 0; i < 6; ++i) {
    EXPECT_GT(ColorAt(5 + i * 10, 2)[i % 2], 0.1) << i;
    EXPECT_EQ(ColorAt(5 + i * 10, 2)[1 - i % 2], 0) << i;
  }
}

TEST(LightGatheringTest, DirectionalLightsComeFirstAndOthersOnlyWhereTheyReach) {
  LightSource lamp(LightType::kPoint), sun, room;
  DcWorld world;
  world.CreateEmpty({{-100, -100, -100}, {100, 100, 100}});
  const auto gather = [&](float x) {
    const LightSet lights = world.GatherLights({x, 0, 0}, 1);
    return std::vector(lights.begin(), std::ranges::find(lights, nullptr));
  };
  lamp.SetRange(10);
  lamp.SetOwner(&world);
  sun.SetOwner(&world);
  // The box tree answers for itself: this light doesn't turn up in the world's GatherLights at 50,
  // though its box goes from 40 to 60.
  world.light_box_tree().AddLight(room, {{40, -1, -1}, {60, 1, 1}});
  EXPECT_THAT(gather(5), ElementsAre(&sun, &lamp));
  EXPECT_THAT(gather(50), ElementsAre(&sun));
  sun.SetEnabled(false);
  // The lamp reaches 10 and the query has a radius of 1, so 10.5 is within 10 + 1.
  EXPECT_THAT(gather(10.5), ElementsAre(&lamp));
  lamp.SetPosition({-50, 0, 0});
  EXPECT_THAT(gather(-50), ElementsAre(&lamp)) << "a lamp that is carried about";
  lamp.SetOwner(nullptr);
  EXPECT_THAT(gather(-50), ElementsAre());

  LightSet lights{};
  EXPECT_EQ(world.light_box_tree().GatherLights({50, 0, 0}, 0, lights), 1);
  EXPECT_EQ(world.light_box_tree().GatherLights({30, 0, 0}, 0, lights), 0);
  world.light_box_tree().RemoveLight(room);
  EXPECT_EQ(world.light_box_tree().GatherLights({50, 0, 0}, 0, lights), 0);
}

TEST(LightGatheringTest, OfManyLightsTheStrongestComeFirst) {
  DcWorld world;
  world.CreateEmpty({{-100, -100, -100}, {100, 100, 100}});
  std::deque<LightSource> lamps;
  // Added from the farthest to the nearest, so the expected order can't come from the order of
  // adding.
  for (int distance = 20; distance > 0; --distance) {
    LightSource& lamp = lamps.emplace_back(LightType::kPoint);
    lamp.SetPosition({1.f * distance, 0, 0});
    lamp.SetRange(50);
    lamp.SetOwner(&world);
  }
  const LightSet lights = world.GatherLights({}, 1);
  for (int i = 0; i < DxDevice::kMaxLights; ++i) EXPECT_EQ(lights[i]->GetPosition().x, 1 + i);
}

TEST(AtomicTreeTest, CrossingsComeInPairsAndMeshesMoveOrGoAtOnce) {
  std::deque<Clump> squares(30);
  AtomicTree tree;
  for (int i = 29; i >= 0; --i) {
    squares[i].root().world = Matrix::Translation({i * 10.f, 0, 0});
    squares[i].AddAtomic(MakeGeometry(MakeGridMesh(2, 2)), squares[i].root());
    EXPECT_TRUE(tree.AddClump(squares[i]));
  }
  EXPECT_FALSE(tree.AddClump(squares[0]));
  EXPECT_FLOAT_EQ(tree.IntersectSegment({10.2, 3, 0.7}, {10.2, -3, 0.7}), 3);

  const auto crossings = [&](float from, float to) {
    std::vector<GroundPoint> points;
    const bool found = tree.FindCrossingsXZ({from, 0, 0.5}, {to, 0, 0.5}, &points);
    EXPECT_EQ(found, tree.FindCrossingsXZ({from, 0, 0.5}, {to, 0, 0.5}));
    std::vector<float> places;
    for (const GroundPoint point : points) places.push_back(point.x);
    return places;
  };
  // A walk that starts or ends on a square has that end as a crossing: 0.25 and 21.25 lie within
  // the squares at 0 and 20.
  EXPECT_THAT(crossings(0.25, 21.25), ElementsAre(0.25, 2, 10, 12, 20, 21.25));
  EXPECT_THAT(crossings(3, 9), ElementsAre());
  EXPECT_TRUE(tree.RemoveClump(squares[1]));
  EXPECT_THAT(crossings(25, 5), ElementsAre(22, 20));
  squares[2].root().world = Matrix::Translation({6, 0, 0});
  // Called after the matrix has changed and before the next query. The walk comes from 25, so it
  // meets the far edge, 6 + 2 = 8, first.
  tree.MarkMoved();
  EXPECT_THAT(crossings(25, 5), ElementsAre(8, 6));
}

// The triangles of a square meet along the diagonal from (0, 0) to (2, 2).
TEST(GroundCoverTest, AWalkMeetsWhatItCrossesOrEndsAt) {
  const Vector3 corners[] = {{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}};
  std::vector<Triangle> square = {{corners[0], corners[1], corners[2]},
                                  {corners[0], corners[2], corners[3]}};
  const std::vector<Triangle> fence = {{corners[0], corners[1], {0, 5, 0}}};
  // Floor, roof and one triangle of wall over each side of both triangles, the diagonal included.
  // From above the walls are only lines, and a walk through the box has the same two crossings as
  // one through the square.
  std::vector<Triangle> box = square;
  for (const Triangle& t : square) {
    const Vector3 up{0, 3, 0};
    box.push_back({t.a + up, t.b + up, t.c + up});
    box.push_back({t.a, t.b, t.b + up});
    box.push_back({t.b, t.c, t.c + up});
    box.push_back({t.c, t.a, t.a + up});
  }
  // Crossings come in pairs, in and out. A walk that ends inside has its end as the second, like
  // (1, 1) on the diagonal. One that crosses the fence or stops at the box has the same point
  // twice. Running along an edge, brushing a corner or leaving from an edge gives none.
  const struct {
    const char* walk;
    const std::vector<Triangle>& mesh;
    Vector3 from, to;
    std::vector<GroundPoint> crossings;
  } kCases[] = {
      {"through a square", square, {-1, 0, 1.5}, {4, 0, 1.5}, {{0, 1.5}, {2, 1.5}}},
      {"through a box", box, {-1, 0, 1.5}, {4, 0, 1.5}, {{0, 1.5}, {2, 1.5}}},
      {"along the diagonal", square, {-1, 0, -1}, {1, 0, 1}, {{0, 0}, {1, 1}}},
      {"along the diagonal of a box", box, {1, 0, 1}, {4, 0, 4}, {{1, 1}, {2, 2}}},
      {"along an edge", box, {-1, 0, 2}, {4, 0, 2}, {}},
      {"past a corner", box, {-1, 0, 1}, {1, 0, -1}, {}},
      {"away from an edge", box, {2, 0, 1}, {4, 0, 1}, {}},
      {"towards a box", box, {-4, 0, 1}, {-1, 0, 1}, {}},
      {"up to a box", box, {-4, 0, 1}, {0, 0, 1}, {{0, 1}, {0, 1}}},
      {"through a fence", fence, {-1, 0, 1}, {1, 0, 1}, {{0, 1}, {0, 1}}},
  };
  for (const auto& [walk, mesh, from, to, crossings] : kCases) {
    GroundCover cover(from, to);
    for (const Triangle& triangle : mesh) cover.Add(triangle);
    const std::vector<GroundPoint> found = cover.FindCrossings();
    ASSERT_EQ(found.size(), crossings.size()) << walk;
    for (size_t i = 0; i < found.size(); ++i) {
      EXPECT_LT(Distance(found[i], crossings[i]), 0.001) << walk;
    }
  }
}

}  // namespace
}  // namespace quorli
