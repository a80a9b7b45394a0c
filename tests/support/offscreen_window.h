#pragma once

#include <functional>

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_buffer.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/window_pixels.h"

struct SDL_Window;

namespace quorli {

// A window that needs no display: OpenGL ES draws into memory, from where it can be read back. Its
// context is current on the thread that made it, and the program's render device draws there. One
// at a time.
class OffscreenWindow {
 public:
  OffscreenWindow(int width, int height);
  ~OffscreenWindow();
  OffscreenWindow(const OffscreenWindow&) = delete;
  OffscreenWindow& operator=(const OffscreenWindow&) = delete;

  Size size() const { return size_; }
  RenderDevice& device() const { return *GetRenderDevice(); }

  PixelBuffer ReadPixels() const { return ReadWindow(size_); }

  // Nothing that was made on the card before exists in the new context.
  void ReplaceContext();

  // Another context with the same textures. The function makes it current on the thread that calls
  // it, and must not be used after the window is gone.
  std::function<bool()> CreateSharedContext();

 private:
  Size size_;
  SDL_Window* window_;
  void* context_;
  SDL_Window* shared_window_ = nullptr;
  void* shared_context_ = nullptr;
};

}  // namespace quorli
