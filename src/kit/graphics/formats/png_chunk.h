#pragma once

#include <string>
#include <string_view>

#include "kit/graphics/formats/image_byte_reader.h"

namespace quorli {

inline constexpr std::string_view kPngMark("\x89PNG\r\n\x1A\n", 8);

// What a PNG file consists of, behind its mark.
struct PngChunk {
  std::string_view type;
  ImageBytes data;
};

PngChunk ReadPngChunk(ImageByteReader& reader);
void AppendPngChunk(std::string& file, std::string_view type, std::string_view data);
void AppendU32BE(std::string& file, uint32_t value);

}  // namespace quorli
