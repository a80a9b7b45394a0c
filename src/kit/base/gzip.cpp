#include "kit/base/gzip.h"

#define ZLIB_CONST
#include <zlib.h>

namespace quorli {
namespace {

constexpr int kGzipHeader = MAX_WBITS + 16, kAnyHeader = MAX_WBITS + 32;
constexpr int kMemoryLevel = 8;

// Repeats the step of the stream while it fills its output, and until there are too many bytes.
std::string Run(z_stream& stream, std::string_view bytes, int (*step)(z_stream*, int), int flush,
                size_t limit) {
  stream.next_in = reinterpret_cast<const Bytef*>(bytes.data());
  stream.avail_in = static_cast<uInt>(bytes.size());
  std::string output;
  int result = Z_OK;
  do {
    char chunk[16 << 10];
    stream.next_out = reinterpret_cast<Bytef*>(chunk);
    stream.avail_out = sizeof chunk;
    result = step(&stream, flush);
    output.append(chunk, sizeof chunk - stream.avail_out);
    if (output.size() > limit) return {};
  } while (result == Z_OK && stream.avail_out == 0);
  return output;
}

}  // namespace

std::string GzipDecompress(std::string_view bytes) {
  z_stream stream{};
  if (inflateInit2(&stream, kAnyHeader) != Z_OK) return {};
  std::string output = Run(stream, bytes, inflate, Z_NO_FLUSH, kMaxInflatedSize);
  inflateEnd(&stream);
  return output;
}

std::string GzipCompress(std::string_view bytes) {
  z_stream stream{};
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kGzipHeader, kMemoryLevel,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    return {};
  }
  std::string output = Run(stream, bytes, deflate, Z_FINISH, std::string::npos);
  deflateEnd(&stream);
  return output;
}

}  // namespace quorli
