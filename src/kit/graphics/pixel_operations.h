#pragma once

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

void MirrorPixels(PixelBuffer& pixels, bool horizontally, bool vertically);

PixelBuffer WithAlpha(const PixelBuffer& pixels);
PixelBuffer WithoutAlpha(const PixelBuffer& pixels);

// A quarter turn.
PixelBuffer TurnPixels(const PixelBuffer& source, bool clockwise);

// The area is measured from the top left and must lie inside.
PixelBuffer CropPixels(const PixelBuffer& source, const Rect& area);

// Averages the area that each new pixel covers. Transparent pixels don't lend their colour to
// others.
PixelBuffer ScaleImageDown(const PixelBuffer& source, int width, int height);
// Scales a picture down, keeping its shape, when one of its sides is longer than that.
PixelBuffer LimitPixels(PixelBuffer source, int longest_side);

}  // namespace quorli
