/*
 * Runs the mesh, skeleton and UV animation files through their serializers and then uses what was
 * read by posing, morphing, picking and copying. Sample bytes are assembled from chunks, so a test
 * can swap one part and leave the rest as it was. The fixture writes them to a temporary folder
 * and loads them into one MeshObject, which each Load fills anew. Messages gather in a shared log,
 * and Take empties it, so each case sees its own lines.
 */
#include "kit/base/files/file_system.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/mesh/anim_serializers.h"
#include "kit/engine/mesh/mesh_object.h"
#include "kit/engine/mesh/mesh_serializer.h"
#include "kit/graphics/image_file.h"
#include "tests/kit/engine/file_checks.h"
#include "tests/kit/engine/sample_files.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using namespace sample_files;
using testing::HasSubstr;

class MeshFilesTest : public testing::Test {
 protected:
  // Returns the fixture's single mesh, so a reference from an earlier call shows the newest file.
  MeshObject& Load(const std::string& bytes, const std::string& uv_anim_file = {}) {
    EXPECT_TRUE(mesh_.LoadClump(folder_.Write("a.mesh", bytes), uv_anim_file));
    return mesh_;
  }
  // Opens without checking for success, so that a file that can't be read also yields a clip.
  SkeletonAnimResource Clip(const std::string& name, const std::string& bytes, float time) {
    SkeletonAnimResource clip;
    clip.Open(folder_.Write(name, bytes));
    clip.SetTime(time);
    return clip;
  }
  void WritePictures(std::initializer_list<std::string> names) {
    for (const auto& name : names) SaveImageFile(folder_ / (name + ".png"), PixelBuffer(2, 2, 3));
  }

  // Members are destroyed in reverse order: the mesh goes first, while the log still listens and
  // the folder still exists.
  const TemporaryFolder folder_;
  LogLines log_;
  MeshObject mesh_;
};

TEST_F(MeshFilesTest, AMeshIsReadAndWrittenByteForByte) {
  MeshObject& mesh = Load(Mesh());
  DcGeometry& geometry = *mesh.clump().GetAtomic(0)->geometry();
  EXPECT_EQ(geometry.GetColors()[1], 0xFF060504);
  EXPECT_EQ(geometry.GetTexCoords(0)[1], (TexCoord{0, 1}));
  EXPECT_EQ(geometry.GetMorphTarget(1)->GetPositions()[2], (Vector3{4, 8, 0}));
  EXPECT_EQ(mesh.GetMaterial(0)->surface.diffuse, (Color{1, 0.5, 0, 1}));
  EXPECT_EQ(mesh.GetMaterial(0)->surface.power, 20);
  EXPECT_TRUE(mesh.has_translucency());
  Vector3 position;
  // The position is in world space: the vertex at x = 4 sits on a frame at x = 10.
  ASSERT_TRUE(mesh.GetVertexPosition(2, position));
  EXPECT_EQ(position, (Vector3{14, 0, 0}));
  EXPECT_EQ(DcMeshSerializer(mesh.clump()).WriteRoot(), Mesh());

  // Reading fits the bounds to the skin, so only the skin's own bytes come back as they were.
  EXPECT_THAT(*DcMeshSerializer(Load(Mesh({.skin = SkinChunk()})).clump()).WriteRoot(),
              testing::EndsWith(SkinChunk()));
  EXPECT_EQ(log_.Take(), "");
}

TEST_F(MeshFilesTest, ChildrenComeBackReversedAndMissingBoundsAreComputed) {
  // In the fourth argument, 1 announces a sibling, 2 a child and 3 both. So "stray" is a second
  // root, which is ignored, while arm, b and c are all children of the root. They come out last to
  // first.
  const std::string children =
      FrameChunk(1, "arm", 0, 1, FrameChunk(2, "b", 0, 1, FrameChunk(3, "c", 0, 0)));
  // The shape carries no bounds, so they are taken from its corners at height 2. The unknown chunk
  // 0x7777 is passed over and doesn't fail the load.
  const Clump& clump =
      Load(Mesh({.frames = FrameChunk(0, "root", 0, 3, FrameChunk(9, "stray", 0, 0) + children),
                 .shapes = Chunk(0x100D, U16({1}) + Chunk(0x100E, U8({0}) + Corners(2) +
                                                                      Chunk(0x7777, "new")))}))
          .clump();
  std::string names;
  for (Frame* f = clump.root().first_child(); f; f = f->next_sibling()) names += f->name;
  EXPECT_EQ(names, "cbarm");
  EXPECT_THAT(log_.Take(), HasSubstr("Sibling frame ignored"));
  EXPECT_EQ(clump.GetAtomic(0)->GetBoundingBox(), (BoundingBox{{0, 2, 0}, {4, 2, 4}}));
}

TEST_F(MeshFilesTest, TheMapsOfAMaterialDecideItsKind) {
  WritePictures({"base", "moss", "mask", "sky"});
  const std::string base = DiffuseMap("base", 0.5);
  const std::string bumpy = Chunk(0x1016, Text("sky") + Text("mask") + F32({3}));
  const struct {
    std::string maps;
    MaterialKind kind;
    bool is_saved_whole;
    // An empty string is part of any text, so cases that leave this out accept whatever was
    // logged.
    const char* logged = "";
  } kCases[] = {
      {base, MaterialKind::kPlain, true},
      {base + DiffuseMap("moss", 0, Text("mask")), MaterialKind::kLayered, true},
      {base + bumpy, MaterialKind::kEnvMap, true},
      {base + Chunk(0x1017, U8({1})), MaterialKind::kLightMap, false},
      {base + Chunk(0x1016, Text("none") + Text("")), MaterialKind::kPlain, false, "none failed"},
      {base + base + base + base + base, MaterialKind::kLayered, false, "MAX_DUAL_TEXTURES"},
  };
  for (const auto& [maps, kind, is_saved_whole, logged] : kCases) {
    const std::string file = Mesh({.materials = MaterialSet(maps)});
    RenderMaterial& material = *Load(file).GetMaterial(0);
    EXPECT_EQ(material.GetKind(), kind);
    EXPECT_EQ(material.textures[0]->address_u, TextureAddress::kWrap);
    EXPECT_EQ(material.GetTextureMatrix(0)->m[3][0], 0.5);
    EXPECT_EQ(DcMeshSerializer(mesh_.clump()).WriteRoot() == file, is_saved_whole);
    EXPECT_THAT(log_.Take(), HasSubstr(logged));
  }
}

TEST_F(MeshFilesTest, ABadMeshIsRefusedWithOneLineAndLeavesTheClumpAlone) {
  // This nests 1,101 frames, each the child of the one before, which is deeper than the reader
  // accepts.
  std::string deep = FrameChunk(0, "", 0, 0);
  for (int i = 0; i < 1100; ++i) deep = FrameChunk(0, "", 0, 2, deep);
  const std::pair<MeshParts, std::string> kCases[] = {
      {{.frames = deep}, "frame failed(invalid depth)"},
      {{.counts = I32({0x7FFFFFFF, 1})}, "geometry failed(invalid vertex/face count)"},
      {{.faces = Chunk(0x1008, I32({2}))}, "faces failed(invalid face count)"},
      {{.faces = Chunk(0x1008, I32({1}) + U8({1}) + I32({0, 0, 1, 3}))},
       "faces failed(invalid vertex index)"},
      {{.skin = SkinChunk(3)}, "vertex-weight failed(invalid vertex index)"},
      {{.skin = Chunk(0x100B, "")}, "geometry failed(invalid nested chunk)"},
  };
  for (const auto& [parts, message] : kCases) {
    Clump clump;
    EXPECT_FALSE(DcMeshSerializer(clump).ReadRoot(Mesh(parts)));
    EXPECT_EQ(log_.Take(), "DcMeshSerializer: Read " + message + ".\n");
    // The count of 1 is the clump's own root: no frame or atomic of the refused file was added.
    EXPECT_EQ(clump.root().Count() + clump.atomics().size(), 1);
  }
  // A MeshObject, in contrast, gives up what it held when a load fails.
  EXPECT_FALSE(Load(Mesh()).LoadClump(folder_ / "missing.mesh"));
  EXPECT_TRUE(mesh_.is_empty());
  EXPECT_EQ(mesh_.GetVertexCount(), 0);
}

TEST_F(MeshFilesTest, AnimationsAreReadAndWrittenByteForByte) {
  SkeletonAnim bones;
  ASSERT_TRUE(DcSkeletonAnimSerializer(bones).ReadRoot(SkeletonAnimation()));
  EXPECT_EQ(bones.FindTrack("arm")->keys[1].pose.translation, (Vector3{10, 6, 0}));
  EXPECT_EQ(DcSkeletonAnimSerializer(bones).WriteRoot(), SkeletonAnimation());
  UVAnim textures;
  ASSERT_TRUE(DcUVAnimSerializer(textures).ReadRoot(UVAnimation(1)));
  EXPECT_EQ(DcUVAnimSerializer(textures).WriteRoot(), UVAnimation(1));

  // A file of the other kind is refused without a message: the log holds just the line about the
  // duration of 0.
  EXPECT_FALSE(DcUVAnimSerializer(textures).ReadRoot(SkeletonAnimation()));
  EXPECT_FALSE(DcSkeletonAnimSerializer(bones).ReadRoot(SkeletonAnimation(6, 0)));
  EXPECT_EQ(log_.Take(), "DcSkeletonAnimSerializer: Read animationt failed(invalid duration).\n");
}

TEST_F(MeshFilesTest, DamagedFilesDoNoHarm) {
  // A flipped bit can still give a file that reads well but holds odd values. So the result is
  // bound, cloned, drawn and picked, where a bad index would do its harm.
  ExpectDamageIsHarmless(Mesh({.skin = SkinChunk()}), [](const std::string& bytes) {
    Clump clump;
    if (!DcMeshSerializer(clump).ReadRoot(bytes)) return false;
    for (const auto& atomic : clump.atomics()) atomic->BindSkeleton(&clump.root());
    clump.Clone()->Render();
    clump.IntersectSegment({11, 9, 1}, {11, -9, 1});
    return true;
  });
  ExpectDamageIsHarmless(SkeletonAnimation(), [](const std::string& bytes) {
    SkeletonAnim animation;
    return DcSkeletonAnimSerializer(animation).ReadRoot(bytes);
  });
  ExpectDamageIsHarmless(UVAnimation(), [](const std::string& bytes) {
    UVAnim animation;
    return DcUVAnimSerializer(animation).ReadRoot(bytes);
  });
}

TEST_F(MeshFilesTest, ClipsPoseBlendAndAddWithoutMovingCopies) {
  MeshObject& mesh = Load(Mesh({.skin = SkinChunk()}));
  // The copy is made before the move and the clips, and must still have its arm at the file's
  // place in the end.
  const MeshObject copy(mesh);
  mesh.SetPosition({0, 0, 100});
  const auto arm = [&] { return mesh.GetBoneMatrix("arm"); };
  SkeletonAnimResource up = Clip("up.anim", SkeletonAnimation(6), 1);
  SkeletonAnimResource down = Clip("down.anim", SkeletonAnimation(-10), 5);

  // The keys' rotations are q and -q, which are the same.
  ASSERT_TRUE(mesh.PlayAnimation(up));
  // Time 1 is half way to the key at height 6, hence 3. The 100 is the position of the mesh.
  EXPECT_EQ(arm(), Matrix::Translation({10, 3, 100}));
  ASSERT_TRUE(mesh.CrossfadeAnimations(up, down, 0.25));
  // At time 5 the second clip rests on its last key, at -10, so the blend is 0.75 * 3 - 0.25 * 10
  // = -0.25.
  EXPECT_THAT(arm().translation(), IsNearPoint(Vector3{10, -0.25, 100}));
  // A relative clip holds the change from its start, so blending adds it in full: 3 - 10 = -7.
  down.MakeRelative();
  down.SetTime(2);
  ASSERT_TRUE(mesh.BlendAnimations(up, &down));
  EXPECT_THAT(arm().translation(), IsNearPoint(Vector3{10, -7, 100}));
  EXPECT_EQ(copy.GetBoneMatrix("arm").translation(), (Vector3{10, 0, 0}));

  // A pick meets the posed skin: half way between the corner at 0 and the edge at -7.
  mesh.settings().pick_triangles = true;
  // With the bounds out of play, the triangles alone decide the pick.
  mesh.settings().use_bounds = false;
  EXPECT_NEAR(mesh.IntersectSegment({11, 10, 101}, {11, -10, 101}), 13.5, 0.001);

  SkeletonAnimResource broken = Clip("broken.anim", "text", 0);
  EXPECT_FALSE(mesh.PlayAnimation(broken));
  EXPECT_TRUE(broken.HasFailed());
}

TEST_F(MeshFilesTest, ABoneAdjustmentTurnsAndScalesOnTopOfThePose) {
  auto table = MakeRef<BoneAdjustmentTable>();
  // The entry is added as "ARM" and found as "arm", for the bone "arm": case doesn't matter in the
  // lookup.
  table->Add("ARM").SetRotation({0, 0, 90});
  table->FindEntry("arm")->SetScale({2, 0.05, 1});
  Load(Mesh()).skeleton()->SetBoneAdjustments(table);
  SkeletonAnimResource clip = Clip("up.anim", SkeletonAnimation(), 0);
  mesh_.PlayAnimation(clip);
  // The scale of 0.05 acts as 0.1. So (1, 1, 0) becomes (2, 0.1, 0), and the quarter turn about z
  // makes that (-0.1, 2, 0).
  EXPECT_THAT(mesh_.GetBoneMatrix("arm").TransformNormal({1, 1, 0}),
              IsNearPoint(Vector3{-0.1, 2, 0}));

  const auto turned = MakeRef<SkeletonAnim>();
  turned->Assign({{"arm", 1, {{0, {Quaternion::FromAxisAngle({1, 0, 0}, 90), {1, 1, 1}, {}}}}}}, 1);
  mesh_.skeleton()->player().SetAnimation(turned.get());
  mesh_.skeleton()->player().SetTime(0, false);
  mesh_.skeleton()->UpdateMatrices();
  // This fixes the order: scale, pose, then the adjustment's turn. (2, 0.1, 0) is posed about x to
  // (2, 0, 0.1) and turned about z to (0, 2, 0.1). With the turn before the pose it would be
  // (-0.1, 0, 2).
  EXPECT_THAT(mesh_.GetBoneMatrix("arm").TransformNormal({1, 1, 0}),
              IsNearPoint(Vector3{0, 2, 0.1}));
}

TEST_F(MeshFilesTest, PartsStayOnTheirFramesWhateverThoseAreCalled) {
  Clump clump;
  const RefPtr<DcGeometry> geometry(Load(Mesh()).clump().GetAtomic(0)->geometry());
  clump.root().name = "body";
  // Each child gets its number, 1 to 6, as its x, and the root stays at 0. ForEach visits the root
  // first, so part i belongs on the frame at x = i. Empty and repeated names make a lookup by name
  // go wrong.
  for (float x = 0; const char* name : {"wheel", "", "Wheel", "", "door", "body"})
    clump.root().AddChild(std::make_unique<Frame>(name, Matrix::Translation({++x, 0, 0})));
  clump.root().ForEach([&](Frame& frame) {
    clump.AddAtomic(geometry, frame);
    return true;
  });
  Clump read;
  ASSERT_TRUE(DcMeshSerializer(read).ReadRoot(DcMeshSerializer(clump).WriteRoot().value()));
  ASSERT_EQ(read.atomics().size(), 7u);
  for (int i = 0; i < 7; ++i) EXPECT_EQ(read.GetAtomic(i)->frame()->local.translation().x, i) << i;
}

TEST_F(MeshFilesTest, AClipMovesTheSameBoneOfEveryMesh) {
  SkeletonAnimResource clip = Clip("up.anim", SkeletonAnimation(6), 1);
  // The two bones change places in the frame order between loads while the clip stays the same.
  // Tracks must therefore be matched to bones anew for each mesh, and not by a number kept from
  // the last one.
  for (const auto& [first, second] : {std::pair("arm", "leg"), {"leg", "arm"}, {"arm", "leg"}}) {
    const std::string bones = FrameChunk(1, first, 0, 1, FrameChunk(2, second, 0, 0));
    ASSERT_TRUE(Load(Mesh({.frames = FrameChunk(0, "root", 0, 2, bones)})).PlayAnimation(clip));
    EXPECT_EQ(mesh_.GetBoneMatrix("arm").translation(), (Vector3{10, 3, 0}));
    EXPECT_EQ(mesh_.GetBoneMatrix("leg").translation(), Vector3());
  }
}

TEST_F(MeshFilesTest, ALongRowOfFramesIsWrittenAndReadAgain) {
  // Siblings are not depth: a row this long must pass, though 1,100 levels of children are
  // refused. It would also exhaust the stack if each sibling cost a nested call.
  constexpr int kCount = 50'000;
  Clump clump;
  for (int i = 0; i < kCount; ++i) clump.root().AddChild(std::make_unique<Frame>());
  const std::string bytes = DcMeshSerializer(clump).WriteRoot().value();
  Clump read;
  ASSERT_TRUE(DcMeshSerializer(read).ReadRoot(bytes));
  EXPECT_EQ(read.root().Count(), 1 + kCount);
}

TEST_F(MeshFilesTest, AUVAnimationLoopsAndMayHoldItsKeys) {
  for (const auto [hold, offset] : {std::pair(0, 0.25f), std::pair(1, 0.f)}) {
    // The animation must survive copying the mesh, since the time is set on the copy.
    MeshObject copy(Load(Mesh(), folder_.Write("a.uv", UVAnimation(hold))));
    ASSERT_TRUE(copy.SetUVAnimTime(2.5));
    // Without hold the offset is interpolated between two keys, to 0.25. With hold the earlier
    // key's 0 stays until the next one.
    EXPECT_EQ(copy.GetShownMaterials()[0]->GetTextureMatrix(0)->m[3][0], offset);
  }
}

TEST_F(MeshFilesTest, AMorphFrameBlendsNeighbouringTargets) {
  Atomic& atomic = *Load(Mesh()).clump().GetAtomic(0);
  const std::pair<float, AtomicMorphState> kSteps[] = {
      {1.5, {1, 1, 0}}, {0.25, {0, 1, 0.25}}, {2, {0, 1, 0.25}}, {-1.5, {0, 1, 0.25}}};
  for (const auto& [frame, state] : kSteps) {
    mesh_.SetMorphFrame(frame);
    EXPECT_EQ(*atomic.morph_state(), state) << frame;
  }
  // A quarter of the second target's height of 8 is 2, and the frame adds 10 to x.
  EXPECT_EQ(atomic.GetWorldBoundingBox(), (BoundingBox{{10, 2, 0}, {14, 2, 4}}));
}

TEST_F(MeshFilesTest, OpacityAndAlphaTestDecideSortingAndBatching) {
  EXPECT_TRUE(Load(Mesh()).NeedsAlphaSort());
  // Pixels that are tested against a level are kept or dropped, so the mesh no longer needs
  // drawing in sorted order.
  mesh_.settings().alpha_test_level = 1;
  EXPECT_FALSE(mesh_.NeedsAlphaSort());
  mesh_.settings().color.a = 0.5;
  // The key joins the file with two hex bytes: the test level 01, and the opacity, 0.5 * 255 cut
  // to 127, which is 7F.
  EXPECT_EQ(mesh_.GetStateKey(), folder_ / "a.mesh-017F");
}

}  // namespace
}  // namespace quorli
