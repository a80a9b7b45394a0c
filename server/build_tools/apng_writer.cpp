/*
 * Joins finished PNG files into one animated PNG without decoding their pixels. ReadChunks takes
 * the header of the first file and the compressed data of each, and MakeChunk frames them anew
 * with length and checksum. Other chunks are left out, so the pictures must not depend on any. At
 * least one frame is required.
 */
#include "server/build_tools/apng_writer.h"

#include <zlib.h>

#include <cstdint>
#include <string_view>

namespace quorli {
namespace {

constexpr size_t kSignatureSize = 8;
constexpr size_t kChunkFrameSize = 12;  // length, type and checksum

// PNG stores its numbers with the highest byte first.
std::string Word(uint32_t number) { return {char(number >> 8), char(number)}; }
std::string Long(uint32_t number) { return Word(number >> 16) + Word(number); }

std::string MakeChunk(std::string_view type, const std::string& data) {
  const std::string body = std::string(type) + data;
  // The checksum covers the type and the data, but not the length.
  const uLong checksum = crc32(0, reinterpret_cast<const Bytef*>(body.data()), body.size());
  return Long(data.size()) + body + Long(checksum);
}

// The data of all chunks of that type, joined.
std::string ReadChunks(const std::string& file, std::string_view type) {
  std::string data;
  for (size_t at = kSignatureSize; at + kChunkFrameSize <= file.size();) {
    size_t length = 0;
    for (size_t i = 0; i < 4; ++i) length = length << 8 | static_cast<uint8_t>(file[at + i]);
    if (file.compare(at + 4, 4, type) == 0) data += file.substr(at + 8, length);
    // The length counts only the data, so the frame around it is added to reach the next chunk.
    at += kChunkFrameSize + length;
  }
  return data;
}

}  // namespace

std::string WriteAnimatedPng(const std::vector<std::string>& frames, int frame_milliseconds) {
  const std::string header = ReadChunks(frames.front(), "IHDR");
  std::string file = frames.front().substr(0, kSignatureSize) + MakeChunk("IHDR", header) +
                     MakeChunk("acTL", Long(frames.size()) + Long(0));
  // Each frame is as large as the picture, stands at its corner and replaces all of it.
  const std::string control = header.substr(0, 8) + Long(0) + Long(0) + Word(frame_milliseconds) +
                              Word(1000) + std::string(2, '\0');
  uint32_t sequence = 0;
  for (const std::string& frame : frames) {
    // One sequence numbers both kinds of chunk: the first frame uses 0, the second 1 and 2, the
    // third 3 and 4. The first keeps its pixels in a plain IDAT, which has no number.
    const bool is_first = sequence == 0;
    const std::string pixels = ReadChunks(frame, "IDAT");
    file += MakeChunk("fcTL", Long(sequence++) + control);
    file += is_first ? MakeChunk("IDAT", pixels) : MakeChunk("fdAT", Long(sequence++) + pixels);
  }
  return file + MakeChunk("IEND", "");
}

}  // namespace quorli
