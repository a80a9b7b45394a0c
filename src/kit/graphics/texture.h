#pragma once

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

enum class BlendMode { kOpaque, kAlpha, kAdditive };

// A picture on the graphics card, made by RenderDevice::CreateTexture. One may be filled on the
// image worker, whose context shares it, and drawn on the main thread afterwards.
class Texture2D {
 public:
  virtual ~Texture2D() = default;

  // Replaces the contents. A picture larger than the card allows is scaled down to fit.
  virtual bool Upload(const PixelBuffer& pixels) = 0;
  virtual void Release() = 0;

  // Of the picture that it holds; nothing before an upload.
  virtual Size size() const = 0;
  // Bytes that it takes on the card.
  virtual size_t memory_size() const = 0;

  BlendMode blend_mode = BlendMode::kOpaque;
};

}  // namespace quorli
