/*
 * Reads and appends PNG chunks, which are a size, a type, the data and a checksum, with numbers
 * stored high byte first.
 */
#include "kit/graphics/formats/png_chunk.h"

#include <zlib.h>

namespace quorli {

PngChunk ReadPngChunk(ImageByteReader& reader) {
  const uint32_t size = reader.U32BE();
  const std::string_view type = AsText(reader.Take(4));
  const ImageBytes data = reader.Take(size);
  reader.Skip(4);  // the checksum
  return {type, data};
}

void AppendU32BE(std::string& file, uint32_t value) {
  for (int shift = 24; shift >= 0; shift -= 8) file += static_cast<char>(value >> shift);
}

void AppendPngChunk(std::string& file, std::string_view type, std::string_view data) {
  AppendU32BE(file, static_cast<uint32_t>(data.size()));
  const size_t start = file.size();
  file.append(type).append(data);
  // The checksum covers the type and the data but not the size, so it starts behind the size.
  AppendU32BE(file, static_cast<uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(&file[start]),
                                                static_cast<uInt>(file.size() - start))));
}

}  // namespace quorli
