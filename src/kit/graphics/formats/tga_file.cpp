/*
 * Reads TGA pictures, plain or run-length encoded, with a palette, colours or greys. ReadHeader
 * checks the fields, then the id is skipped, PixelReader takes the palette, and its Next hands out
 * one converted pixel at a time. They share one ImageByteReader, so these steps must follow the
 * order of the file. Pixels are written as they come and mirrored at the end where the header asks
 * for it.
 */
#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "kit/graphics/formats/image_byte_reader.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {
namespace {

constexpr uint8_t kRunLengthFlag = 8;
enum Kind : uint8_t { kPalette = 1, kColor = 2, kGrey = 3 };

struct Header {
  uint8_t id_size = 0;
  Kind kind = kColor;
  bool run_length = false;
  uint16_t palette_first = 0;
  uint16_t palette_size = 0;
  uint8_t palette_bits = 0;
  Size size;
  uint8_t bits = 0;
  uint8_t descriptor = 0;

  bool has_alpha() const {
    // Grey with 16 bits is a byte of grey and one of alpha.
    if (kind == kGrey) return bits == 16;
    return (kind == kPalette ? palette_bits : bits) == 32;
  }
  bool right_to_left() const { return descriptor & 0x10; }
  bool top_down() const { return descriptor & 0x20; }
};

// The format has no mark of its own, so every field must make sense.
Header ReadHeader(ImageByteReader& reader) {
  Header header;
  header.id_size = reader.U8();
  const uint8_t has_palette = reader.U8();
  const uint8_t kind = reader.U8();
  // A kind of 10 is 2 with the flag 8: colour, run-length encoded.
  header.kind = static_cast<Kind>(kind & ~kRunLengthFlag);
  header.run_length = kind & kRunLengthFlag;
  header.palette_first = reader.U16();
  header.palette_size = reader.U16();
  header.palette_bits = reader.U8();
  reader.Skip(4);  // where it stood on the screen
  const int width = reader.U16();
  const int height = reader.U16();
  header.bits = reader.U8();
  header.descriptor = reader.U8();

  const auto is_color_depth = [](int bits) {
    return bits == 15 || bits == 16 || bits == 24 || bits == 32;
  };
  const bool known =
      has_palette <= 1 && ((header.kind == kPalette && has_palette && header.bits == 8 &&
                            is_color_depth(header.palette_bits)) ||
                           (header.kind == kColor && is_color_depth(header.bits)) ||
                           (header.kind == kGrey && (header.bits == 8 || header.bits == 16)));
  if (!known) throw ImageError("it is no picture that we know");
  header.size = CheckImageSize(width, height);
  return header;
}

using Pixel = std::array<uint8_t, 4>;

Pixel ConvertColor(ImageBytes stored) {
  if (stored.size() == 2) {
    // Two bytes, low one first, hold five bits each of red, green and blue; the top bit is
    // ignored. Stretching maps 31 to 255 and 16 to 131.
    const int packed = stored[0] | stored[1] << 8;
    const auto stretch = [](int five_bits) { return static_cast<uint8_t>(five_bits * 255 / 31); };
    return {stretch(packed >> 10 & 31), stretch(packed >> 5 & 31), stretch(packed & 31), 255};
  }
  // Longer colours are stored as blue, green, red and perhaps alpha.
  return {stored[2], stored[1], stored[0], stored.size() == 4 ? stored[3] : uint8_t{255}};
}

class PixelReader {
 public:
  PixelReader(const Header& header, ImageByteReader& reader)
      : kind_(header.kind), pixel_size_((header.bits + 7) / 8), reader_(reader) {
    if (!header.palette_size) return;
    // With 256 entries any one-byte index is in range, and those that the file doesn't define stay
    // zero, fully transparent.
    palette_.resize(256);
    for (int i = 0; i < header.palette_size; ++i) {
      // An entry is read even when it isn't kept, because the pixels start behind the whole
      // palette.
      const ImageBytes entry = reader.Take((header.palette_bits + 7) / 8);
      const int index = header.palette_first + i;
      if (kind_ == kPalette && index < 256) palette_[index] = ConvertColor(entry);
    }
  }

  Pixel Next() {
    const ImageBytes stored = reader_.Take(pixel_size_);
    if (kind_ == kColor) return ConvertColor(stored);
    if (kind_ == kGrey) {
      return {stored[0], stored[0], stored[0], stored.size() == 2 ? stored[1] : uint8_t{255}};
    }
    return palette_.empty() ? Pixel{} : palette_[stored[0]];
  }

 private:
  const Kind kind_;
  const int pixel_size_;
  std::vector<Pixel> palette_;
  ImageByteReader& reader_;
};

}  // namespace

ImageInfo ReadTgaInfo(ImageBytes file) {
  ImageByteReader reader(file);
  const Header header = ReadHeader(reader);
  return {header.size, header.has_alpha(), ImageFileType::kTga};
}

PixelBuffer ReadTga(ImageBytes file) {
  ImageByteReader reader(file);
  const Header header = ReadHeader(reader);
  reader.Skip(header.id_size);
  PixelReader pixel_reader(header, reader);
  // A run of 128 pixels takes two bytes at least.
  const size_t pixel_count = static_cast<size_t>(header.size.width) * header.size.height;
  // At 64 pixels a byte, 6400 pixels need at least 100 bytes. Checked before the buffer is made,
  // so a file far too short for its size doesn't cost that memory.
  if (pixel_count / (header.run_length ? 64 : 1) > reader.remaining()) {
    throw ImageError("it ends early");
  }

  PixelBuffer pixels(header.size.width, header.size.height, header.has_alpha() ? 4 : 3);
  uint8_t* to = pixels.bytes.data();
  for (size_t done = 0; done < pixel_count;) {
    const uint8_t packet = header.run_length ? reader.U8() : 0;
    const bool repeated = packet & 0x80;
    // The low seven bits hold the count less one: 0x85 repeats a pixel 6 times. The limit keeps
    // the last packet from writing past the end. Without run lengths the packet is 0, which means
    // one pixel.
    const size_t count = std::min<size_t>((packet & 0x7F) + 1, pixel_count - done);
    Pixel pixel = {};
    for (size_t i = 0; i < count; ++i, to += pixels.channels) {
      if (!repeated || i == 0) pixel = pixel_reader.Next();
      std::memcpy(to, pixel.data(), pixels.channels);
    }
    done += count;
  }
  // The buffer is filled from its start, the bottom row, so a top-down file needs its rows
  // swapped.
  MirrorPixels(pixels, header.right_to_left(), header.top_down());
  return pixels;
}

}  // namespace quorli
