// How 3D lives with the 2D frame.

#include "kit/engine/device/scene_pass.h"

#include "kit/engine/device/dc_texture.h"
#include "kit/engine/device/dx_render_target.h"
#include "kit/engine/device/view_camera.h"
#include "kit/graphics/image_file.h"
#include "tests/kit/engine/device/device_fixture.h"
#include "tests/kit/engine/gl_objects.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Checks that 3D drawn inside a ScenePass mixes with the 2D painter's frame and leaves it
// undisturbed. Frame() paints a fixed 2D picture and calls back in its middle, so a pass has 2D
// work both before and after it. DrawGreen() is the usual callback: it sends a green texture
// through a render target into the pass's rectangle. The tests then look at pixels, at the number
// of GL objects and at whether the frame was sent.
class ScenePassTest : public DeviceFixture {
 protected:
  ScenePassTest() {
    device_.EndScene();
    camera_.is_orthographic = true;
    camera_.viewport = {0, 0, 2, 2};
    camera_.near_plane = 0;
    PixelBuffer green(1, 1, 3);
    green.bytes[1] = 255;
    EXPECT_TRUE(SaveImageFile(folder_ / "green.png", green));
    EXPECT_TRUE(texture_->Load(folder_ / "green"));
    const auto quad = Quad(kWhite);
    quad_->Create(quad.data(), sizeof quad, DxColorVertex::kDeclaration);
    target_->CreateDefault(4, 4);
  }

  // Paints the rectangle green by way of a file, a buffer and a render target.
  void DrawGreen(const Rect& rectangle) {
    const ScenePass pass(rectangle, camera_);
    // A pass can refuse its rectangle. Nothing is drawn then, and the checks on the draw calls are
    // not reached.
    if (!pass) return;
    device_.SetStreamSource(quad_.get());
    {
      // The inner scope ends this target before its texture is shown. Without it the second draw
      // would go into the very texture it reads.
      const RenderTargetPass into_target(*target_);
      device_.Clear(kClearDepth);
      ShowTexture(texture_->device_texture());
      EXPECT_TRUE(device_.DrawPrimitive(PrimitiveType::kTriangleStrip, 0, 2));
    }
    ShowTexture(target_->texture());
    EXPECT_TRUE(device_.DrawPrimitive(PrimitiveType::kTriangleStrip, 0, 2));
  }

  // Returns whether the frame was sent.
  bool Frame(const std::function<void()>& in_3d) {
    painter_.Clear(0xFF0000FF);
    painter_.Begin2D();
    // Blue, not red: the painter's colours keep red in the lowest byte, which is why the tests
    // expect kBlue inside this square.
    painter_.SetColor(0xFFFF0000);
    painter_.FillRect(0, 0, 8, 8);
    if (in_3d) in_3d();
    // Half-transparent white, so what lies below still counts: over green it gives (0.5, 1, 0.5).
    painter_.SetColor(0x80FFFFFF);
    painter_.FillRect(10, 10, 6, 6);
    painter_.SetFont("", 12, 0);
    painter_.DrawText("a", 9, -6);
    return painter_.End2D();
  }

  RenderDevice& painter_ = window_.device();
  const TemporaryFolder folder_;
  ViewCamera camera_;
  RefPtr<DcTexture> texture_ = MakeRef<DcTexture>();
  RefPtr<DxVertexBuffer> quad_ = device_.CreateVertexBuffer();
  RefPtr<DxRenderTarget> target_ = MakeRef<DxRenderTarget>();
};

TEST_F(ScenePassTest, LiesOverWhatCameBeforeUnderWhatFollowsAndInsideTheClip) {
  Frame([&] {
    const Rect clip{4, 0, 16, 16};
    // The clip cuts the pass's rectangle down to x from 4 to 14. Pixel (3, 5) is in the rectangle
    // but left of the clip, and (5, 3) is above the rectangle, so both stay blue.
    painter_.SetClipRect(&clip);
    DrawGreen({2, 4, 14, 14});
  });
  EXPECT_THAT(Pixel(5, 5), Shows(Rgb(kGreen)));
  EXPECT_THAT(Pixel(3, 5), Shows(Rgb(kBlue)));
  EXPECT_THAT(Pixel(5, 3), Shows(Rgb(kBlue)));
  EXPECT_THAT(Pixel(12, 12), Shows(Vector3{0.5f, 1, 0.5f}));
  EXPECT_EQ(ViewCamera::Current(), nullptr);
}

TEST_F(ScenePassTest, LeavesNoStateForThe2DPainterToTripOver) {
  Frame({});
  const PixelBuffer without = window_.ReadPixels();
  Frame([&] {
    const ScenePass pass({1, 1, 5, 5}, camera_);
    for (int state = 0; state < kRenderStateCount; ++state) {
      device_.SetRenderState(static_cast<RenderState>(state), true);
    }
    // This must follow the loop, which has just turned colour writes on. With them off the fills
    // below leave no pixel, and the two frames can be compared byte for byte.
    device_.SetRenderState(RenderState::kColorWrite, false);
    device_.SetStencilFunc(CompareFunc::kNever, 0, 0);
    device_.SetBlendFunc(BlendFactor::kZero, BlendFactor::kZero);
    device_.SetDepthBias(5, 1);
    for (int stage = 0; stage < 4; ++stage) ShowTexture(texture_->device_texture(), stage);
    Fill();
    device_.SetRenderTarget(target_->texture()->GetSurfaceLevel(0).get());
    Fill();
    device_.SetRenderTarget(nullptr);
  });
  EXPECT_EQ(window_.ReadPixels().bytes, without.bytes);
}

TEST_F(ScenePassTest, TheWindowIdlesAgainTwoFramesAfterTheLastPass) {
  const auto pass = [&] { DrawGreen({0, 0, 4, 4}); };
  EXPECT_TRUE(Frame(pass));
  EXPECT_TRUE(Frame(pass));
  // The first frame without 3D is sent because it must wipe out the green. The one after it
  // repeats the same picture and is not sent.
  EXPECT_TRUE(Frame({}));
  EXPECT_THAT(Pixel(1, 1), Shows(Rgb(kBlue)));
  EXPECT_FALSE(Frame({}));
  EXPECT_FALSE(Frame([&] { DrawGreen({20, 0, 30, 4}); })) << "nothing of it shows";
}

TEST_F(ScenePassTest, PausesChangeNoPixelAndLeakNothing) {
  const auto pass = [&] { DrawGreen({2, 2, 14, 14}); };
  Frame(pass);
  const PixelBuffer before = window_.ReadPixels();
  // Counted after a full frame, so that objects made at the first draw are already included.
  const int objects = CountGlObjects();
  for (int i = 0; i < 20; ++i) {
    InvalidateDeviceObjects();
    painter_.ReleaseResources();
    // Only the first round gets a new context. The others stay in one context, where objects left
    // behind would add up.
    if (i == 0) window_.ReplaceContext();
    painter_.CreateResources();
    RestoreDeviceObjects();
    Frame(pass);
    ASSERT_EQ(window_.ReadPixels().bytes, before.bytes) << i;
    ASSERT_EQ(CountGlObjects(), objects) << i;
  }

  // Nor does a context that goes without warning, whose names the painter is given anew.
  painter_.ReleaseResources();
  window_.ReplaceContext();
  painter_.CreateResources();
  Frame(pass);
  EXPECT_EQ(window_.ReadPixels().bytes, before.bytes);
}

TEST_F(ScenePassTest, NothingReachesGlBeforeTheFirstDrawOrStaysAfterItsOwner) {
  InvalidateDeviceObjects();
  Frame({});
  const int objects = CountGlObjects();
  // Restoring makes no GL objects yet; they wait for the draw below.
  RestoreDeviceObjects();
  EXPECT_EQ(CountGlObjects(), objects);

  Frame([&] { DrawGreen({0, 0, 4, 4}); });
  const int in_use = CountGlObjects();
  texture_ = nullptr;
  EXPECT_EQ(CountGlObjects(), in_use - 1);
}

}  // namespace
}  // namespace quorli
