/*
 * Reads BMP pictures into rows of RGB or RGBA bytes and writes them with 24 bits a pixel.
 * ReadHeader brings the header variants into one Header and settles which combinations of pixel
 * size and compression are allowed, so the row code needs no checks of its own. ReadBmp then
 * either converts rows of fixed size or follows run-length codes. Row 0 of a PixelBuffer is the
 * bottom one, as in most such files, so only pictures stored from the top are flipped afterwards.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <vector>

#include "kit/graphics/formats/image_byte_reader.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {
namespace {

// The info header starts here, and its own size is counted from here.
constexpr size_t kFileHeaderSize = 14;

enum Compression : uint32_t {
  kPlain = 0,
  kRunLength8 = 1,
  kRunLength4 = 2,
  kBitFields = 3,
  kBitFieldsWithAlpha = 6,
};

struct Header {
  Size size;
  bool top_down = false;
  int bits = 0;  // of a pixel
  uint32_t compression = kPlain;
  std::array<uint32_t, 4> masks = {};  // red, green, blue, alpha
  std::vector<std::array<uint8_t, 3>> palette;
  // Where a palette would start, past the header and its masks. A pixel offset below it is
  // ignored.
  size_t palette_offset = 0;
  size_t pixel_offset = 0;

  bool HasMasks() const { return compression == kBitFields || compression == kBitFieldsWithAlpha; }
  // The fourth byte of plain pixels means nothing, but such pictures count as ones with alpha.
  bool has_alpha() const { return bits == 32; }
};

// The table gets an entry for every index that the bits can form, so no pixel can point outside
// it. With 4 bits and 10 stored colours, entries 10 to 15 stay black. A count of 0, or one that is
// too large, means a full table.
void ReadPalette(ImageByteReader& reader, uint32_t used, int entry_size, Header& header) {
  const uint32_t most = 1u << header.bits;
  header.palette.resize(most);
  const uint32_t stored = used > 0 && used <= most ? used : most;
  for (uint32_t i = 0; i < stored; ++i) {
    const ImageBytes entry = reader.Take(entry_size);
    header.palette[i] = {entry[2], entry[1], entry[0]};
  }
}

Header ReadHeader(ImageByteReader& reader) {
  Header header;
  reader.Skip(10);  // "BM", the file's size, and nothing
  header.pixel_offset = reader.U32();

  const uint32_t info_size = reader.U32();
  const bool oldest_form = info_size == 12;
  // 16 bytes reach just to the bits of a pixel. Forms below 40 bytes have no compression field and
  // count as plain.
  if (!oldest_form && (info_size < 16 || info_size > 1024)) throw ImageError("its header is odd");
  // With 64 bits, the lowest 32-bit height can lose its sign without overflow.
  int64_t width, height;
  if (oldest_form) {
    width = reader.U16();
    height = reader.U16();
  } else {
    width = static_cast<int32_t>(reader.U32());
    height = static_cast<int32_t>(reader.U32());
  }
  // A negative height means that the top row comes first: -480 is 480 rows from the top.
  header.top_down = height < 0;
  header.size = CheckImageSize(width, std::abs(height));
  reader.Skip(2);
  header.bits = reader.U16();
  uint32_t palette_size = 0;
  if (info_size >= 40) {
    header.compression = reader.U32();
    reader.Skip(12);
    palette_size = reader.U32();
    reader.Skip(4);
  }

  if (header.HasMasks()) {
    if (header.bits != 16 && header.bits != 32) throw ImageError("its pixel format is odd");
    // They belong to the larger headers, and follow the smallest.
    const bool has_alpha_mask = info_size >= 56 || header.compression == kBitFieldsWithAlpha;
    for (int i = 0; i < (has_alpha_mask ? 4 : 3); ++i) header.masks[i] = reader.U32();
  } else if (header.bits == 16) {
    // Without masks in the file, 16 bits hold five for each colour, and the highest one is unused.
    header.masks = {0x7C00, 0x03E0, 0x001F, 0};
  } else if (header.bits == 32) {
    header.masks = {0xFF0000, 0xFF00, 0xFF, 0};
  }
  // After a 40-byte header three masks end at 66, past 14 + 40 = 54, so the reader's position
  // counts. A 108-byte header holds the masks itself and ends at 122, which then counts.
  header.palette_offset = std::max(reader.position(), kFileHeaderSize + info_size);
  reader.Seek(header.palette_offset);

  switch (header.bits) {
    case 1:
    case 2:
    case 4:
    case 8:
      ReadPalette(reader, palette_size, oldest_form ? 3 : 4, header);
      break;
    case 16:
    case 24:
    case 32:
      break;
    default:
      throw ImageError("its pixel format is odd");
  }
  // Run-length codes need the matching pixel size, as their indexes go into the palette unchecked:
  // 8 bits give 256 entries, 4 bits give 16.
  const bool is_known = header.compression == kPlain || header.HasMasks() ||
                        (header.compression == kRunLength8 && header.bits == 8) ||
                        (header.compression == kRunLength4 && header.bits == 4);
  if (!is_known) throw ImageError("its compression is unknown");
  return header;
}

// The value under a mask, stretched to a byte.
uint8_t MaskedByte(uint32_t pixel, uint32_t mask) {
  // A missing alpha mask thus makes the pixel opaque.
  if (!mask) return 255;
  // The largest value that fits the mask. For 0x7C00 it is 31, so a stored 16 becomes 16 * 255 /
  // 31 = 131. A mask may cover all 32 bits, hence the 64-bit product.
  const uint64_t most = mask >> std::countr_zero(mask);
  return static_cast<uint8_t>(((pixel & mask) >> std::countr_zero(mask)) * uint64_t{255} / most);
}

// Writes four channels for 32 bits and three otherwise; the buffer that ReadBmp makes has to
// agree.
void ConvertRow(const Header& header, ImageBytes row, uint8_t* to) {
  const int width = header.size.width;
  switch (header.bits) {
    case 24:
      for (int x = 0; x < width; ++x, to += 3) {
        to[0] = row[x * 3 + 2];
        to[1] = row[x * 3 + 1];
        to[2] = row[x * 3];
      }
      break;
    case 16:
    case 32: {
      ImageByteReader reader(row);
      const int channels = header.has_alpha() ? 4 : 3;
      for (int x = 0; x < width; ++x, to += channels) {
        const uint32_t pixel = header.bits == 16 ? reader.U16() : reader.U32();
        for (int c = 0; c < channels; ++c) to[c] = MaskedByte(pixel, header.masks[c]);
      }
      break;
    }
    default: {
      const int pixels_per_byte = 8 / header.bits;
      for (int x = 0; x < width; ++x, to += 3) {
        // The leftmost pixel sits in the highest bits. With 4 bits, x = 0 shifts by 4 and x = 1 by
        // 0.
        const int shift = 8 - header.bits * (x % pixels_per_byte + 1);
        const int index = row[x / pixels_per_byte] >> shift & ((1 << header.bits) - 1);
        std::copy_n(header.palette[index].begin(), 3, to);
      }
    }
  }
}

// Codes of two bytes: a count with a colour, or 0 with a command. What they leave out keeps the
// first colour of the palette.
void ReadRunLengthPixels(const Header& header, ImageByteReader& reader, PixelBuffer& pixels) {
  const int width = pixels.width;
  int x = 0;
  int y = 0;
  // Pixels beyond the right edge are dropped. The row needs no check here, as y changes only
  // between codes and the loop below tests it before each one.
  const auto put = [&](int index) {
    if (x < width) std::copy_n(header.palette[index].begin(), 3, pixels.Row(y) + x++ * 3);
  };
  // The two pixels of a byte take turns when there are four bits for each.
  const auto index_of = [&](uint8_t byte, int i) {
    if (header.bits == 8) return int{byte};
    return i % 2 ? byte & 15 : byte >> 4;
  };

  for (int row = 0; row < pixels.height; ++row) {
    for (x = 0; x < width;) std::copy_n(header.palette[0].begin(), 3, pixels.Row(row) + x++ * 3);
  }
  // The filling above used the same x and left it at the width.
  x = 0;
  // Codes that break off before the last row is done or an end mark comes make the reader throw.
  while (y < pixels.height) {
    const uint8_t count = reader.U8();
    const uint8_t value = reader.U8();
    if (count > 0) {
      for (int i = 0; i < count; ++i) put(index_of(value, i));
    } else if (value == 0) {  // end of the row
      x = 0;
      ++y;
    } else if (value == 1) {  // end of the picture
      return;
    } else if (value == 2) {  // a step to the right and up
      x += reader.U8();
      y += reader.U8();
    } else {  // that many pixels as they are, padded to an even number of bytes
      // Five pixels of 4 bits take 3 bytes and one of padding; five of 8 bits take 5 and one.
      const ImageBytes plain = reader.Take(header.bits == 8 ? value : (value + 1) / 2);
      for (int i = 0; i < value; ++i) put(index_of(plain[header.bits == 8 ? i : i / 2], i));
      if (plain.size() % 2) reader.Skip(1);
    }
  }
}

// Lowest byte first. Higher bits are cut off, which AppendU32 relies on for its first half.
void AppendU16(std::string& file, uint32_t value) {
  file += static_cast<char>(value);
  file += static_cast<char>(value >> 8);
}

void AppendU32(std::string& file, uint32_t value) {
  AppendU16(file, value);
  AppendU16(file, value >> 16);
}

}  // namespace

ImageInfo ReadBmpInfo(ImageBytes file) {
  ImageByteReader reader(file);
  const Header header = ReadHeader(reader);
  return {header.size, header.has_alpha(), ImageFileType::kBmp};
}

PixelBuffer ReadBmp(ImageBytes file) {
  ImageByteReader reader(file);
  const Header header = ReadHeader(reader);
  // Some programs leave the offset out; the pixels then follow the palette.
  if (header.pixel_offset >= header.palette_offset) reader.Seek(header.pixel_offset);

  // Rows are padded to a multiple of 4 bytes: three pixels of 24 bits take 9 bytes and are stored
  // in 12.
  const size_t row_size = (static_cast<size_t>(header.size.width) * header.bits + 31) / 32 * 4;
  const bool run_length = header.compression == kRunLength8 || header.compression == kRunLength4;
  // Comes before the buffer is made, so that a short file with a huge size in its header costs no
  // memory. The length of run-length codes can't be told beforehand.
  if (!run_length && row_size * header.size.height > reader.remaining()) {
    throw ImageError("it ends early");
  }
  PixelBuffer pixels(header.size.width, header.size.height, header.has_alpha() ? 4 : 3);
  if (run_length) {
    ReadRunLengthPixels(header, reader, pixels);
  } else {
    for (int y = 0; y < pixels.height; ++y)
      ConvertRow(header, reader.Take(row_size), pixels.Row(y));
  }
  if (header.top_down) MirrorPixels(pixels, false, true);
  return pixels;
}

// Alpha is dropped, and the pixels need at least three channels.
std::string WriteBmp(const PixelBuffer& pixels) {
  constexpr uint32_t kInfoSize = 40;
  constexpr uint32_t kPixelsPerMetre = 4724;
  // Three bytes a pixel plus this make 4 * width, less a multiple of 4: five pixels take 15 + 1 =
  // 16 bytes.
  const uint32_t padding = pixels.width % 4;
  const uint32_t image_size = (pixels.width * 3 + padding) * pixels.height;

  std::string file = "BM";
  file.reserve(kFileHeaderSize + kInfoSize + image_size);
  AppendU32(file, kFileHeaderSize + kInfoSize + image_size);
  AppendU32(file, 0);
  AppendU32(file, kFileHeaderSize + kInfoSize);
  AppendU32(file, kInfoSize);
  AppendU32(file, pixels.width);
  // Being positive, it says that the bottom row comes first, which is the order of the loop below.
  AppendU32(file, pixels.height);
  AppendU16(file, 1);
  AppendU16(file, 24);
  AppendU32(file, kPlain);
  AppendU32(file, image_size);
  AppendU32(file, kPixelsPerMetre);
  AppendU32(file, kPixelsPerMetre);
  AppendU32(file, 0);
  AppendU32(file, 0);
  for (int y = 0; y < pixels.height; ++y) {
    const uint8_t* from = pixels.Row(y);
    for (int x = 0; x < pixels.width; ++x, from += pixels.channels) {
      file += static_cast<char>(from[2]);
      file += static_cast<char>(from[1]);
      file += static_cast<char>(from[0]);
    }
    file.append(padding, '\0');
  }
  return file;
}

}  // namespace quorli
