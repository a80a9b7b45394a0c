/*
 * Draws a layer tile by tile into a texture and blends the results into a picture. The constructor
 * lists the tiles that have something on them, and each DrawNext takes one off the list, redirects
 * the device to it and reads the pixels back. The returned part holds its own pixels, so PutOn
 * needs no graphics context.
 */
#include "kit/graphics/drawn_layer.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <utility>

#include "kit/graphics/render_device.h"
#include "kit/graphics/window_pixels.h"

namespace quorli {
namespace {

constexpr int kTileSide = 1024;
constexpr Size kTileSize{kTileSide, kTileSide};

// While it exists, everything is drawn into its texture instead of the window.
class RenderTarget {
 public:
  RenderTarget() {
    glGenTextures(1, &texture_);
    glBindTexture(GL_TEXTURE_2D, texture_);
    // The default filter expects mipmaps, and without them the texture would be incomplete.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, kTileSide, kTileSide, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                 nullptr);
    glGenFramebuffers(1, &framebuffer_);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture_, 0);
  }
  ~RenderTarget() {
    // Binding 0 sends later drawing to the window again.
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glDeleteFramebuffers(1, &framebuffer_);
    glDeleteTextures(1, &texture_);
  }
  RenderTarget(const RenderTarget&) = delete;
  RenderTarget& operator=(const RenderTarget&) = delete;

 private:
  GLuint texture_ = 0;
  GLuint framebuffer_ = 0;
};

// The source colour already contains its alpha, so it is weighted by 255 * 255 instead of alpha *
// 255; it must not exceed that alpha, or the quotient could pass 255. White at alpha 128 is stored
// as 128, and over opaque black it gives 128.
void BlendPixel(const uint8_t* from, uint8_t* to, int channels) {
  const int alpha = from[3];
  if (alpha == 0) return;
  const int under = (255 - alpha) * (channels == 4 ? to[3] : 255);
  const int total = alpha * 255 + under;
  for (int c = 0; c < 3; ++c) {
    to[c] = static_cast<uint8_t>((from[c] * 255 * 255 + to[c] * under + total / 2) / total);
  }
  if (channels == 4) to[3] = static_cast<uint8_t>(total / 255);
}

}  // namespace

// Tiles at the right and bottom edges are cut to the layer: a width of 2500 gives 1024, 1024 and
// 452.
DrawnLayer::DrawnLayer(Size size, const std::function<bool(const Rect& part)>& is_drawn_on,
                       std::function<void()> draw)
    : draw_(std::move(draw)) {
  for (int top = 0; top < size.height; top += kTileSide) {
    for (int left = 0; left < size.width; left += kTileSide) {
      const Rect place = Rect::At(left, top, std::min(kTileSide, size.width - left),
                                  std::min(kTileSide, size.height - top));
      if (is_drawn_on(place)) missing_.push_back(place);
    }
  }
}

DrawnLayer::Part DrawnLayer::DrawNext() {
  // Needs a missing part, so IsComplete must be false.
  const Rect place = missing_.back();
  missing_.pop_back();
  RenderDevice& device = *GetRenderDevice();
  const Size window = device.GetScreenSize();
  const float zoom = device.GetZoom();
  const RenderTarget target;
  device.SetScreenSize(kTileSide, kTileSide);
  device.SetZoom(1);
  device.Begin2D();
  // Shifts the layer so that the tile's corner falls on 0, 0: in a tile that starts at 1024, x
  // 1100 lands on 76.
  device.SetViewport({-place.left, -place.top, kTileSide, kTileSide});
  device.Clear(0);
  draw_();
  device.Flush();
  PixelBuffer pixels = ReadWindow(kTileSize, place.MovedBy(-place.left, -place.top));
  device.SetScreenSize(window.width, window.height);
  device.SetZoom(zoom);
  return {place, std::move(pixels)};
}

void DrawnLayer::Part::PutOn(PixelBuffer& picture) const {
  for (int y = 0; y < pixels_.height; ++y) {
    const uint8_t* from = pixels_.Row(y);
    // Rows count from the bottom. In a picture 1500 high, the tile from 0 to 1024 begins at row
    // 476.
    uint8_t* to = picture.Row(picture.height - place_.bottom + y) + place_.left * picture.channels;
    for (int x = 0; x < pixels_.width; ++x, from += 4, to += picture.channels) {
      BlendPixel(from, to, picture.channels);
    }
  }
}

}  // namespace quorli
