/*
 * Finds the orientation in an EXIF block, writes a minimal block with one, and applies it to sizes
 * and pixels. TurnSize and MakeUpright agree on which orientations swap width and height.
 */
#include "kit/graphics/formats/exif.h"

#include "kit/graphics/formats/image_byte_reader.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {

int ParseExifOrientation(ImageBytes tiff) {
  constexpr uint16_t kOrientationTag = 274;  // 0x112
  constexpr uint16_t kShort = 3;
  try {
    ImageByteReader reader(tiff);
    const uint16_t mark = reader.U16();
    // Both bytes of either mark are equal, so it reads the same before the byte order is known.
    if (mark != 0x4949 && mark != 0x4D4D) return 0;
    const bool little = mark == 0x4949;
    const auto read16 = [&] { return little ? reader.U16() : reader.U16BE(); };
    const auto read32 = [&] { return little ? reader.U32() : reader.U32BE(); };
    if (read16() != 42) return 0;
    reader.Seek(read32());
    for (int entries = read16(); entries > 0; --entries) {
      const uint16_t tag = read16();
      const uint16_t type = read16();
      const uint32_t count = read32();
      // A short fills the first two of the four value bytes in both byte orders; the rest is
      // skipped to reach the next entry.
      const uint16_t value = read16();
      reader.Skip(2);
      if (tag == kOrientationTag) return type == kShort && count == 1 && value <= 8 ? value : 0;
    }
  } catch (const ImageError&) {
    // A damaged block is like none; the picture may still be fine.
  }
  return 0;
}

std::string MakeExifOrientation(int orientation) {
  // The length is given because the text holds zero bytes. It ends where the value starts; the
  // zeros added below fill up the value and say that no other directory follows.
  constexpr std::string_view kStart("II*\0\x08\0\0\0\1\0\x12\1\3\0\1\0\0\0", 18);
  return std::string(kStart) + static_cast<char>(orientation) + std::string(7, '\0');
}

Size TurnSize(Size size, int orientation) {
  // Swapping twice restores the size, so one function serves both directions.
  const bool is_quarter_turn = orientation >= 5;
  return is_quarter_turn ? Size{size.height, size.width} : size;
}

// 0, 1 and unknown values leave the pixels alone.
void MakeUpright(PixelBuffer& pixels, int orientation) {
  switch (orientation) {
    case 2:
      MirrorPixels(pixels, true, false);
      break;
    case 3:
      MirrorPixels(pixels, true, true);
      break;
    case 4:
      MirrorPixels(pixels, false, true);
      break;
    case 5:
    case 6:
      pixels = TurnPixels(pixels, true);
      // The mirroring has to follow the turn; done first, it would give the result for 7.
      if (orientation == 5) MirrorPixels(pixels, true, false);
      break;
    case 7:
    case 8:
      pixels = TurnPixels(pixels, false);
      if (orientation == 7) MirrorPixels(pixels, true, false);
      break;
  }
}

}  // namespace quorli
