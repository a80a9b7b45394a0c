#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace quorli {

// Decodes PVRTC of 2 or 4 bits a pixel to rows of RGBA. Empty unless both sides are powers of two
// and the data covers them.
std::vector<uint8_t> DecodePvrtc(std::span<const uint8_t> data, int width, int height,
                                 int bits_per_pixel);

}  // namespace quorli
