/*
 * Gives device tests a tiny window, a known starting state and helpers to draw a quad or a texture
 * and read pixels back. The constructor leaves a scene open on black; a test then sets states,
 * draws, and compares a pixel with the expected colour. The device is reached through a global
 * accessor and outlives the fixture, so a test that tries several set-ups restarts it between
 * them.
 */
#pragma once

#include <gmock/gmock.h>

#include <array>

#include "kit/engine/device/dx_device.h"
#include "tests/support/offscreen_window.h"

namespace quorli {

// Within two of 255 steps, in red, green and blue.
MATCHER_P(Shows, rgb, "") {
  *result_listener << "which is " << arg.r << ' ' << arg.g << ' ' << arg.b << " for " << rgb.x
                   << ' ' << rgb.y << ' ' << rgb.z;
  // The expected colour is clamped as a frame buffer would clamp it, so tests may pass plain sums
  // that leave 0..1.
  const Vector3 off = Rgb(arg) - ComponentMin(ComponentMax(rgb, {}), {1, 1, 1});
  return std::max({std::abs(off.x), std::abs(off.y), std::abs(off.z)}) <= 2.1f / 255;
}

// A small window with an open scene. The transforms are the identity: it shows -1..1 each way.
class DeviceFixture : public testing::Test {
 protected:
  static constexpr int kSide = 16;

  DeviceFixture() { Restart(); }
  ~DeviceFixture() override { device_.Release(); }

  // Default state, on black.
  void Restart() {
    // Tests also restart midway, while the scene of the last start is still open.
    device_.EndScene();
    device_.Initialize();
    device_.SetScreenSize(kSide, kSide);
    device_.SetViewport({});
    EXPECT_TRUE(device_.BeginScene());
    device_.Clear(kClearColor | kClearDepth, 0xFF000000);
  }

  // Fills the view, clockwise, with v running downward.
  static std::array<DxColorVertex, 4> Quad(Color color, float depth = 0.5f) {
    const PackedColor c = PackColor(color);
    return {{{{-1, 1, depth}, c, {0, 0}},
             {{1, 1, depth}, c, {1, 0}},
             {{-1, -1, depth}, c, {0, 1}},
             {{1, -1, depth}, c, {1, 1}}}};
  }
  void Fill(Color color = {1, 1, 1, 1}, float depth = 0.5f) {
    // The array is a temporary that lasts until the call returns, so its pointer may only be used
    // during the call. The 2 counts triangles.
    EXPECT_TRUE(device_.DrawPrimitiveUP(PrimitiveType::kTriangleStrip, Quad(color, depth).data(),
                                        DxColorVertex::kDeclaration, 0, 2));
  }

  RefPtr<DxTexture> Texture(const std::vector<Color>& texels, int width = 1,
                            TextureFormat format = TextureFormat::kRgba) {
    std::vector<PackedColor> packed;
    for (const Color& texel : texels) packed.push_back(PackColor(texel));
    // The number of texels must be a multiple of the width: four texels at width 2 make two rows.
    const int height = texels.size() / width;
    RefPtr<DxTexture> texture = device_.CreateTexture();
    EXPECT_TRUE(texture->Create(width, height, 1, format));
    EXPECT_TRUE(
        texture->UploadLevel(0, width, height, TextureFormat::kRgba, width * 4,
                             {reinterpret_cast<uint8_t*>(packed.data()), packed.size() * 4}));
    return texture;
  }
  void ShowTexture(DxTexture* texture, int stage = 0) {
    device_.SetTexture(stage, texture);
    // Without blending between texels, a pixel shows exactly one of them, and the op below ignores
    // the vertex colour.
    device_.SetTextureFilter(stage, TextureFilter::kPoint);
    device_.SetColorOp(stage, TextureOp::kSelectArg1, TextureArg::kTexture);
  }

  // From the top left.
  Color Pixel(int x = kSide / 2, int y = kSide / 2) const {
    const PixelBuffer pixel = ReadWindow(window_.size(), Rect::At(x, y, 1, 1));
    return ToColor(Vector3(pixel.bytes[0], pixel.bytes[1], pixel.bytes[2]) / 255);
  }

  // The window must exist when the constructor restarts the device. It also outlasts the release,
  // as members are destroyed after the destructor's body.
  OffscreenWindow window_{kSide, kSide};
  DxDevice& device_ = GetDxDevice();
};

inline constexpr Color kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1}, kWhite{1, 1, 1}, kBlack{};

}  // namespace quorli
