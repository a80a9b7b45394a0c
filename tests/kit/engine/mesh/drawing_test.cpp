/*
 * Draws small grids seen from above and reads back pixels, whose coordinates match the x and z of
 * the ground. Materials are checked by the exact colour they blend to, and skins, morphs and the
 * clump registry by where the geometry lands. A pixel that nothing covers stays black, so black
 * also stands for "not drawn". Shadow state and the registry are shared beyond a single draw,
 * which is why the tests clear the one and look at what is left in the other.
 */
#include "kit/engine/mesh/clump.h"
#include "tests/kit/engine/file_checks.h"
#include "tests/kit/engine/grid_mesh.h"
#include "tests/kit/engine/top_view.h"

namespace quorli {
namespace {

using MeshDrawingTest = TopViewTest;

constexpr Vector3 kWhite{1, 1, 1};
constexpr Vector3 kBlack{0, 0, 0};

// Makes a texture of a single texel, so that texture coordinates and filtering can't affect the
// colour. An opaque colour takes the format without alpha.
RefPtr<DcTexture> Plain(Color color) {
  const auto format = color.a < 1 ? TextureFormat::kRgba : TextureFormat::kRgb;
  const PackedColor texel = PackColor(color);
  RefPtr<DxTexture> pixels = GetDxDevice().CreateTexture();
  pixels->Create(1, 1, 1, format);
  pixels->UploadLevel(0, 1, 1, format, 4, {reinterpret_cast<const uint8_t*>(&texel), 4});
  auto texture = MakeRef<DcTexture>();
  texture->SetDeviceTexture(pixels);
  return texture;
}

TEST_F(MeshDrawingTest, EachKindOfMaterialGivesItsColour) {
  // The vertices are half grey, with an alpha of a quarter. The base texture is red.
  TriangleMesh mesh = MakeGridMesh(4, 4);
  mesh.colors.assign(mesh.positions.size(), PackColor({0.5, 0.5, 0.5, 0.25}));
  mesh.tex_coords.fill(std::vector<TexCoord>(mesh.positions.size()));
  const RefPtr<DcGeometry> geometry = MakeGeometry(mesh);
  RenderMaterial base;
  base.textures[0] = Plain({1, 0, 0, 1});
  const auto expect = [&](const char* what, const RenderMaterial& material, Vector3 color) {
    // The geometry gets a clone, so a material can be changed between calls without touching the
    // one just drawn. The clone has to keep the derived kind, or layers and reflections would be
    // lost.
    geometry->SetMaterial(0, material.Clone());
    DrawScene([&] { geometry->Draw({}); });
    EXPECT_THAT(ColorAt(2, 2), IsNearPoint(color)) << what;
  };
  expect("plain", base, {0.5, 0, 0});

  RenderMaterial plain = base;
  plain.color = {0.5, 1, 1, 1};
  // Red 1 times the vertex grey 0.5 times the tint 0.5 gives 0.25.
  expect("tinted", plain, {0.25, 0, 0});
  // The vertex alpha of a quarter is about 64 of 255, below 70, so each pixel is rejected and the
  // background shows.
  plain.alpha_ref = 70;
  expect("cut out", plain, kBlack);
  plain = base;
  plain.textures[1] = Plain({0, 1, 0, 1});
  // The vertex alpha is the weight of the second texture: red 0.75 * 0.5 = 0.375 and green 0.25 *
  // 0.5 = 0.125.
  expect("blended by the vertices", plain, {0.375, 0.125, 0});

  LayeredMaterial layered(base);
  layered.layers[0].texture = Plain({0, 0, 1, 1});
  expect("layer", layered, {0.375, 0, 0.125});
  // A mask takes the place of the vertex alpha and isn't multiplied with it: blue gets 0.75 * 0.5
  // = 0.375.
  layered.layers[0].mask = Plain({0, 0, 0, 0.75});
  expect("masked layer", layered, {0.125, 0, 0.375});
  // Once it counts, the factor replaces the mask as well. With 0.5 the halves are equal;
  // multiplied by the 0.75 of the mask, red would be 0.3125. The layer's own alpha does multiply:
  // 0.5 * 0.5 gives a weight of 0.25.
  layered.ignore_layer_factor = false;
  layered.layers[0].factor = 0.5;
  expect("faded layer", layered, {0.25, 0, 0.25});
  layered.layers[0].texture = Plain({0, 0, 1, 0.5});
  expect("faded layer with alpha", layered, {0.375, 0, 0.125});

  EnvMapMaterial shiny(base);
  shiny.env_texture = Plain({0, 0.25, 0, 1});
  // The reflection is added at full strength, untouched by the grey of the vertices.
  expect("reflection", shiny, {0.5, 0.25, 0});

  // The shadow is black at half strength, and the maps let half of that through.
  ASSERT_TRUE(CreateShadowColorTexture());
  const RefPtr<DcTexture> map = Plain({0, 0, 0, 0.5});
  LightMapMaterial baked(base);
  expect("no light map", baked, {0.5, 0, 0});
  baked.SetLightMap(map);
  expect("light map", baked, {0.375, 0, 0});
  SetCurrentShadowMap(RefPtr(map->device_texture()));
  plain = base;
  plain.receives_shadow = true;
  expect("shadow", plain, {0.375, 0, 0});
  // The current shadow map is global, so it is cleared before the texture goes and before another
  // draw can pick it up.
  SetCurrentShadowMap(nullptr);
  ReleaseShadowColorTexture();

  base.effect = MakeRef<DcEffect>("missing.fx");
  expect("an effect that doesn't begin", base, kBlack);
}

TEST_F(MeshDrawingTest, ASkinOfSixtyBonesIsDrawnAsTheProcessorPosesIt) {
  const TriangleMesh strip = MakeGridMesh(59, 4);
  Skin skin;
  skin.Allocate(strip.positions.size(), 60);
  std::vector<Matrix> poses;
  for (uint32_t x = 0; x < 60; ++x) {
    SkinBone bone;
    // A grid 59 squares wide has 60 vertices a row, so bone x holds the five vertices z * 60 + x
    // of its column.
    for (uint32_t z = 0; z <= 4; ++z) bone.influences.push_back({z * 60 + x, 1});
    skin.SetBone(x, bone);
    poses.push_back(Matrix::Translation({0, 0, x * 0.9f}));
  }
  // Pointers are taken only once `poses` is complete, since a growing vector would move its
  // matrices.
  std::vector<const Matrix*> bones;
  for (const Matrix& pose : poses) bones.push_back(&pose);
  const RefPtr<DcGeometry> geometry = MakeGeometry(strip);
  geometry->SetSkin(skin);

  // Palettes hold 26 bones, so sixty bones need at least three draws.
  EXPECT_GE(DrawScene([&] { geometry->DrawSkinned(bones); }), 3);
  // Column 50 is moved by 50 * 0.9 = 45 and so covers z from 45 to 49.
  EXPECT_EQ(ColorAt(50, 47), kWhite);
  // The pixels are copied because the next scene overwrites them.
  const std::vector<uint8_t> skinned = pixels_.bytes;
  TriangleMesh posed = strip;
  skin.Deform(poses, posed.positions, {});
  DrawScene([&] { MakeGeometry(posed)->Draw({}); });
  EXPECT_TRUE(pixels_.bytes == skinned);
}

TEST_F(MeshDrawingTest, AMorphLiesBetweenItsTargets) {
  const RefPtr<DcGeometry> geometry = MakeGeometry(MakeGridMesh(4, 4));
  geometry->Lock();
  geometry->AddMorphTargets(1);
  // Target 0 is the mesh's own shape, and the added one is number 1.
  MorphTarget& far = *geometry->GetMorphTarget(1);
  far.Lock();
  std::ranges::transform(geometry->GetMorphTarget(0)->GetPositions(), far.GetPositions().begin(),
                         [](Vector3 position) { return position + Vector3{40, 0, 0}; });
  far.Unlock();
  geometry->Unlock();
  DrawScene([&] { EXPECT_TRUE(geometry->DrawMorphedMesh({}, 0, 1, 0.25)); });
  // A quarter of the way to a target 40 to the right moves the square by 10, to x from 10 to 14.
  // Target 2 doesn't exist, so drawing towards it is refused.
  EXPECT_EQ(ColorAt(12, 2), kWhite);
  EXPECT_EQ(ColorAt(2, 2), kBlack);
  EXPECT_FALSE(geometry->DrawMorphedMesh({}, 0, 2, 0.25));
}

TEST_F(MeshDrawingTest, TheRegistryDrawsEachCopyInItsOwnPose) {
  const TriangleMesh square = MakeGridMesh(4, 4);
  Skin skin;
  skin.Allocate(square.positions.size(), 1);
  SkinBone bone{"arm"};
  for (uint32_t vertex = 0; vertex < square.positions.size(); ++vertex)
    bone.influences.push_back({vertex, 1});
  skin.SetBone(0, bone);
  const RefPtr<DcGeometry> geometry = MakeGeometry(square);
  geometry->SetSkin(skin);
  Clump model;
  model.root().AddChild(std::make_unique<Frame>("arm"));
  model.AddAtomic(geometry, model.root());

  const std::unique_ptr<Clump> copy = model.Clone();
  for (Clump* clump : {&model, copy.get()}) {
    // Both clumps share one geometry and its skin, so each has to bind the bone "arm" to the frame
    // in its own tree. Otherwise the copy's move by 40 would not show, or would move the model
    // too.
    ASSERT_TRUE(clump->GetAtomic(0)->BindSkeleton(&clump->root()));
    ClumpRegistry::Get().Register(*clump, "square", nullptr);
  }
  copy->root().first_child()->world = Matrix::Translation({40, 0, 0});
  DrawScene([] { ClumpRegistry::Get().DrawAll(); });
  EXPECT_EQ(ColorAt(2, 2), kWhite);
  EXPECT_EQ(ColorAt(42, 2), kWhite);
}

TEST_F(MeshDrawingTest, TheRegistryDrawsTheCopiesThatStillExistOnce) {
  Clump model;
  model.AddAtomic(MakeGeometry(MakeGridMesh(4, 4)), model.root());
  std::vector<std::unique_ptr<Clump>> copies;
  for (const float x : {0, 10, 20}) {
    Clump& copy = *copies.emplace_back(model.Clone());
    copy.root().world = Matrix::Translation({x, 0, 0});
    ClumpRegistry::Get().Register(copy, "square", nullptr);
  }
  // A clump that is destroyed after it was registered must drop out of the registry, or DrawAll
  // would follow a dead pointer.
  copies[0].reset();
  EXPECT_EQ(DrawScene([] { ClumpRegistry::Get().DrawAll(); }), 2);
  EXPECT_EQ(ColorAt(22, 2), kWhite);
  // DrawAll uses up the registrations, so clumps must register again for the next scene.
  EXPECT_EQ(DrawScene([] { ClumpRegistry::Get().DrawAll(); }), 0);
}

}  // namespace
}  // namespace quorli
