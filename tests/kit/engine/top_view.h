/*
 * Sets up an off-screen window, the shared device and an orthographic camera straight above (32,
 * 32), so that tests can draw a scene and read its pixels by ground coordinates. DrawScene wraps a
 * test's drawing in one scene and then copies the window into pixels_. ColorAt reads that copy, so
 * it shows the last scene drawn.
 */
#pragma once

#include <gmock/gmock.h>

#include <functional>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"
#include "tests/support/offscreen_window.h"

namespace quorli {

// Looks down on the ground from (0, 0) to (64, 64), a pixel for each unit.
class TopViewTest : public testing::Test {
 protected:
  static constexpr int kSize = 64;

  TopViewTest() {
    device_.Initialize();
    device_.SetScreenSize(kSize, kSize);
    device_.SetViewport(std::nullopt);
    camera_.is_orthographic = true;
    camera_.viewport = {0, 0, kSize, kSize};
    camera_.eye = {kSize / 2, 100, kSize / 2};
    camera_.target = {kSize / 2, 0, kSize / 2};
    camera_.UpdateView();
    camera_.UpdateProjection();
  }
  ~TopViewTest() override {
    camera_.SetActive(false);
    device_.Release();
  }

  // Returns the number of draw calls.
  int DrawScene(const std::function<void()>& draw) {
    const int earlier_calls = device_.statistics().draw_calls;
    EXPECT_TRUE(device_.BeginScene());
    camera_.SetActive(true);
    device_.Clear(kClearColor | kClearDepth);
    draw();
    device_.EndScene();
    pixels_ = window_.ReadPixels();
    return device_.statistics().draw_calls - earlier_calls;
  }

  Vector3 ColorAt(int x, int z) const {
    const uint8_t* pixel = pixels_.Row(z) + x * pixels_.channels;
    return Vector3{1.f * pixel[0], 1.f * pixel[1], 1.f * pixel[2]} / 255;
  }

  // Made before the constructor initializes the device, and destroyed only after the destructor
  // has released it.
  OffscreenWindow window_{kSize, kSize};
  DxDevice& device_ = GetDxDevice();
  ViewCamera camera_;
  PixelBuffer pixels_;
};

}  // namespace quorli
