#pragma once

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

// What the window with the current context shows, as RGBA. The area is measured from the top left
// of a window of that size, and lies inside.
PixelBuffer ReadWindow(Size window, const Rect& area);
inline PixelBuffer ReadWindow(Size window) {
  return ReadWindow(window, Rect::At(0, 0, window.width, window.height));
}

}  // namespace quorli
