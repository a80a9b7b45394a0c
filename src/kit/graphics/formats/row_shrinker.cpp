/*
 * Sums the source pixels that fall into each pixel of the smaller picture, then divides. AddRow
 * only adds to the sums, so a row may also come in several parts, as from an interlaced file.
 */
#include "kit/graphics/formats/row_shrinker.h"

#include <algorithm>

namespace quorli {

RowShrinker::RowShrinker(Size from, Size to, int channels)
    : from_(from), to_(to), channels_(channels), sums_(static_cast<size_t>(to.width) * to.height) {}

void RowShrinker::AddRow(const uint8_t* pixels, int y, int first_x, int step_x) {
  // Row 57 of 1000 shrunk to 100 goes to row 57 * 100 / 1000 = 5; dividing before multiplying by
  // the width keeps the index at the start of a row.
  Sum* sum = &sums_[int64_t{y} * to_.height / from_.height * to_.width];
  int x = first_x;
  for (int column = 1; column <= to_.width; ++column, ++sum) {
    // 10 columns shrunk to 3 end at 3, 6 and 10, so none is lost or counted twice.
    const int64_t end = int64_t{column} * from_.width / to_.width;
    uint64_t red = 0, green = 0, blue = 0, alpha = 0, count = 0;
    for (; x < end; x += step_x, pixels += channels_, ++count) {
      const unsigned weight = channels_ == 4 ? pixels[3] : 255;
      red += pixels[0] * weight;
      green += pixels[1] * weight;
      blue += pixels[2] * weight;
      alpha += weight;
    }
    sum->red += static_cast<float>(red);
    sum->green += static_cast<float>(green);
    sum->blue += static_cast<float>(blue);
    sum->alpha += static_cast<float>(alpha);
    sum->count += static_cast<float>(count);
  }
}

PixelBuffer RowShrinker::GetPixels() const {
  const auto average = [](float sum, float weight) {
    return static_cast<uint8_t>(weight > 0 ? std::min(sum / weight + 0.5f, 255.0f) : 0);
  };
  PixelBuffer pixels(to_.width, to_.height, channels_);
  const Sum* sum = sums_.data();
  // The sums run from the top down, the rows of a PixelBuffer from the bottom up.
  for (int row = to_.height - 1; row >= 0; --row) {
    uint8_t* pixel = pixels.Row(row);
    for (int x = 0; x < to_.width; ++x, ++sum, pixel += channels_) {
      pixel[0] = average(sum->red, sum->alpha);
      pixel[1] = average(sum->green, sum->alpha);
      pixel[2] = average(sum->blue, sum->alpha);
      if (channels_ == 4) pixel[3] = average(sum->alpha, sum->count);
    }
  }
  return pixels;
}

}  // namespace quorli
