/*
 * Exercises mesh data in memory: the locking and sorting of geometry, skin partitions, key
 * reduction, clump copies, and picking. Most cases start from MakeGridMesh, whose regular
 * numbering and upward normals let the expected triangles be worked out by hand. Geometry keeps
 * arrays beside its device mesh, and a lock decides what flows back to the mesh on unlocking.
 * Partitioning then derives a second mesh from the first, with bone slots that mean something only
 * together with the palette of their subset.
 */
#include "kit/engine/mesh/clump.h"
#include "kit/engine/mesh/mesh_object.h"
#include "tests/kit/engine/file_checks.h"
#include "tests/kit/engine/grid_mesh.h"

namespace quorli {
namespace {

using testing::ElementsAre;

TEST(GeometryTest, UnlockingSortsTheTrianglesByMaterial) {
  TriangleMesh mesh = MakeGridMesh(2, 1);
  mesh.triangle_materials = {2, 0, 2, 1};
  const RefPtr<DcGeometry> geometry = MakeGeometry(mesh);
  const auto runs = [&] {
    std::vector<std::pair<int, int>> found;
    for (const MeshSubset& subset : geometry->mesh()->subsets()) {
      found.emplace_back(subset.attribute, subset.triangle_count);
    }
    return found;
  };
  EXPECT_THAT(runs(), ElementsAre(std::pair(0, 1), std::pair(1, 1), std::pair(2, 2)));
  // Sorted, the triangles are 1, 3, 0, 2 of the original, so place 1 holds number 3.
  EXPECT_EQ(geometry->GetTriangles()[1], mesh.triangles[3]);

  geometry->Lock();
  // There are materials 0 to 2 and vertices 0 to 5, so 3 and 6 are just out of range. A refused
  // call changes nothing, as the runs below show.
  EXPECT_FALSE(geometry->SetTriangleMaterial(0, 3));
  EXPECT_FALSE(geometry->SetTriangle(0, {0, 1, 6}));
  // Indices follow the sorted order: triangle 0 is now the one that had material 0. Moving it to 2
  // empties run 0, which disappears, and the triangle with material 1 becomes the first.
  EXPECT_TRUE(geometry->SetTriangleMaterial(0, 2));
  geometry->Unlock();
  EXPECT_THAT(runs(), ElementsAre(std::pair(1, 1), std::pair(2, 3)));
  EXPECT_EQ(geometry->GetTriangles()[0], mesh.triangles[3]);
}

TEST(GeometryTest, ChannelsAreWrittenBackOnlyUnderTheirLock) {
  DcGeometry geometry;
  ASSERT_TRUE(geometry.Create(3, 1, kGeometryColors | kGeometryTexCoords1));
  EXPECT_TRUE(geometry.GetTexCoords(0).empty());
  // The narrower lock has to come first. After a full lock the mesh would already hold the values,
  // and a lost write would go unnoticed.
  for (const uint32_t lock : {DcGeometry::kLockTriangles, DcGeometry::kLockAll}) {
    geometry.Lock(lock);
    geometry.GetColors()[2] = 7;
    geometry.GetTexCoords(1)[2] = {3, 4};
    geometry.Unlock();
    // Freeing the arrays makes the getters read the mesh again, so they show what unlocking really
    // stored.
    geometry.FreeArrays();
    EXPECT_EQ(geometry.GetColors()[2] == 7, lock == DcGeometry::kLockAll);
    EXPECT_EQ(geometry.GetTexCoords(1)[2].v == 4, lock == DcGeometry::kLockAll);
  }
  EXPECT_TRUE(geometry.mesh()->subsets().empty()) << "nothing asked for a rebuild";
}

TEST(GeometryTest, AdjacencyWeldsPositionsAndCompactionDropsUnusedVertices) {
  MeshBuffer mesh;
  ASSERT_TRUE(mesh.Create(2, 7, MakeVertexLayout(kGeometryNormals)));
  const std::vector<Vector3> points = {{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {9, 9, 9},
                                       {1, 0, 0}, {0, 0, 1}, {1, 0, 1}};
  ScatterStrided(points, mesh.vertex_buffer(), VertexUsage::kPosition);
  mesh.SetTriangles(std::vector<TriangleIndices>{{0, 1, 2}, {4, 5, 6}});
  // There is one entry per edge, three to a triangle. Edge 1-2 of the first triangle lies on edge
  // 4-5 of the second, under other vertex numbers, so they meet only when equal positions are
  // welded. With -1 nothing is welded, and no edge has a neighbour.
  EXPECT_THAT(mesh.BuildAdjacency(0), ElementsAre(-1, 1, -1, 0, -1, -1));
  EXPECT_THAT(mesh.BuildAdjacency(-1), testing::Each(-1));

  // Triangle 0 gets the higher attribute, so sorting swaps the two.
  mesh.attributes()[0] = 1;
  std::vector<int32_t> faces, vertices;
  ASSERT_TRUE(
      mesh.Optimize(MeshBuffer::kCompact | MeshBuffer::kSortByAttribute, &faces, &vertices));
  EXPECT_THAT(faces, ElementsAre(1, 0));
  // Both lists run from new to old. Vertex 3 belongs to no triangle, so 4, 5 and 6 move down a
  // place and the last entry is -1.
  EXPECT_THAT(vertices, ElementsAre(0, 1, 2, 4, 5, 6, -1));
  EXPECT_EQ(mesh.GetCorners(0), (Triangle{points[4], points[5], points[6]}));
  ASSERT_TRUE(mesh.ComputeNormals());
  EXPECT_THAT(GatherStrided<Vector3>(mesh.vertex_buffer(), VertexUsage::kNormal),
              testing::Each(Vector3{0, 1, 0}));
}

TEST(SkinTest, AVertexKeepsItsFourStrongestBones) {
  Skin skin;
  skin.Allocate(4, 5);
  const float weights[] = {0.1, 0.3, 0.2, 0.25, 0.15};
  for (int bone = 0; bone < 5; ++bone) skin.SetBone(bone, {"", {{0, weights[bone]}}});
  const RefPtr<DcGeometry> geometry = MakeGeometry(MakeGridMesh(1, 1));
  EXPECT_EQ(skin.MaxInfluencesPerVertex(), 5);
  // The count is made after the weakest bone has been dropped, so it is 4 though five bones touch
  // vertex 0. A palette of 3 can't hold such a triangle, and Partition gives nothing.
  EXPECT_EQ(skin.MaxBonesPerTriangle(*geometry->mesh()), 4);
  EXPECT_FALSE(skin.Partition(*geometry->mesh(), 3, 4));

  const RefPtr<MeshBuffer> mesh = skin.Partition(*geometry->mesh(), 5, 4);
  // Bone 4 (0.15) has taken the slot of bone 0 (0.1), the weakest, and the unused fifth entry is
  // -1. The remaining weights add up to 0.9 and are divided by it to sum to 1 again.
  EXPECT_THAT(mesh->subsets()[0].bone_palette, ElementsAre(4, 1, 2, 3, -1));
  EXPECT_THAT(
      (GatherStrided<std::array<float, 4>>(mesh->vertex_buffer(), VertexUsage::kBlendWeights)[0]),
      testing::Pointwise(testing::FloatEq(), {0.15 / 0.9, 0.3 / 0.9, 0.2 / 0.9, 0.25 / 0.9}));
}

// 65,535 vertices fit 16-bit indices; with the copies they don't.
TEST(SkinTest, EveryCornerFindsItsBonesInAPaletteOf26) {
  const TriangleMesh grid = MakeGridMesh(254, 256);
  // x runs from 0 to 254, so this gives 0 to 84. Each vertex also hangs on the next bone, which
  // makes 86.
  const auto bone_at = [](Vector3 position) { return static_cast<int>(position.x) / 3; };
  std::vector<SkinBone> bones(86);
  for (uint32_t v = 0; v < grid.positions.size(); ++v) {
    bones[bone_at(grid.positions[v])].influences.push_back({v, 0.75});
    bones[bone_at(grid.positions[v]) + 1].influences.push_back({v, 0.25});
  }
  Skin skin;
  skin.Allocate(grid.positions.size(), bones.size());
  for (size_t i = 0; i < bones.size(); ++i) skin.SetBone(i, bones[i]);
  const RefPtr<DcGeometry> geometry = MakeGeometry(grid);
  geometry->SetSkin(skin);

  const MeshBuffer& mesh = *geometry->skin_info()->partitioned_mesh();
  // The grid has 255 * 257 = 65,535 vertices. A vertex used under two palettes needs a copy for
  // each, because its slot numbers differ, and that pushes the partitioned mesh past 16 bits.
  EXPECT_FALSE(geometry->mesh()->index_buffer().is_32_bit());
  EXPECT_TRUE(mesh.index_buffer().is_32_bit());
  const auto slots =
      GatherStrided<std::array<uint8_t, 4>>(mesh.vertex_buffer(), VertexUsage::kBlendIndices);
  uint32_t triangle = 0;
  int wrong = 0;
  for (const MeshSubset& subset : mesh.subsets()) {
    ASSERT_EQ(subset.bone_palette.size(), 26);
    // Subsets must follow each other without gap or overlap, so one running triangle number covers
    // the whole mesh.
    ASSERT_EQ(subset.first_triangle, triangle);
    for (; triangle < subset.first_triangle + subset.triangle_count; ++triangle) {
      // An upward normal shows that the corners kept their positions and winding through the
      // partition.
      wrong += mesh.GetCorners(triangle).Normal() != Vector3{0, 1, 0};
      for (const uint32_t v : mesh.GetTriangle(triangle)) {
        // A slot is an index into the palette of the subset, so it is looked up there before it is
        // compared. Slot 0 holds the lower bone, since bones were added in rising order.
        wrong += subset.bone_palette[slots[v][0]] != bone_at(mesh.GetPosition(v));
        wrong += subset.bone_palette[slots[v][1]] != bone_at(mesh.GetPosition(v)) + 1;
      }
    }
  }
  EXPECT_EQ(triangle, grid.triangles.size());
  EXPECT_EQ(wrong, 0);
}

TEST(SkeletonAnimTest, ReducingKeysKeepsBothEndsOfAPause) {
  BoneTrack track;
  for (const float x : {0.f, 0.01f, 0.02f, 0.01f, 5.f, 6.f, 6.f}) {
    track.keys.push_back({1.f * track.keys.size(), {{}, {1, 1, 1}, {x, 0, 0}}});
  }
  SkeletonAnim animation;
  animation.Assign({track}, 6);
  animation.ReduceKeys(0.1);
  std::vector<float> times;
  for (const BoneKey& key : animation.tracks()[0].keys) times.push_back(key.time);
  // Keys 1 and 2 stay within 0.1 of key 0 and go. Key 3 is just as close but ends the pause:
  // without it the move to 5 would begin at time 0. Key 6 repeats key 5 and goes too.
  EXPECT_THAT(times, ElementsAre(0, 3, 4, 5));
}

TEST(ClumpTest, ACopyHasFramesOfItsOwnAndSharesTheGeometry) {
  auto clump = std::make_unique<Clump>();
  clump->root().AddChild(std::make_unique<Frame>("twin"));
  Frame& second =
      clump->root().AddChild(std::make_unique<Frame>("twin", Matrix::Scaling({2, 1, 1})));
  const RefPtr<DcGeometry> geometry = MakeGeometry(MakeGridMesh(1, 1));
  clump->AddAtomic(geometry, second);
  // Both frames are called "twin", so finding the atomic's frame by name would give the first. The
  // original is destroyed before the checks, so the copy may not lean on its frames.
  const std::unique_ptr<Clump> copy = clump->Clone();
  clump.reset();

  const Atomic& atomic = *copy->GetAtomic(0);
  EXPECT_EQ(geometry, atomic.geometry());
  EXPECT_EQ(atomic.frame(), copy->root().first_child()->next_sibling());
  EXPECT_EQ(atomic.frame()->parent(), &copy->root());
  // The second frame doubles x alone, and the sphere grows by that largest scale.
  EXPECT_FLOAT_EQ(atomic.GetWorldBoundingSphere().radius, atomic.GetBoundingSphere().radius * 2);
}

TEST(ClumpTest, QueriesReportTheSameTrianglesWithAndWithoutACollisionWorld) {
  Clump clump;
  clump.AddAtomic(MakeGeometry(MakeGridMesh(20, 20)), clump.root());
  // The grid has 20 * 20 * 2 = 800 triangles, and a world is built only above the minimum. So 800
  // runs the queries without one, and 799 repeats them with one.
  for (const int min_triangles : {800, 799}) {
    // It is built in one place and used in another.
    clump.root().local = {};
    clump.root().UpdateWorld();
    EXPECT_EQ(clump.BuildCollisionWorlds(min_triangles, false), min_triangles < 800);
    // The move comes after building, so queries must bring their shapes into the clump's space and
    // hand the triangles back in world space, at y = 5.
    clump.root().local = Matrix::Translation({100, 5, 0});
    clump.root().UpdateWorld();
    int count = 0;
    const TriangleCallback add = [&](const Triangle& triangle, const Vector3& normal) {
      count += triangle.a.y == 5 && normal == Vector3{0, 1, 0};
    };
    clump.ForEachTriangleInBox({{109.1, 0, 9.1}, {110.9, 9, 10.9}}, add);
    // Less the offset of 100, the box covers parts of squares 9 and 10 both ways: four squares,
    // two triangles each. The exchange also resets the count for the next query.
    EXPECT_EQ(std::exchange(count, 0), 8);
    clump.ForEachTriangleOnSegment({103.2, 9, 3.7}, {103.2, 0, 3.7}, add);
    EXPECT_EQ(std::exchange(count, 0), 1);
    EXPECT_TRUE(clump.ForEachTriangleInSphere({110, 6, 10}, 1.5, add));
    EXPECT_FALSE(clump.ForEachTriangleInSphere({110, 9, 10}, 1.5, add));
    Triangle hit;
    EXPECT_FLOAT_EQ(clump.IntersectSegment({103.2, 9, 3.7}, {103.2, 0, 3.7}, &hit), 4);
    // In square (3, 3) the point is 0.2 along x and 0.7 along z, on the side of the diagonal with
    // corner (3, 4).
    EXPECT_EQ(hit, (Triangle{{103, 5, 3}, {103, 5, 4}, {104, 5, 4}}));
    EXPECT_EQ(clump.IntersectSegment({103.2, 9, 3.7}, {103.2, 6, 3.7}), kNoHit);
  }
}

TEST(MeshObjectTest, PicksStopAtTheSphereUnlessTrianglesAreAskedFor) {
  const Vector3 points[] = {{-3, 0, -4}, {-3, 0, 4}, {3, 0, 4}, {3, 0, -4}};
  const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
  MeshObject mesh;
  ASSERT_TRUE(mesh.BuildFromTriangles(points, indices, 0x0000FF, /*flat=*/false));
  EXPECT_EQ(mesh.GetMaterial(0)->surface.diffuse, (Color{1, 0, 0, 1}));
  mesh.Rotate({0, 0, 90});
  // Local y points to -x after the turn, so the mesh ends at x = -2, facing -x.
  mesh.MoveLocal({0, 2, 0});
  Vector3 normal;
  ASSERT_TRUE(mesh.GetVertexNormal(3, normal));
  EXPECT_THAT(normal, IsNearPoint(Vector3{-1, 0, 0}));
  EXPECT_THAT(mesh.GetWorldBoundingBox().max, IsNearPoint(Vector3{-2, 3, 4}));

  // The corners are 3 and 4 out, so the sphere has a radius of 5 around x = -2. At z = 3 its
  // surface is 4 from the middle, at x = 2, which is 16 from the start. The triangles themselves
  // are met at x = -2, after 20.
  EXPECT_NEAR(mesh.IntersectSegment({18, 0, 3}, {-22, 0, 3}), 16, 0.001);
  mesh.settings().pick_triangles = true;
  EXPECT_NEAR(mesh.IntersectSegment({18, 0, 3}, {-22, 0, 3}), 20, 0.001);

  // The mesh turned its y axis to -x.
  mesh.Scale({1, 1, 3});
  // Tripled, the mesh reaches z = 12, so a segment at 11 now hits. The sphere grows by the largest
  // scale, from 5 to 15.
  EXPECT_NEAR(mesh.IntersectSegment({18, 0, 11}, {-22, 0, 11}), 20, 0.001);
  EXPECT_FLOAT_EQ(mesh.GetWorldBoundingSphere().radius, 15);
}

}  // namespace
}  // namespace quorli
