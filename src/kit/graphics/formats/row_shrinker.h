#pragma once

#include <cstdint>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

// Makes a smaller picture from the rows of a large one as they are decoded, in any order. Each new
// pixel is the average of those that fall into it; transparent ones don't lend their colour.
class RowShrinker {
 public:
  RowShrinker(Size from, Size to, int channels);

  // The pixels first_x, first_x + step_x ... of the row that is `y` below the top.
  void AddRow(const uint8_t* pixels, int y, int first_x, int step_x);
  // Once every pixel has been added.
  PixelBuffer GetPixels() const;

 private:
  struct Sum {
    float red = 0;  // the colours are weighted by their alpha
    float green = 0;
    float blue = 0;
    float alpha = 0;
    float count = 0;
  };

  const Size from_;
  const Size to_;
  const int channels_;
  std::vector<Sum> sums_;
};

}  // namespace quorli
