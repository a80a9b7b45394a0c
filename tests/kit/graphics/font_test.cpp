/*
 * Checks that a colour survives packing into 32 bits, with red in the lowest byte, and that a font
 * gives back the flag number it was set from.
 */
#include "kit/graphics/font.h"

#include <gtest/gtest.h>

#include <limits>

#include "kit/graphics/text/shape_font.h"

namespace quorli {
namespace {

TEST(Color, PacksEachByteAndClampsTheRest) {
  EXPECT_EQ(PackColor({1, 0.5f, 0, 1}), 0xFF007FFFu);
  // Values outside 0 to 1 are clamped, and NaN counts as 0.
  EXPECT_EQ(PackColor({2, -1, std::numeric_limits<float>::quiet_NaN(), 0}), 0x000000FFu);
  for (uint32_t byte = 0; byte < 256; ++byte) {
    const PackedColor color = byte | (255 - byte) << 8 | byte << 24;
    EXPECT_EQ(PackColor(UnpackColor(color)), color);
  }
}

TEST(Font, KeepsItsFlagsInFiles) {
  KW_Font font;
  font.SetFlags(0x51);
  EXPECT_EQ(font.StyleBits(), kFontBold | kFontShadow);
  EXPECT_EQ(font.align, HorizontalAlign::kRight);
  for (const uint32_t flags : {0x000u, 0x126u, 0x22Au, 0x34Fu}) {
    font.SetFlags(flags);
    EXPECT_EQ(font.GetFlags(), flags);
  }
}

}  // namespace
}  // namespace quorli
