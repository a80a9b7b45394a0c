/*
 * Mirrors, turns, crops and scales pixel buffers, and adds or drops their alpha. MirrorPixels
 * changes its argument; the others return a buffer of their own. Scaling is an area average: Cover
 * works out which source rows or columns lie under a new one and how much each counts, and
 * ScaleImageDown adds up rows first, then columns. Rows are stored from the bottom up, which the
 * turning and cropping have to allow for.
 */
#include "kit/graphics/pixel_operations.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace quorli {
namespace {

// The source rows or columns under one new row or column: all count in full but the outer two.
struct Cover {
  int first = 0;
  int last = 0;
  float first_weight = 1;
  float last_weight = 1;

  // With 5 source pixels for 2 new ones the ratio is 2.5. Index 0 covers pixels 0 to 2 with
  // weights 1, 1 and 0.5; index 1 covers 2 to 4 with 0.5, 1 and 1. The weights add up to the
  // ratio, so dividing by the area later gives the mean.
  Cover(int index, double ratio, int source_size) {
    const double start = index * ratio;
    const double end = start + ratio;
    // The limits keep a rounding error in the last index from reaching past the source.
    first = std::min(static_cast<int>(start), source_size - 1);
    last = std::clamp(static_cast<int>(std::ceil(end)) - 1, first, source_size - 1);
    if (first == last) {
      first_weight = last_weight = static_cast<float>(ratio);
    } else {
      first_weight = static_cast<float>(first + 1 - start);
      last_weight = static_cast<float>(end - last);
    }
  }

  float Weight(int at) const {
    return at == first ? first_weight : at == last ? last_weight : 1.0f;
  }
};

void AddRow(const uint8_t* source, size_t size, float weight, float* sums) {
  for (size_t i = 0; i < size; ++i) sums[i] += source[i] * weight;
}

// Colours count as much as they are seen.
void AddRowWithAlpha(const uint8_t* source, int width, float weight, float* sums) {
  for (int x = 0; x < width; ++x, source += 4, sums += 4) {
    const float alpha = source[3] * weight;
    sums[0] += source[0] * alpha;
    sums[1] += source[1] * alpha;
    sums[2] += source[2] * alpha;
    sums[3] += alpha;
  }
}

// What rounding leaves below a whole number still counts as that number.
uint8_t ToByte(float value) { return static_cast<uint8_t>(std::min(value + 0.002f, 255.0f)); }

PixelBuffer ConvertChannels(const PixelBuffer& pixels, int channels) {
  if (pixels.channels == channels) return pixels;
  PixelBuffer converted(pixels.width, pixels.height, channels);
  const uint8_t* from = pixels.bytes.data();
  for (size_t i = 0; i < converted.bytes.size(); i += channels, from += pixels.channels) {
    std::copy_n(from, 3, &converted.bytes[i]);
    // Pixels that had no alpha become opaque. In the other direction the colour bytes stay as they
    // are and alpha is just left out.
    if (channels == 4) converted.bytes[i + 3] = 255;
  }
  return converted;
}

}  // namespace

void MirrorPixels(PixelBuffer& pixels, bool horizontally, bool vertically) {
  const int channels = pixels.channels;
  if (horizontally) {
    for (int y = 0; y < pixels.height; ++y) {
      uint8_t* left = pixels.Row(y);
      uint8_t* right = left + pixels.RowSize() - channels;
      // The two pointers meet in the middle, so with an odd width the middle pixel stays where it
      // is.
      for (; left < right; left += channels, right -= channels) {
        std::swap_ranges(left, left + channels, right);
      }
    }
  }
  if (vertically) {
    for (int low = 0, high = pixels.height - 1; low < high; ++low, --high) {
      std::swap_ranges(pixels.Row(low), pixels.Row(low) + pixels.RowSize(), pixels.Row(high));
    }
  }
}

PixelBuffer WithAlpha(const PixelBuffer& pixels) { return ConvertChannels(pixels, 4); }

PixelBuffer WithoutAlpha(const PixelBuffer& pixels) { return ConvertChannels(pixels, 3); }

PixelBuffer TurnPixels(const PixelBuffer& source, bool clockwise) {
  PixelBuffer turned(source.height, source.width, source.channels);
  const int channels = source.channels;
  // In squares that fit the processor's cache, since one of the two buffers is walked by columns.
  constexpr int kSquare = 32;
  for (int top = 0; top < source.height; top += kSquare) {
    for (int left = 0; left < source.width; left += kSquare) {
      for (int y = top; y < std::min(top + kSquare, source.height); ++y) {
        const uint8_t* from = source.Row(y) + left * channels;
        // Since row 0 is the bottom one, a clockwise turn takes the bottom left pixel, x = 0 and y
        // = 0, to column 0 of the highest row, which is the top left.
        const int column = clockwise ? y : source.height - 1 - y;
        for (int x = left; x < std::min(left + kSquare, source.width); ++x, from += channels) {
          const int row = clockwise ? source.width - 1 - x : x;
          uint8_t* to = turned.Row(row) + column * channels;
          for (int c = 0; c < channels; ++c) to[c] = from[c];
        }
      }
    }
  }
  return turned;
}

PixelBuffer CropPixels(const PixelBuffer& source, const Rect& area) {
  PixelBuffer cropped(area.width(), area.height(), source.channels);
  // The area counts from the top, the rows from the bottom. In a picture 100 high, an area from
  // top 10 to bottom 30 is stored in rows 70 to 89.
  const int first_row = source.height - area.bottom;
  for (int y = 0; y < cropped.height; ++y) {
    std::memcpy(cropped.Row(y), source.Row(first_row + y) + area.left * source.channels,
                cropped.RowSize());
  }
  return cropped;
}

PixelBuffer ScaleImageDown(const PixelBuffer& source, int width, int height) {
  if (source.IsEmpty() || width < 1 || height < 1) return {};
  PixelBuffer scaled(width, height, source.channels);
  const int channels = source.channels;
  const double ratio_x = static_cast<double>(source.width) / width;
  const double ratio_y = static_cast<double>(source.height) / height;
  const auto area = static_cast<float>(ratio_x * ratio_y);

  std::vector<Cover> columns;
  columns.reserve(width);
  for (int x = 0; x < width; ++x) columns.emplace_back(x, ratio_x, source.width);

  // One float for each byte of a source row. The rows under a new row are summed here once, and
  // all of its columns are then taken from these sums.
  std::vector<float> sums(source.RowSize());
  for (int y = 0; y < height; ++y) {
    std::fill(sums.begin(), sums.end(), 0.0f);
    const Cover rows(y, ratio_y, source.height);
    for (int row = rows.first; row <= rows.last; ++row) {
      if (source.HasAlpha()) {
        AddRowWithAlpha(source.Row(row), source.width, rows.Weight(row), sums.data());
      } else {
        AddRow(source.Row(row), source.RowSize(), rows.Weight(row), sums.data());
      }
    }
    uint8_t* to = scaled.Row(y);
    for (const Cover& cover : columns) {
      float total[4] = {};
      for (int column = cover.first; column <= cover.last; ++column) {
        const float weight = cover.Weight(column);
        const float* from = &sums[static_cast<size_t>(column) * channels];
        for (int c = 0; c < channels; ++c) total[c] += from[c] * weight;
      }
      // With alpha the colours were summed times alpha, so the sum of alpha divides them. An
      // opaque red pixel and a transparent green one give full red with alpha 127, not a muddy
      // mix. Where all is transparent the sum is 0, and the colour becomes black instead of a
      // division by zero.
      const float colour_weight = source.HasAlpha() ? total[3] : area;
      for (int c = 0; c < 3; ++c) to[c] = colour_weight > 0 ? ToByte(total[c] / colour_weight) : 0;
      if (source.HasAlpha()) to[3] = ToByte(total[3] / area);
      to += channels;
    }
  }
  return scaled;
}

PixelBuffer LimitPixels(PixelBuffer source, int longest_side) {
  const int longest = std::max(source.width, source.height);
  if (longest <= longest_side) return source;
  // The product is taken in 64 bits, as two large sides could overflow an int. With a limit of
  // 1000, 4000 x 3000 becomes 1000 x 750, and 4000 x 2 becomes 1000 x 1 because no side may reach
  // 0.
  const auto shrink = [&](int64_t side) { return std::max<int>(side * longest_side / longest, 1); };
  return ScaleImageDown(source, shrink(source.width), shrink(source.height));
}

}  // namespace quorli
