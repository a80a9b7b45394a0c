/*
 * Translates the font's switches and alignments into the device's style bits and into the word
 * kept in files, and back from that word.
 */
#include "kit/graphics/font.h"

#include "kit/graphics/text/shape_font.h"

namespace quorli {
namespace {

// The word's bits in files; they are not those of FontStyle.
constexpr uint32_t kBoldFlag = 1 << 0;
constexpr uint32_t kUnderlineFlag = 1 << 1;
constexpr uint32_t kItalicFlag = 1 << 2;
constexpr uint32_t kOutlineFlag = 1 << 3;
constexpr uint32_t kShadowFlag = 1 << 6;
// Each alignment takes two bits, 4 and 5 or 8 and 9, and stores the enumerator's number, so
// reordering those enumerators would change what existing files mean. Bold, centred and middle
// give 1 + 32 + 768 = 801.
constexpr int kAlignShift = 4;
constexpr int kVerticalAlignShift = 8;

}  // namespace

int KW_Font::StyleBits() const {
  return (bold ? kFontBold : 0) | (italic ? kFontItalic : 0) | (underline ? kFontUnderline : 0) |
         (outline ? kFontOutline : 0) | (shadow ? kFontShadow : 0);
}

uint32_t KW_Font::GetFlags() const {
  return (bold ? kBoldFlag : 0) | (underline ? kUnderlineFlag : 0) | (italic ? kItalicFlag : 0) |
         (outline ? kOutlineFlag : 0) | (shadow ? kShadowFlag : 0) |
         static_cast<uint32_t>(align) << kAlignShift |
         static_cast<uint32_t>(vertical_align) << kVerticalAlignShift;
}

// Bits that have no member here are dropped, and GetFlags won't return them.
void KW_Font::SetFlags(uint32_t flags) {
  bold = flags & kBoldFlag;
  underline = flags & kUnderlineFlag;
  italic = flags & kItalicFlag;
  outline = flags & kOutlineFlag;
  shadow = flags & kShadowFlag;
  align = static_cast<HorizontalAlign>(flags >> kAlignShift & 3);
  vertical_align = static_cast<VerticalAlign>(flags >> kVerticalAlignShift & 3);
}

}  // namespace quorli
