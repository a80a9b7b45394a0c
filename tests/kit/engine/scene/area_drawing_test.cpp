/*
 * Renders small scenes into an offscreen window and checks the colour of one pixel in the middle.
 * The fixture sets up an empty world, a camera, white ambient light and a blue background; each
 * test adds walls or sprites along the view axis and calls Draw. The expected colours follow from
 * blending the layers by hand.
 */
#include "kit/engine/device/scene_pass.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/scene/area.h"
#include "tests/kit/engine/scene_fixture.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

// The camera looks along +Z from the origin, and walls face it.
class AreaDrawingTest : public SceneFixture {
 protected:
  AreaDrawingTest() {
    WriteSquare("wall.mesh", 50);
    area_->CreateEmptyWorld({{-1000, -1000, -1000}, {1000, 1000, 1000}});
    area_->SetMainCamera(Make<PxCamera>("<Enabled>0</Enabled>"));
    area_->ambient = {1, 1, 1};
    area_->draw_background = true;
    area_->background_color = {0, 0, 1};
  }

  PxEntity& AddWall(float z, const std::string& properties) {
    const auto wall = Make<PxEntity>(
        "<P2M>wall.mesh</P2M><Rotation>-0.707107 0 0 0.707107</Rotation>" + properties);
    wall->SetPosition({0, 0, z});
    area_->AddChild(wall);
    return *wall;
  }

  // Red, green and blue in the middle of the window, in quarters.
  Vector3 Draw() {
    area_->Update(0);
    window_.device().Begin2D();
    // The pass lives only as long as this statement, so it ends before End2D.
    if (const ScenePass pass(Rect::At(0, 0, 32, 32), *area_->main_camera()); pass) area_->Render();
    window_.device().End2D();
    const PixelBuffer pixels = window_.ReadPixels();
    const uint8_t* const pixel = pixels.Row(16) + 4 * 16;
    // Rounding to quarters leaves room for inexact blending: 128 becomes 2.
    const auto quarters = [](uint8_t value) { return std::round(value * 4 / 255.f); };
    return {quarters(pixel[0]), quarters(pixel[1]), quarters(pixel[2])};
  }

  const OffscreenWindow window_{32, 32};
  // Declared after the window, so the area is destroyed first.
  const RefPtr<Area> area_ = MakeRef<Area>();
};

TEST_F(AreaDrawingTest, TransparentObjectsLieOverOpaqueOnesFromBackToFront) {
  EXPECT_THAT(Draw(), IsAt(0, 0, 4));
  // A lit mesh without a texture is tinted twice, so this wall is half transparent.
  AddWall(100, "<MaterialColor>1 0 0</MaterialColor><Opacity>0.707</Opacity>");
  // Over the blue background the sprite gives (0, 0.5, 0.5). The wall's opacity is 0.707 * 0.707 =
  // 0.5, which makes that (0.5, 0.25, 0.25).
  area_->AddChild(Make<PxObjectList>(R"(<Objects><Sprite><Position>0 0 200</Position>
      <BlendFunction>1</BlendFunction><Color>0 1 0</Color><Opacity>0.5</Opacity></Sprite></Objects>)"));
  EXPECT_THAT(Draw(), IsAt(2, 1, 1));
  // This wall is added last but must be drawn before the red one, and it hides the sprite behind
  // it.
  AddWall(150, "<MaterialColor>0 0 0</MaterialColor>");
  EXPECT_THAT(Draw(), IsAt(2, 0, 0));
}

TEST_F(AreaDrawingTest, FarEntitiesAreDrawnInABatchAndInFog) {
  area_->ambient = {1, 0, 0};
  PxEntity& wall = AddWall(500, "");
  area_->partition_view_test_distance = 900;
  area_->fog_color = {0, 1, 0};
  area_->fog_near = 0;
  area_->fog_far = 1000;
  area_->fog_density = 1;
  wall.EnableLod(true);
  area_->main_camera()->SetActive(true);
  EXPECT_EQ(wall.GetLodLevel(), 1);
  // At 500 of 1000 the fog covers half of the red-lit wall.
  EXPECT_THAT(Draw(), IsAt(2, 2, 0));

  // With this level the half transparent sprite would vanish and blue would stay 0.
  wall.settings().alpha_test_level = 0.9f;
  area_->AddChild(Make<PxObjectList>(R"(<Objects><Sprite><Position>0 0 200</Position>
      <Color>0 0 1</Color><Opacity>0.5</Opacity></Sprite></Objects>)"));
  EXPECT_THAT(Draw(), IsAt(2, 2, 2)) << "the batch's alpha test isn't the sprite's";
}

TEST_F(AreaDrawingTest, AFarEntityKeepsItsColour) {
  area_->partition_view_test_distance = 900;
  // The walls share a mesh but not a colour, and the nearest must win.
  for (const auto& [z, color] : {std::pair(500, "1 0 0"), {550, "0 1 0"}, {600, "1 1 1"}}) {
    AddWall(z, "<MaterialColor>" + std::string(color) + "</MaterialColor>").EnableLod(true);
  }
  EXPECT_THAT(Draw(), IsAt(4, 0, 0));

  PxEntity& nearest = AddWall(450, "");
  nearest.EnableLod(true);
  // The colour changes after the wall has joined the distant ones, and must still show.
  nearest.SetMaterialColour(0, {0, 0, 1}, 1);
  EXPECT_THAT(Draw(), IsAt(0, 0, 4));
}

}  // namespace
}  // namespace quorli
