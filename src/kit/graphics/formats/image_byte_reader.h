/*
 * Reads bytes and numbers of either byte order one after the other. Everything that moves forward
 * goes through Take, so its one check covers all of it.
 */
#pragma once

#include "kit/graphics/formats/image_formats.h"

namespace quorli {

// Walks through a picture file; reading past its end throws an ImageError.
class ImageByteReader {
 public:
  explicit ImageByteReader(ImageBytes bytes) : bytes_(bytes) {}

  size_t position() const { return position_; }
  size_t remaining() const { return bytes_.size() - position_; }

  void Seek(size_t position) {
    // The very end is allowed. The position never exceeds the size, or remaining() would wrap
    // around.
    if (position > bytes_.size()) throw ImageError("it ends early");
    position_ = position;
  }
  void Skip(size_t count) { Take(count); }

  ImageBytes Take(size_t count) {
    // Compared this way, a huge count can't overflow as it could when added to the position. A
    // failed call moves nothing.
    if (count > remaining()) throw ImageError("it ends early");
    const ImageBytes taken = bytes_.subspan(position_, count);
    position_ += count;
    return taken;
  }

  uint8_t U8() { return Take(1)[0]; }

  // Little-endian.
  uint16_t U16() {
    const ImageBytes b = Take(2);
    return static_cast<uint16_t>(b[0] | b[1] << 8);
  }
  uint32_t U32() {
    // Read in a statement of its own, since C++ doesn't fix which operand of | comes first.
    const uint32_t low = U16();
    return low | static_cast<uint32_t>(U16()) << 16;
  }

  // Big-endian.
  uint16_t U16BE() {
    const ImageBytes b = Take(2);
    return static_cast<uint16_t>(b[0] << 8 | b[1]);
  }
  uint32_t U32BE() {
    const uint32_t high = U16BE();
    return high << 16 | U16BE();
  }

 private:
  ImageBytes bytes_;
  size_t position_ = 0;
};

}  // namespace quorli
