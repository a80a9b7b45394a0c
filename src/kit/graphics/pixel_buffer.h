#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace quorli {

// Rows of R, G, B or R, G, B, A bytes without gaps. The first row is the bottom row of the picture:
// every reader delivers that order, every writer and every texture expects it.
struct PixelBuffer {
  int width = 0;
  int height = 0;
  int channels = 4;
  std::vector<uint8_t> bytes;

  PixelBuffer() = default;
  PixelBuffer(int width, int height, int channels)
      : width(width), height(height), channels(channels), bytes(RowSize() * height) {}

  size_t RowSize() const { return static_cast<size_t>(width) * channels; }
  bool IsEmpty() const { return bytes.empty(); }
  bool HasAlpha() const { return channels == 4; }
  uint8_t* Row(int row) { return bytes.data() + row * RowSize(); }
  const uint8_t* Row(int row) const { return bytes.data() + row * RowSize(); }
};

}  // namespace quorli
