// What the valley doesn't do: changing the ground, and the plainer ways of water.

#include "kit/engine/device/light_source.h"
#include "kit/engine/entity/dx_shadow.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/mesh/binary_stream.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/nature/px_grass.h"
#include "kit/engine/nature/px_water_surface.h"
#include "kit/graphics/image_file.h"
#include "tests/kit/engine/dib_file.h"
#include "tests/kit/engine/scene_fixture.h"
#include "tests/kit/engine/top_view.h"

namespace quorli {
namespace {

// Level ground at height 10 that fills the view, in 2 x 2 chunks.
class GroundTest : public TopViewTest {
 protected:
  // The images are written before any layer asks for them. The terrain gets 8 x 8 cells of 8
  // units, so it spans 64 units each way, and chunks of 4 cells. It has no layer yet, and each
  // test adds its own.
  GroundTest() {
    // The channel steps along with the names, and each picture gets a fresh pixel: red.png has 255
    // in byte 0, green.png in byte 1 and blue.png in byte 2. That keeps the drawn colours pure
    // enough to compare with exact values.
    for (int channel = 0; const char* name : {"red.png", "green.png", "blue.png"}) {
      PixelBuffer pixel(1, 1, 3);
      pixel.bytes[channel++] = 255;
      EXPECT_TRUE(SaveImageFile(folder_ / name, pixel));
    }
    EXPECT_TRUE(terrain_->Create("a", 8, 8, 4, {}, {8, 20, 8}));
    device_.SetAmbient({1, 1, 1, 1});
  }

  // The name serves both as the layer's name and as its texture, found without an extension in the
  // current folder. A new layer is appended, so its index is the count less one. A failed ASSERT
  // here leaves only this helper, and the test goes on.
  void AddLayer(const char* texture) {
    ASSERT_TRUE(terrain_->AddLayer(texture, 1));
    ASSERT_TRUE(terrain_->SetLayerTexture(terrain_->layer_count() - 1, texture));
  }
  // Draws the terrain anew and reads one place. A ColorAt that follows reads another place of the
  // same picture.
  Vector3 DrawnAt(int x, int z) {
    DrawScene([&] { terrain_->Draw(); });
    return ColorAt(x, z);
  }

  // The order of these members matters: the folder must exist before it can become the current
  // one, and it outlives both the scope and the terrain.
  const TemporaryFolder folder_;
  const FileDirectoryScope current_folder_{folder_ / "."};
  const RefPtr<DcTerrain> terrain_ = MakeRef<DcTerrain>();
};

// Red covers the ground, while green starts out unpainted and therefore unseen. Paint goes into
// one cell of layer 1, and CreateLayerTextures is called before the next draw to bring it into the
// picture. The place (50, 50) lies six cells away and must stay red.
TEST_F(GroundTest, PaintShowsAndLayersChangePlaces) {
  AddLayer("red");
  AddLayer("green");
  EXPECT_THAT(DrawnAt(2, 2), IsAt(1, 0, 0));
  terrain_->PaintAt(2, 2, 1, 255);
  terrain_->CreateLayerTextures(true);
  EXPECT_THAT(DrawnAt(2, 2), IsAt(0, 1, 0));
  EXPECT_THAT(ColorAt(50, 50), IsAt(1, 0, 0));
  EXPECT_EQ(terrain_->DominantTextureAt(2, 2), "green");

  // After the swap the full red layer lies on top and hides the green spot. Without red only that
  // spot is left: (50, 50) has no layer at all, so it is drawn black and a ray from above passes
  // through.
  ASSERT_TRUE(terrain_->SwapLayers(0, 1));
  EXPECT_THAT(DrawnAt(2, 2), IsAt(1, 0, 0));
  ASSERT_TRUE(terrain_->RemoveLayer(1));
  EXPECT_THAT(DrawnAt(2, 2), IsAt(0, 1, 0));
  EXPECT_THAT(ColorAt(50, 50), IsAt(0, 0, 0)) << "a hole";
  EXPECT_EQ(terrain_->IntersectSegment({50, 90, 51}, {50, 0, 51}), kNoHit);
}

// Unpainted ground reports 0 and a place painted in weather layer 2 reports 1. Full paint in layer
// 3 then takes the same place over, so the answer drops back to 0. Asking at (40, 20) as well
// would show x and z being exchanged.
TEST_F(GroundTest, APlaceHasOneWeather) {
  ASSERT_TRUE(terrain_->CreateWeatherLayer(2) && terrain_->CreateWeatherLayer(3));
  terrain_->PaintAt(20, 40, DcTerrain::AuxIndex(2), 255);
  EXPECT_EQ(terrain_->WeatherAt(20, 40), 1);
  EXPECT_EQ(terrain_->WeatherAt(40, 20), 0);
  terrain_->PaintAt(20, 40, DcTerrain::AuxIndex(3), 255);
  EXPECT_EQ(terrain_->WeatherAt(20, 40), 0);
}

// The box touches the cells 0 and 1 along x and only cell 0 along z: two cells of two triangles
// make 4. The sphere sits on a grid corner, where four cells meet. The diagonal runs through that
// corner in two of them, so 2 + 2 + 1 + 1 = 6.
TEST_F(GroundTest, TrianglesAreCollectedByBoxSphereSegmentAndPixel) {
  AddLayer("red");
  // Picking by pixel goes through the active camera. Screen rows count downwards while z grows
  // upwards in the view, so row 62 of 64 lies in the cell at the origin.
  camera_.SetActive(true);
  EXPECT_EQ(terrain_->CollectTrianglesInBox({{1, 0, 1}, {15, 20, 7}}).size(), 4u);
  EXPECT_EQ(terrain_->CollectTrianglesInSphere({8, 10, 8}, 1).size(), 6u);
  EXPECT_EQ(terrain_->CollectTrianglesOnSegment({3, 50, 2}, {3, 0, 2}).size(), 1u);
  const std::vector<Triangle> picked = terrain_->CollectTrianglesAtScreen(3, 62);
  ASSERT_EQ(picked.size(), 1u);
  EXPECT_THAT(picked[0].a, IsAt(0, 10, 0));
}

TEST_F(GroundTest, ANodeCacheThatFitsIsKeptAlsoThroughAPause) {
  folder_.Write("a.heightmap.dib", MakeDib(0, 0, 16, std::string(2 * 8 * 8, '\0')));
  // The error 0.25 works as a mark: flat ground measures 0, so 0.25 can only have come from the
  // cache file. The terrain has a single layer, so a cache that speaks of layer 0 fits and one
  // that speaks of layer 1 is dropped.
  const auto load_with_cached_layer = [&](uint8_t layer) {
    BinaryWriter cache;
    cache.WriteArray(std::array{0.f, 1.f, 0.25f});
    cache.Write<int32_t>(1);
    cache.WriteArray(std::vector(32, layer));
    folder_.Write("a.chunk", cache.bytes());
    EXPECT_TRUE(terrain_->Serialize(TextForm::Reading(
        Xml(R"(<Terrain><Name>a</Name> <HeightmapSize>8 8</HeightmapSize> <ChunkSize>8</ChunkSize>
               <Layers><Layer><Name>one</Name></Layer></Layers></Terrain>)"))));
    // The pause comes between loading and drawing, because the cached value has to outlast the
    // loss of the device objects.
    InvalidateDeviceObjects();
    RestoreDeviceObjects();
    DrawnAt(0, 0);
    return terrain_->tree().node(0, {}).error;
  };
  EXPECT_EQ(load_with_cached_layer(0), 0.25f);
  EXPECT_EQ(load_with_cached_layer(1), 0) << "no such layer: the flat ground is measured";
}

// Over red ground, blue at 0.75 blends to (0.25, 0, 0.75), and green at 0.5 is then added on top,
// which gives (0.25, 0.5, 0.75). Water is painted in the first cell only, so x = 12 shows bare
// ground.
TEST_F(GroundTest, ARiverWithoutAnEffectBlendsItsFirstLayerAndAddsItsSecond) {
  AddLayer("red");
  ASSERT_TRUE(terrain_->CreateWaterLayer());
  terrain_->PaintAt(0, 0, DcTerrain::AuxIndex(DcTerrain::kWaterLayer), 255);
  DcRiver& river = *terrain_->river();
  river.Serialize(TextForm::Reading(Xml(R"(<River><Height>15</Height>
      <Layer1><Texture>blue</Texture> <Opacity>0.75</Opacity></Layer1>
      <Layer2><Texture>green</Texture> <Opacity>0.5</Opacity></Layer2></River>)")));
  // Build takes the painted map of the water layer, so both the painting and the river's settings
  // must come before it.
  river.Build(terrain_->FindLayer(DcTerrain::AuxIndex(DcTerrain::kWaterLayer))->map);
  EXPECT_THAT(DrawnAt(4, 4), IsAt(0.25, 0.5, 0.75));
  EXPECT_THAT(ColorAt(12, 4), IsAt(1, 0, 0));
}

// Three cells of 8 make a square of 24, centred on the translation: 32 - 12 = 20 to 32 + 12 = 44.
// With 256 cells a side there would be 257 x 257 = 66049 vertices, more than 16 bits can number.
TEST_F(GroundTest, AWaterPlaneCoversItsSquareInOneCall) {
  DxWaterPlane plane;
  EXPECT_FALSE(plane.Create(0, 8));
  EXPECT_FALSE(plane.Create(256, 8)) << "too many vertices";
  ASSERT_TRUE(plane.Create(3, 8));
  EXPECT_EQ(DrawScene([&] {
              device_.SetTransform(TransformKind::kWorld, Matrix::Translation({32, 0, 32}));
              EXPECT_TRUE(plane.Render());
            }),
            1);
  for (int x = 18; x < 46; ++x) {
    for (int z = 18; z < 46; ++z) {
      // The comparison yields 1 or 0, which is just the red that is expected inside and outside.
      // The scan starts two pixels before the edge; pixel 20 belongs to the square and pixel 44
      // does not.
      ASSERT_EQ(ColorAt(x, z).x, x >= 20 && x < 44 && z >= 20 && z < 44) << x << ' ' << z;
    }
  }
}

// The blades start at height 0 and drop to 10. The second sphere is centred ten units above a root
// and has a radius of 3, so it can cut only by touching the blade's box.
TEST_F(GroundTest, CutGrassStaysCutInItsFile) {
  const auto grass = MakeRef<PxGrass>();
  grass->field().AddBlades(
      std::array{Matrix::Translation({20, 0, 5}), Matrix::Translation({20, 0, 50})});
  AddLayer("red");
  grass->field().DropToGround(*terrain_);
  EXPECT_EQ(grass->field().CutInSphere({38, 48, 8}, 4), 0) << "past the corner of a blade's box";
  EXPECT_EQ(grass->field().CutInSphere({20, 20, 6}, 3), 1);
  // The ray runs along z through both places, so it would meet the blade at 5 first if that one
  // were still alive.
  EXPECT_EQ(grass->field().PickBlade({20, 20, 0}, {20, 20, 64})->matrix.translation().z, 50);
  ASSERT_TRUE(grass->SaveGrass("a.grs") && grass->ReloadGrass());
  ASSERT_EQ(grass->field().CountLive(), 1);
  EXPECT_THAT(grass->field().LiveMatrices()[0].translation(), IsAt(20, 10, 50));
}

// The file is saved before cloning so that the copies have something to grow from. Leaving the
// scene empties the first copy's field, and the second must not notice.
TEST_F(GroundTest, CopiesOfGrassGrowAndGoEachForItself) {
  const auto original = MakeRef<PxGrass>();
  original->field().AddBlades(std::array{Matrix::Translation({20, 0, 5})});
  ASSERT_TRUE(original->SaveGrass("a.grs"));
  const auto first = ObjectAs<PxGrass>(original->Clone());
  const auto second = ObjectAs<PxGrass>(original->Clone());
  first->SetScene(terrain_.get());
  second->SetScene(terrain_.get());
  first->SetScene(nullptr);
  EXPECT_EQ(first->field().CountLive(), 0);
  EXPECT_EQ(second->field().CountLive(), 1);
}

// Each reflection draws the scene once more. Two bars lie crosswise, and the light falls sideways.
TEST_F(GroundTest, CopiesKeepTheirOwnShadowsHoweverOftenTheSceneIsDrawn) {
  AddLayer("red");
  // The bar is 4 wide and 24 long. From height 30 the light falls 20 to the ground and moves 10
  // along x. The first shadow therefore covers x 24 to 28 and z 4 to 28, the turned one x 14 to 38
  // and z 46 to 50. The point (34, 16) would be dark only if the first bar had the second one's
  // shadow.
  const Vector3 corners[] = {{-2, 0, -12}, {-2, 0, 12}, {2, 0, 12}, {2, 0, -12}};
  const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
  PxEntity bar;
  ASSERT_TRUE(bar.BuildFromTriangles(corners, indices, 0xFFFFFF, /*flat=*/false));
  ASSERT_TRUE(bar.CreateShadow(64));
  bar.shadow()->keep_fresh = true;
  // The draws below let no time pass, so the shadow has to follow the alpha at once.
  bar.shadow()->fade_speed = 0;
  // The bars hold a plain pointer to the light, which is declared before them and so outlives
  // them.
  LightSource light;
  light.SetDirection(Normalize({0.5f, -1, 0}));
  std::array<RefPtr<PxEntity>, 2> bars;
  for (int i = 0; i < 2; ++i) {
    bars[i] = ObjectAs<PxEntity>(bar.Clone());
    bars[i]->SetPosition({16, 30, i == 0 ? 16.f : 48.f});
    if (i == 1) bars[i]->SetDirection(90);
    bars[i]->SetScene(terrain_.get());
    bars[i]->SetMainLight(&light);
  }
  // One update is followed by two drawings, and ColorAt sees the second. The shadows must still
  // belong to the right bars by then.
  const auto draw = [&] {
    for (const auto& entity : bars) entity->Update(0);
    for (int pass = 0; pass < 2; ++pass) {
      DrawScene([&] {
        terrain_->Draw();
        for (const auto& entity : bars) entity->Render();
      });
    }
  };
  draw();
  EXPECT_LT(ColorAt(26, 24).x, 0.7f) << "along z";
  EXPECT_LT(ColorAt(34, 48).x, 0.7f) << "along x";
  EXPECT_GT(ColorAt(34, 16).x, 0.9f);

  bars[0]->settings().color.a = 0;
  draw();
  EXPECT_GT(ColorAt(26, 24).x, 0.9f) << "it has faded out";
  for (const auto& entity : bars) entity->SetScene(nullptr);
}

// The first plane has no UpperBound and is passed over without failing the load. Only the second
// is saved, which its opacity of 0.5 proves after the round trip.
TEST_F(GroundTest, WaterSavesThePlanesThatItCouldRead) {
  const auto water = MakeRef<PxWaterSurface>();
  ASSERT_TRUE(water->Load(Xml(R"(<WaterSurface><Bump>red</Bump>
      <Water><LowerBound>0 0 0</LowerBound> <Opacity>0.1</Opacity></Water>
      <Water><LowerBound>0 0 0</LowerBound> <UpperBound>9 0 9</UpperBound>
             <Opacity>0.5</Opacity> <GridRows>2</GridRows></Water></WaterSurface>)")));
  DocNode saved;
  ASSERT_TRUE(water->Save(saved));
  const auto copy = MakeRef<PxWaterSurface>();
  ASSERT_TRUE(copy->Load(saved));
  ASSERT_EQ(copy->planes().size(), 1u);
  EXPECT_EQ(copy->planes()[0]->plane.opacity, 0.5f);
}

}  // namespace
}  // namespace quorli
