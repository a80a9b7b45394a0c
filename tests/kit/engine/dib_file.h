#pragma once

#include <array>
#include <string>

#include "kit/engine/mesh/binary_stream.h"

namespace quorli {

// A map of a terrain: rows without padding, and no palette.
inline std::string MakeDib(int width, int height, int bits_per_pixel, const std::string& data) {
  constexpr int32_t kHeaderSize = 54;
  BinaryWriter header;
  header.WriteArray(std::string("BM"));
  header.WriteArray(std::array<int32_t, 6>{kHeaderSize + static_cast<int32_t>(data.size()), 0,
                                           kHeaderSize, 40, width, height});
  header.Write<uint16_t>(1);
  header.Write<uint16_t>(bits_per_pixel);
  return header.bytes() + std::string(kHeaderSize - header.bytes().size(), '\0') + data;
}

}  // namespace quorli
