#pragma once

#include <functional>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

// What is drawn apart from the window, in order to be put on a picture: one part after the other,
// so that a large one doesn't stop the window.
class DrawnLayer {
 public:
  class Part {
   public:
    // The picture has the layer's size. Any thread.
    void PutOn(PixelBuffer& picture) const;

   private:
    friend class DrawnLayer;
    Part(const Rect& place, PixelBuffer pixels) : place_(place), pixels_(std::move(pixels)) {}

    Rect place_;
    PixelBuffer pixels_;  // colours are multiplied by their alpha
  };

  // The function draws with the program's device, where a picture of that size has its pixels.
  // Parts on which nothing is drawn are left out.
  DrawnLayer(Size size, const std::function<bool(const Rect& part)>& is_drawn_on,
             std::function<void()> draw);

  bool IsComplete() const { return missing_.empty(); }
  // On the main thread, between two frames.
  Part DrawNext();

 private:
  std::vector<Rect> missing_;
  std::function<void()> draw_;
};

}  // namespace quorli
