/*
 * Checks the camera's projection and culling, the sending of lights to device slots, and how a
 * light's strength falls off. The camera tests share a fixture that sets the screen and view, and
 * each then picks its viewport before activating the camera. The light tests depend on call order,
 * as each ApplyLights call is compared with what the calls before it have sent.
 */
#include <gmock/gmock.h>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/light_source.h"
#include "kit/engine/device/view_camera.h"

namespace quorli {
namespace {

class CameraTest : public testing::Test {
 protected:
  CameraTest() {
    GetDxDevice().SetScreenSize(800, 600);
    camera_.eye = {10, 20, 30};
    camera_.target = {110, 20, 30};
    camera_.field_of_view = 90;
    camera_.UpdateView();
  }
  void Activate(Rect viewport) {
    GetDxDevice().SetViewport(viewport);
    camera_.SetActive(true);
  }

  ViewCamera camera_;
};

TEST_F(CameraTest, PixelsAndRaysAgreeAlsoWhenTheViewportLeavesTheScreen) {
  // Looking along +x, right is -z.
  const Vector3 point = camera_.eye + Vector3{300, 150, -100};
  for (const int slide : {0, 200, -200}) {
    Activate(Rect::At(slide, 0, 800, 600));
    const Vector3 pixel = camera_.WorldToScreen(point);
    EXPECT_NEAR(pixel.x, 500, 0.01f);
    EXPECT_NEAR(pixel.y, 150, 0.01f);
    const auto [near, far] = camera_.ScreenToRay(500, 150);
    // The fraction fits planes at 10 and 10000: (300 - 10) / (10000 - 10).
    EXPECT_LT(Distance(Lerp(near, far, 290.f / 9990), point), 0.01f);

    // The device draws into the part that is on the screen.
    const Vector4 clip = camera_.view_projection_matrix().TransformPoint4(point);
    // For a slide of -200 the visible part starts at 0 and is 600 wide, so the point must land at
    // pixel 300.
    EXPECT_NEAR(std::max(slide, 0) + (clip.x / clip.w + 1) / 2 * (800 - std::abs(slide)),
                500 + slide, 0.01f);
  }
}

TEST_F(CameraTest, SeesWhatTouchesItsFrustum) {
  Activate({0, 0, 600, 600});
  // The upper plane rises at 45 degrees. The point lies 20 above it, which is 20 / sqrt(2) = 14.14
  // away. A box reaches the plane once it extends 20 along x.
  const Vector3 above = camera_.eye + Vector3{100, 120, 0};
  EXPECT_FALSE(camera_.IsSphereVisible(above, 14));
  EXPECT_TRUE(camera_.IsSphereVisible(above, 14.3f));
  EXPECT_FALSE(camera_.IsBoxVisible({above, above + Vector3{19, 5, 5}}));
  EXPECT_TRUE(camera_.IsBoxVisible({above, above + Vector3{21, 5, 5}}));
  EXPECT_FALSE(camera_.IsSphereVisible(camera_.eye + Vector3{10100, 0, 0}, 50));

  camera_.target = camera_.eye - Vector3{0, 1, 0};
  camera_.UpdateView();
  EXPECT_EQ(camera_.world_matrix().row(0), (Vector3{1, 0, 0}));
}

TEST(LightCacheTest, SendsOnlyTheSlotsThatChange) {
  LightSource a, b(LightType::kPoint), c;
  std::array<LightSource*, kLightSlotCount> none{}, three{&a, &b, &c};
  ApplyLights(none);
  // A dry run only counts: the next call still has all three to send.
  EXPECT_EQ(ApplyLights(three, /*dry_run=*/true), 3);
  EXPECT_FALSE(GetDxDevice().IsLightEnabled(1));
  EXPECT_EQ(ApplyLights(three), 3);
  EXPECT_EQ(ApplyLights(three), 0);
  c.SetColor({0.5f, 0, 0});
  EXPECT_EQ(ApplyLights(three), 1);
  // White from a plus half red from c; the point light b doesn't count.
  EXPECT_EQ(GetSunlightOnGround(), (Vector3{1.5f, 1, 1}));

  GetDxDevice().Initialize();
  ReapplyLights();
  EXPECT_EQ(GetDxDevice().GetLight(2), c.record());

  EXPECT_EQ(ApplyLights(none), 4);
  EXPECT_EQ(GetEnabledLightCount(), 0);
  EXPECT_EQ(Rgb(GetActiveLight(0)->diffuse), Vector3{});
  EXPECT_FALSE(GetActiveLight(1));
}

TEST(LightSourceTest, IntensityFallsWithDistanceAndAngle) {
  LightSource spot(LightType::kSpot);
  spot.SetPosition({});
  spot.SetDirection({0, 0, 5});
  spot.SetRange(30);
  spot.SetSpotAngle(180);
  // Both points are 20 away. The second is off the axis by a cosine of 12 / 20, hence 0.5 * 0.6.
  EXPECT_NEAR(spot.EstimateIntensity({0, 0, 20}), 0.5f, 1e-5f);
  EXPECT_NEAR(spot.EstimateIntensity({0, 16, 12}), 0.3f, 1e-5f);
}

}  // namespace
}  // namespace quorli
