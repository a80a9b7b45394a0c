/*
 * Checks the readers of terrain maps, heights and grass blades on tiny byte strings, then runs the
 * viewer's whole valley. The valley is compared with the functions that describe its landscape,
 * and its walker is moved by Update. The later tests draw it into an offscreen window and judge
 * pixels or count GL objects. They depend on order: LookFrom picks the view before a frame is
 * drawn, and InvalidateDeviceObjects is paired with a later RestoreDeviceObjects.
 */
#include "tools/viewer/valley/valley.h"

#include <gmock/gmock.h>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/entity/dx_shadow.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/nature/grass_field.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "tests/kit/engine/dib_file.h"
#include "tests/kit/engine/gl_objects.h"
#include "tests/support/offscreen_window.h"
#include "tools/viewer/valley/landscape.h"

namespace quorli {
namespace {

using namespace valley;

TEST(NatureFilesTest, AreReadAsTheyLieAndRefusedWhenCut) {
  // One bit for each of 8 x 2 places fills two bytes. With three rows a byte is missing, and the
  // map is refused.
  const std::string bits = MakeDib(8, 2, 1, "\x80\x01");
  EXPECT_EQ(TerrainMap::Read(bits)->Get({0, 1}), 64) << "bits are stored bottom-up";
  EXPECT_EQ(TerrainMap::Read(bits)->Get({0, 0}), 1);
  EXPECT_FALSE(TerrainMap::Read(MakeDib(8, 3, 1, "\x80\x01")));

  // The length is given because a plain literal would end at its first zero byte. The two 16-bit
  // heights stand for 0 and 1. Across a width of 2, the position 0.125 lies 0.125 * 2 = 0.25 of
  // the way from the first to the second. A 2 x 2 field would need eight bytes, not four.
  const std::string heights = MakeDib(0, 0, 0, std::string("\0\0\xFF\xFF", 4));
  EXPECT_FLOAT_EQ(HeightField::Read(heights, 2, 1)->InterpolatedHeight(0.125f, 9), 0.25f);
  EXPECT_FALSE(HeightField::Read(heights, 2, 2));

  // A count of four bytes and one matrix of 64 make 68 bytes, so 67 are one too few.
  const std::string blade = std::string("\1\0\0\0", 4) + std::string(64, '\0');
  EXPECT_EQ(ReadBladeFile(blade)->size(), 1u);
  EXPECT_FALSE(ReadBladeFile(blade.substr(0, 67)));
}

TEST(ValleyTest, HasItsHeightsLayersAndPaths) {
  Valley valley;
  ASSERT_TRUE(valley.is_loaded());
  const DcTerrain& terrain = *valley.area().terrain();
  for (const GroundPoint place : {kPond, kHut, GroundPoint{900, 5000}}) {
    const float height = HeightAt(place);
    EXPECT_NEAR(terrain.GetHeightAt(place.x, place.z), height, 0.1f);
    // The ray starts at 3000 and falls straight down, so the distance it returns is 3000 less the
    // ground's height.
    EXPECT_NEAR(terrain.IntersectSegment(place.AtHeight(3000), place.AtHeight(0)), 3000 - height,
                0.1f);
  }
  const Vector3 trail = Footpath()[10].AtHeight(0);
  EXPECT_EQ(terrain.SoundAt(trail.x, trail.z), "gravel");
  Vector3 stop;
  // The walk is blocked by the pond, and the stop it reports must lie within two cells of the
  // shore.
  EXPECT_FALSE(terrain.TestWalkLine(trail, kPond.AtHeight(0), &stop));
  EXPECT_NEAR(DistanceToPond(GroundPoint::Below(stop)), 0, 2 * kCellSize);

  // The walker gets 500 steps of 0.1 seconds. The nearest approach counts, not the last position,
  // since the walker may have moved on from the path's end by then.
  float nearest = kSide;
  for (int i = 0; i < 500; ++i) {
    valley.Update(0.1f);
    const Vector3 feet = valley.area().main_entity()->GetPosition();
    ASSERT_NEAR(feet.y, terrain.GetHeightAt(feet.x, feet.z), 3);
    nearest = std::min(nearest, Distance(GroundPoint::Below(feet), Footpath().back()));
  }
  EXPECT_LT(nearest, 10);
}

TEST(ValleyTest, ReflectsCastsAShadowAndSurvivesALostContext) {
  OffscreenWindow window(160, 120);
  Valley valley;
  // The clock stands still so that two frames of an unchanged scene can be equal to the byte. It
  // is released at the end for the tests that follow.
  SetClockForTest(0);
  const auto frame = [&] {
    window.device().Clear(0);
    window.device().Begin2D();
    valley.Draw({0, 0, 160, 120});
    window.device().End2D();
    return window.ReadPixels();
  };
  const auto color_at = [&](Vector3 point) {
    // The frame is drawn first, so that the camera projects with the view just used. The pixels
    // begin with the bottom row: y = 119 leads to byte 0, and y = 0 to 119 * 160 * 4 = 76160.
    const PixelBuffer pixels = frame();
    const Vector3 place = valley.area().main_camera()->WorldToScreen(point);
    const uint8_t* rgb = &pixels.bytes.at(((119 - int(place.y)) * 160 + int(place.x)) * 4);
    return Vector3(rgb[0], rgb[1], rgb[2]);
  };

  valley.LookFrom("pond");
  const Prop& maple = Props().front();
  // The crown at kMeadowLevel + 300 is mirrored in the pond's surface: a height h appears at 2 *
  // kPondLevel - h. Looking at that point below the water finds the reflection.
  const Vector3 crown = color_at(maple.place.AtHeight(2 * kPondLevel - kMeadowLevel - 300));
  EXPECT_GT(crown.x, 1.5f * crown.z) << "orange in blue water";

  for (int i = 0; i < 70; ++i) valley.Update(0.1f);  // Onto open ground.
  valley.LookFrom("walker");
  PxEntity& walker = *valley.area().main_entity();
  // Starts 55 above the walker's position and follows the sunlight until it has come down by 55.
  // That is where the shadow of this point falls on level ground.
  const Vector3 shade =
      walker.GetPosition() + Vector3{0, 55, 0} + kSunDirection * (55 / -kSunDirection.y);
  const float dark = color_at(shade).y;
  // Nothing else moves between the two readings, so the difference in brightness is the shadow's
  // alone.
  walker.shadow()->enabled = false;
  EXPECT_LT(dark, 0.8f * color_at(shade).y);
  walker.shadow()->enabled = true;

  const PixelBuffer before = frame();
  // Scene objects let go of their GL objects before the device does, while the old context still
  // exists. The way back runs in the opposite order.
  InvalidateDeviceObjects();
  window.device().ReleaseResources();
  window.ReplaceContext();
  window.device().CreateResources();
  RestoreDeviceObjects();
  EXPECT_TRUE(frame().bytes == before.bytes);
  ReleaseClockForTest();
}

// Sanitized builds also see the memory that is lost.
TEST(ValleyTest, LeavesNoGlObjectBehind) {
  OffscreenWindow window(40, 30);
  const auto draw = [&](Valley& valley) {
    valley.LookFrom("pond");
    window.device().Begin2D();
    valley.Draw({0, 0, 40, 30});
    window.device().End2D();
    return CountGlObjects();
  };
  const auto pause = [] {
    InvalidateDeviceObjects();
    RestoreDeviceObjects();
  };
  const auto visit = [&](int reloads) {
    Valley valley;
    const std::string folder = SplitPath(valley.area().nav_mesh()->path()).directory;
    draw(valley);
    pause();
    // The count is taken after a pause and a second draw, so it describes the same state as the
    // counts it is compared with.
    const int in_use = draw(valley);
    for (int i = 0; i < reloads; ++i) {
      ASSERT_TRUE(valley.area().LoadFromText(folder + "/valley.xml"));
      ASSERT_TRUE(valley.area().terrain());
      ASSERT_TRUE(valley.hut().LoadFromText(folder + "/hut.xml"));
      // The area and the hut are loaded separately, so the hut has to be put back into the freshly
      // loaded area.
      valley.area().AddChild(RefPtr(&valley.hut()));
      valley.area().main_camera()->SetTarget(nullptr);
      // A pause would take the objects of a lost scene away too.
      ASSERT_EQ(draw(valley), in_use) << "reload " << i;
      pause();
      ASSERT_EQ(draw(valley), in_use) << "pause " << i;
    }
  };
  // The first visit creates whatever stays alive between valleys. Only then is the count a fair
  // base for the visit with twenty reloads.
  visit(0);
  const int objects = CountGlObjects();
  visit(20);
  EXPECT_EQ(CountGlObjects(), objects);
}

}  // namespace
}  // namespace quorli
