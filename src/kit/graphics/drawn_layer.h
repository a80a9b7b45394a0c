#pragma once

#include <functional>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

// What is drawn apart from the window, in order to be put on a picture.
class DrawnLayer {
 public:
  // Draws with the program's device, where a picture of that size has its pixels. On the main
  // thread, between two frames, which is why parts on which nothing is drawn are left out.
  DrawnLayer(Size size, const std::function<bool(const Rect& part)>& is_drawn_on,
             const std::function<void()>& draw);

  // The picture has that size. Any thread.
  void PutOn(PixelBuffer& picture) const;

 private:
  // The colours are multiplied by their alpha.
  struct Tile {
    Rect place;
    PixelBuffer pixels;
  };
  std::vector<Tile> tiles_;
};

}  // namespace quorli
