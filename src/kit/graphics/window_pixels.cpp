/*
 * Copies part of the framebuffer, turning coordinates from the top left into OpenGL's, which count
 * y from the bottom.
 */
#include "kit/graphics/window_pixels.h"

#include <GLES2/gl2.h>

namespace quorli {

PixelBuffer ReadWindow(Size window, const Rect& area) {
  PixelBuffer pixels(area.width(), area.height(), 4);
  // In a window 600 high, an area whose bottom is 150 starts at 450.
  glReadPixels(area.left, window.height - area.bottom, area.width(), area.height(), GL_RGBA,
               GL_UNSIGNED_BYTE, pixels.bytes.data());
  return pixels;
}

}  // namespace quorli
