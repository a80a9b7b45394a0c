#pragma once

#include <memory>
#include <vector>

#include "kit/graphics/pixel_buffer.h"

namespace quorli {

class Bitmap;

// Gaussian weights, the largest one in the first row and column.
class BlurKernel {
 public:
  static BlurKernel Build(int width, int height, float sigma);

  // The result is smaller by the kernel's size less one. Returns false, changing nothing, for a
  // picture that is smaller than the kernel.
  bool Apply(PixelBuffer& pixels) const;

 private:
  int width_ = 0;
  int height_ = 0;
  std::vector<float> weights_;  // row by row
};

// A tiny blurred copy of a picture, to be drawn in place of one that the user may not see. Null
// when the picture's file can't be read.
std::unique_ptr<Bitmap> MakeBlurredPreview(const Bitmap& picture);

}  // namespace quorli
