#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kit/graphics/render_device.h"
#include "kit/graphics/text/shape_font.h"
#include "tests/support/offscreen_window.h"

namespace quorli {

constexpr PackedColor kBlack = 0xFF000000;
constexpr PackedColor kRed = 0xFF0000FF;
constexpr PackedColor kGreen = 0xFF00FF00;
constexpr PackedColor kBlue = 0xFFFF0000;
constexpr PackedColor kWhite = 0xFFFFFFFF;

// Every character is a block, size pixels wide and high, as bright as its code.
class BlockFont : public ShapeFont {
 public:
  Size TextExtent(std::string_view text, const TextStyle& style) override {
    ++measured;
    return {static_cast<int>(text.size()) * style.size, style.size};
  }
  bool UsesBakedColors(std::string_view text, const TextStyle& style) override {
    return style.style & kFontOutline;
  }
  std::optional<PixelBuffer> Render(std::string_view text, const TextStyle& style) override {
    ++painted;
    PixelBuffer pixels(static_cast<int>(text.size()) * style.size, style.size, 4);
    for (int y = 0; y < pixels.height; ++y) {
      for (int x = 0; x < pixels.width; ++x) {
        uint8_t* pixel = pixels.Row(y) + x * 4;
        for (int c = 0; c < 3; ++c) pixel[c] = style.color >> (8 * c) & 0xFF;
        pixel[3] = static_cast<uint8_t>(text[x / style.size]);
      }
    }
    return pixels;
  }

  int measured = 0;
  int painted = 0;
};

// A small black window whose pixels can be compared as text: one letter a pixel, r, g, b and w for
// the pure colours, a point for black, and a question mark for all others.
class DrawingTest : public testing::Test {
 protected:
  explicit DrawingTest(int width = 12, int height = 6) : window_(width, height) {}

  // Draws a frame and tells whether it was sent.
  bool Draw(const std::function<void()>& draw) {
    device_.Clear(kBlack);
    device_.Begin2D();
    draw();
    return device_.End2D();
  }

  std::string Show(const std::function<void()>& draw) {
    Draw(draw);
    const PixelBuffer pixels = window_.ReadPixels();
    std::string letters;
    for (int y = 0; y < window_.size().height; ++y) {
      letters += '\n';
      for (int x = 0; x < window_.size().width; ++x) letters += Letter(ColorAt(pixels, x, y));
    }
    return letters;
  }

  PackedColor PixelAt(int x, int y) const { return ColorAt(window_.ReadPixels(), x, y); }

  // Opaque pixels, given from the top left.
  std::unique_ptr<Texture2D> MakeTexture(int width, int height,
                                         const std::vector<PackedColor>& colors) {
    PixelBuffer pixels(width, height, 4);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        for (int c = 0; c < 4; ++c) {
          pixels.Row(height - 1 - y)[x * 4 + c] = colors[y * width + x] >> (8 * c) & 0xFF;
        }
      }
    }
    auto texture = device_.CreateTexture();
    EXPECT_TRUE(texture->Upload(pixels));
    return texture;
  }

  OffscreenWindow window_;
  RenderDevice& device_ = window_.device();

 private:
  static PackedColor ColorAt(const PixelBuffer& pixels, int x, int y) {
    const uint8_t* pixel = pixels.Row(pixels.height - 1 - y) + x * 4;
    return pixel[0] | pixel[1] << 8 | pixel[2] << 16 | 0xFF000000;
  }

  static char Letter(PackedColor color) {
    switch (color) {
      case kBlack:
        return '.';
      case kRed:
        return 'r';
      case kGreen:
        return 'g';
      case kBlue:
        return 'b';
      case kWhite:
        return 'w';
      default:
        return '?';
    }
  }
};

}  // namespace quorli
