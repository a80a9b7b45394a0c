#include "kit/engine/device/pvrtc.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

// Each block holds two colours. Those of all blocks form two small pictures, which are scaled up
// smoothly; each pixel then picks its own mixture of the two, in eighths.

namespace quorli {
namespace {

constexpr int kBlockHeight = 4;
constexpr int kEighths[] = {0, 3, 5, 8};

using Rgba = std::array<int, 4>;

struct Block {
  uint32_t modulation;
  uint16_t colors[2];  // The lowest bit of the first is no colour, but the block's mode.

  bool has_second_mode() const { return colors[0] & 1; }
};

// A field of so many bits, stretched to five by repeating its top bits.
int FiveBits(int value, int shift, int bits) {
  const int field = value >> shift & ((1 << bits) - 1);
  return field << (5 - bits) | field >> (2 * bits - 5);
}

Rgba ColorOf(const Block& block, int which) {
  const int value = block.colors[which];
  const int mode_bits = which == 0 ? 1 : 0;
  const bool is_opaque = value & 0x8000;
  const int bits = is_opaque ? 5 : 4;
  Rgba color = {FiveBits(value, 2 * bits, bits), FiveBits(value, bits, bits),
                FiveBits(value, mode_bits, bits - mode_bits)};
  for (int& channel : color) channel = channel << 3 | channel >> 2;
  color[3] = is_opaque ? 255 : (value >> 12 & 7) * 2 * 17;
  return color;
}

class Picture {
 public:
  Picture(std::span<const uint8_t> data, int width, int height, int bits_per_pixel)
      : data_(data),
        block_width_(16 / bits_per_pixel),
        columns_(std::max(2, width / block_width_)),
        rows_(std::max(2, height / kBlockHeight)) {}

  bool IsComplete() const { return data_.size() / sizeof(Block) >= size_t{1} * columns_ * rows_; }

  Rgba Pixel(int x, int y) const {
    const Rgba first = Upscaled(x, y, 0);
    const Rgba second = Upscaled(x, y, 1);
    bool is_hole = false;
    const int weight = block_width_ == 4 ? WeightOf4Bit(x, y, is_hole) : WeightOf2Bit(x, y);
    Rgba color;
    for (int c = 0; c < 4; ++c) color[c] = (first[c] * (8 - weight) + second[c] * weight) / 8;
    if (is_hole) color[3] = 0;
    return color;
  }

 private:
  // The picture wraps around. Blocks are stored in Morton order.
  Block BlockAt(int x, int y) const {
    const int column = (x & (columns_ * block_width_ - 1)) / block_width_;
    const int row = (y & (rows_ * kBlockHeight - 1)) / kBlockHeight;
    const int shared_bits = std::countr_zero<unsigned>(std::min(columns_, rows_));
    size_t index = static_cast<size_t>((column | row) >> shared_bits) << 2 * shared_bits;
    for (int bit = 0; bit < shared_bits; ++bit) {
      index |= size_t{(row >> bit & 1u) | (column >> bit & 1u) << 1} << 2 * bit;
    }
    Block block;
    std::memcpy(&block, &data_[index * sizeof block], sizeof block);
    return block;
  }

  Rgba Upscaled(int x, int y, int which) const {
    x -= block_width_ / 2;
    y -= kBlockHeight / 2;
    const int across = x & (block_width_ - 1);
    const int down = y & (kBlockHeight - 1);
    Rgba sum{};
    for (const int right : {0, 1}) {
      for (const int below : {0, 1}) {
        const Rgba color =
            ColorOf(BlockAt(x + right * block_width_, y + below * kBlockHeight), which);
        const int weight =
            (right ? across : block_width_ - across) * (below ? down : kBlockHeight - down);
        for (int c = 0; c < 4; ++c) sum[c] += color[c] * weight;
      }
    }
    for (int& channel : sum) channel /= block_width_ * kBlockHeight;
    return sum;
  }

  int WeightOf4Bit(int x, int y, bool& is_hole) const {
    const Block block = BlockAt(x, y);
    const int code = block.modulation >> 2 * ((y & 3) * 4 + (x & 3)) & 3;
    if (!block.has_second_mode()) return kEighths[code];
    is_hole = code == 2;
    return code == 1 || code == 2 ? 4 : kEighths[code];
  }

  // In the second mode only the white squares of a chessboard are stored; the black ones take the
  // mean of their neighbours. The low bits of two codes are given up to say of which neighbours.
  int WeightOf2Bit(int x, int y) const {
    constexpr int kCenterCode = 10;
    const Block block = BlockAt(x, y);
    const int place = (y & 3) * 8 + (x & 7);
    if (!block.has_second_mode()) return (block.modulation >> place & 1) * 8;

    const bool is_one_way = block.modulation & 1;
    if ((x ^ y) & 1) {
      const int across = WeightOf2Bit(x - 1, y) + WeightOf2Bit(x + 1, y);
      const int down = WeightOf2Bit(x, y - 1) + WeightOf2Bit(x, y + 1);
      if (!is_one_way) return (across + down + 2) / 4;
      return ((block.modulation >> 2 * kCenterCode & 1 ? down : across) + 1) / 2;
    }
    const int index = place / 2;
    const int code = block.modulation >> 2 * index & 3;
    const bool has_one_bit = index == 0 || (index == kCenterCode && is_one_way);
    return has_one_bit ? (code >> 1) * 8 : kEighths[code];
  }

  std::span<const uint8_t> data_;
  int block_width_;
  int columns_;
  int rows_;
};

}  // namespace

std::vector<uint8_t> DecodePvrtc(std::span<const uint8_t> data, int width, int height,
                                 int bits_per_pixel) {
  const auto is_side = [](int side) { return side > 0 && std::has_single_bit<unsigned>(side); };
  if (!is_side(width) || !is_side(height)) return {};
  const Picture picture(data, width, height, bits_per_pixel);
  if (!picture.IsComplete()) return {};

  std::vector<uint8_t> pixels;
  pixels.reserve(size_t{4} * width * height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      for (const int channel : picture.Pixel(x, y)) pixels.push_back(channel);
    }
  }
  return pixels;
}

}  // namespace quorli
