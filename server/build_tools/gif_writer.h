#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace quorli {

// Red, green and blue of each pixel, row by row from the top.
using GifFrame = std::vector<std::array<uint8_t, 3>>;

// Returns a GIF file that loops through square frames. Its 256 colours are the most frequent ones,
// which suits flat drawings.
std::string WriteGif(const std::vector<GifFrame>& frames, int side, int frame_milliseconds);

}  // namespace quorli
