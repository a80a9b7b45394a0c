/*
 * Lays a text out as glyphs on a line and paints that line into RGBA pixels. TextExtent and Render
 * both start from LayOut, which is why the measured size is that of the picture. Render then takes
 * glyph images from a cache, adds the underline, and puts the outline or shadow below. While
 * painting, colours are multiplied by their alpha; the last step divides them again. Rows of a
 * picture count from the bottom, but the layout's baseline counts from the top, hence the flipped
 * row numbers.
 */
#include "kit/graphics/text/shape_font_freetype.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <initializer_list>

#include "kit/base/text_convert.h"
#include "kit/base/text_direction.h"

namespace quorli {
namespace {

// Texts come from the network: whatever their length and size, a painted one takes at most 11 MB.
constexpr size_t kMaxTextBytes = 32 * 1024;
// With a zoom of 1, size 192 gives an em of 256 pixels and a line of 342, and 8192 * 342 * 4 bytes
// are 11.2 million.
constexpr int kMaxWidth = 8192;
constexpr int kMaxSize = 192;

constexpr size_t kMaxGlyphBytes = 16 << 20;

constexpr PackedColor kWhite = 0xFFFFFFFF;

int EmPixels(const TextStyle& style) { return std::clamp(style.size, 0, kMaxSize) * 16 / 12; }

int PaintedEmPixels(const TextStyle& style) {
  return static_cast<int>(std::lround(static_cast<float>(EmPixels(style)) * style.zoom));
}

// Four thirds of the em, rounded up: 16 gives 22, and the baseline below then lies at 3 + 14 = 17.
int LineHeight(int em_pixels) { return (em_pixels * 4 + 2) / 3; }

// From the top of the line, so that the square of a Chinese character stands in its middle.
int Baseline(int em_pixels) {
  return (LineHeight(em_pixels) - em_pixels) / 2 + std::lround(em_pixels * 0.88f);
}

// Control characters become blanks.
std::u32string Decode(std::string_view text) {
  const std::u16string wide = LocalToWide(text);
  std::u32string characters;
  characters.reserve(wide.size());
  for (size_t i = 0; i < wide.size(); ++i) {
    const char32_t unit = wide[i];
    // A length of 4 bytes marks a surrogate pair, which becomes one character and skips its second
    // half: D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
    if (Utf16CharLength(std::u16string_view(wide).substr(i, 2)) == 4) {
      characters += 0x10000 + ((unit - 0xD800) << 10) + (wide[++i] - 0xDC00);
    } else {
      characters += std::max(unit, U' ');
    }
  }
  return characters;
}

// Lengths within a line are 64ths of a pixel.
constexpr int kPixel = 64;
// The mask rounds down for negative lengths too: -1 becomes -64, where a division would cut to 0.
int FloorPixel(int length) { return length & -kPixel; }
int CeilPixel(int length) { return FloorPixel(length + kPixel - 1); }

uint8_t Component(PackedColor color, int index) { return color >> (8 * index); }

// Pictures are painted with colours multiplied by their alpha; this puts one more layer on a pixel.
void Blend(const uint8_t source[4], uint8_t* pixel) {
  // No colour in `source` may exceed its alpha; then the sum stays within a byte. Half-covering
  // white, four times 128, on opaque red gives 255, 128, 128, 255.
  for (int i = 0; i < 4; ++i) pixel[i] = source[i] + pixel[i] * (255 - source[3]) / 255;
}

// The coverage takes the place of the colour's own alpha, which is ignored.
void BlendCoverage(PackedColor color, int coverage, uint8_t* pixel) {
  if (coverage == 0) return;
  uint8_t source[4];
  for (int i = 0; i < 3; ++i) source[i] = Component(color, i) * coverage / 255;
  source[3] = coverage;
  Blend(source, pixel);
}

void PaintUnderline(int baseline, int em_pixels, PackedColor color, PixelBuffer* picture) {
  const int thickness = std::max(1, (em_pixels + 8) / 16);
  const int top = baseline + (em_pixels + 6) / 8;
  for (int y = top; y < std::min(top + thickness, picture->height); ++y) {
    uint8_t* row = picture->Row(picture->height - 1 - y);
    for (int x = 0; x < picture->width; ++x) BlendCoverage(color, 255, row + x * 4);
  }
}

// Puts copies of the text in one colour below it, each moved by an offset (y upwards).
void PaintCopiesBelow(std::initializer_list<Point> offsets, PackedColor color,
                      PixelBuffer* picture) {
  // The loop reads neighbours that it has already overwritten, so it needs the text as it was.
  const PixelBuffer text = *picture;
  auto coverage = [&](int x, int y) {
    const bool inside = x >= 0 && x < text.width && y >= 0 && y < text.height;
    return inside ? text.Row(y)[x * 4 + 3] : 0;
  };
  for (int y = 0; y < text.height; ++y) {
    for (int x = 0; x < text.width; ++x) {
      int below = 0;
      // A copy moved by (1, 0) shows at x what the text has at x - 1. The greatest coverage
      // counts, so overlapping copies don't add up: 128 and 128 stay 128.
      for (Point offset : offsets) below = std::max(below, coverage(x - offset.x, y - offset.y));
      uint8_t* pixel = picture->Row(y) + x * 4;
      const uint8_t above[4] = {pixel[0], pixel[1], pixel[2], pixel[3]};
      std::fill_n(pixel, 4, 0);
      BlendCoverage(color, below, pixel);
      Blend(above, pixel);
    }
  }
}

// Gives the pixels their plain colours; the invisible ones get `ground`, so that nothing else
// shines through when the picture is drawn scaled. False when all are invisible.
bool DivideByAlpha(PackedColor ground, PixelBuffer* picture) {
  const PackedColor invisible = ground & 0xFFFFFF;
  bool is_visible = false;
  for (size_t i = 0; i < picture->bytes.size(); i += 4) {
    uint8_t* pixel = &picture->bytes[i];
    const int alpha = pixel[3];
    if (alpha == 0) {
      std::memcpy(pixel, &invisible, sizeof(invisible));
      continue;
    }
    is_visible = true;
    // Rounded down: 64 at alpha 128 becomes 127. The bound keeps a colour above its alpha from
    // wrapping around.
    for (int c = 0; c < 3; ++c) pixel[c] = std::min(255, pixel[c] * 255 / alpha);
  }
  return is_visible;
}

}  // namespace

std::unique_ptr<ShapeFont> CreateShapeFont() { return std::make_unique<ShapeFontFreeType>(); }

Size ShapeFontFreeType::TextExtent(std::string_view text, const TextStyle& style) {
  return LayOut(text, style).size;
}

bool ShapeFontFreeType::UsesBakedColors(std::string_view text, const TextStyle& style) {
  // The style is tested first, since a border settles the answer without a layout.
  return style.style & (kFontOutline | kFontShadow) || LayOut(text, style).HasColor();
}

std::optional<PixelBuffer> ShapeFontFreeType::Render(std::string_view text,
                                                     const TextStyle& style) {
  const Line line = LayOut(text, style);
  const bool has_border = style.style & (kFontOutline | kFontShadow);
  const PackedColor color = has_border || line.HasColor() ? style.color : kWhite;
  const int em_pixels = PaintedEmPixels(style);
  const int baseline = Baseline(em_pixels);

  PixelBuffer picture(line.size.width, line.size.height, 4);
  PaintGlyphs(line, baseline, color, &picture);
  // Painted before the copies are made, so that the outline or shadow follows the underline as
  // well.
  if (style.style & kFontUnderline) PaintUnderline(baseline, em_pixels, color, &picture);
  // With both bits set the outline wins, as in LayOut, which makes no room for a shadow then.
  if (style.style & kFontOutline) {
    PaintCopiesBelow({{1, 0}, {-1, 0}, {0, 1}, {0, -1}}, style.shadow_color, &picture);
  } else if (style.style & kFontShadow) {
    PaintCopiesBelow({{1, 1}}, style.shadow_color, &picture);
  }
  if (!DivideByAlpha(has_border ? style.shadow_color : color, &picture)) return std::nullopt;
  return picture;
}

ShapeFontFreeType::Line ShapeFontFreeType::LayOut(std::string_view text, const TextStyle& style) {
  const int em_pixels = PaintedEmPixels(style);
  const bool slanted = style.style & kFontItalic;
  const float slant = slanted ? FontFace::kSlant : 0;
  // From font units to 64ths of a pixel before zooming: at size 12, an advance of a whole em is
  // 65536 / 64 = 1024, or 16 pixels. The pen adds up these unzoomed lengths, so the zoom doesn't
  // change how they are rounded.
  const float scale = static_cast<float>(EmPixels(style)) * kPixel / kUnitsPerEm;
  const auto scaled = [scale](float length) {
    return static_cast<int>(std::lround(length * scale));
  };
  const auto zoomed = [&style](int length) {
    return static_cast<int>(std::lround(static_cast<float>(length) * style.zoom));
  };

  Line line;
  int pen = 0;
  int left = 0;
  int right = 0;
  const auto place = [&](const ShapedWord& word) {
    for (const ShapedGlyph& glyph : word) {
      // Chinese characters and emoji are sharp and evenly spaced only on whole pixels.
      const bool is_wide = glyph.advance >= kUnitsPerEm;
      if (is_wide) pen = CeilPixel(pen);
      const int start = is_wide ? FloorPixel(zoomed(pen) + kPixel / 2) : zoomed(pen);
      // Rounded to the nearest quarter of a pixel, so that the cache holds a glyph at no more than
      // four shifts: 70 becomes 64, and 75 becomes 80.
      const int x = (start + zoomed(scaled(glyph.x_offset)) + kPixel / 8) & -(kPixel / 4);
      // A slant moves the lower left corner by the glyph's bottom and the upper right one by its
      // top, so these two corners bound it.
      left = std::min(left, x + zoomed(scaled(glyph.left + slant * glyph.bottom)));
      right = std::max(right, x + zoomed(scaled(glyph.right + slant * glyph.top)));
      const int shift = x - FloorPixel(x);
      line.glyphs.push_back({{glyph.face, glyph.id, em_pixels, shift, slanted},
                             FloorPixel(x) / kPixel,
                             FloorPixel(zoomed(scaled(glyph.y_offset)) + kPixel / 2) / kPixel});
      pen += scaled(glyph.advance);
    }
  };
  text = text.substr(0, kMaxTextBytes);
  for (const DirectedText& part : GetDisplayOrder(text)) {
    const std::u32string characters = Decode(text.substr(part.start, part.end - part.start));
    const TextShaper::Style word_style{(style.style & kFontBold) != 0, part.is_right_to_left};
    std::vector<ShapedWord> words;
    // Each call must take a word off `rest`, or the loop wouldn't end. The pen's limit stops the
    // shaping of what would be cut off anyway.
    for (std::u32string_view rest = characters; !rest.empty() && pen < kMaxWidth * kPixel;) {
      const ShapedWord& word = shaper_.ShapeNextWord(&rest, word_style);
      part.is_right_to_left ? words.push_back(word) : place(word);
    }
    // Words read from right to left are collected first, as the last one stands leftmost. For
    // other parts the list is empty.
    std::for_each(words.rbegin(), words.rend(), place);
  }

  // Letters may reach beyond their advance, slanted ones always do, and copies below need room too.
  const int border = style.style & kFontOutline ? 1 : 0;
  const int shadow = style.style & kFontShadow && !border ? 1 : 0;
  // `left` is never above 0, so this is the border plus the columns before the pen's start: -70
  // rounds down to -128 and adds 2.
  const int indent = border - FloorPixel(left) / kPixel;
  for (PlacedGlyph& glyph : line.glyphs) glyph.x += indent;
  // An outlined line with left -10, pen 1000 and right 1030 has an indent of 2 and a width of 2 +
  // 17 + 1 = 20.
  const int width = indent + CeilPixel(std::max(zoomed(pen), right)) / kPixel + border + shadow;
  // An empty text has no width but keeps the line's height. PaintGlyphs crops what lies beyond the
  // greatest width.
  line.size = {text.empty() ? 0 : std::min(width, kMaxWidth), LineHeight(em_pixels)};
  return line;
}

bool ShapeFontFreeType::Line::HasColor() const {
  return std::ranges::any_of(glyphs, [](const PlacedGlyph& g) { return g.key.face->is_color(); });
}

void ShapeFontFreeType::PaintGlyphs(const Line& line, int baseline, PackedColor color,
                                    PixelBuffer* picture) {
  for (const PlacedGlyph& glyph : line.glyphs) {
    // Good only until the next GetGlyph, which may empty the cache.
    const GlyphImage& image = GetGlyph(glyph.key);
    const int left = glyph.x + image.left;
    const int top = baseline - glyph.y - image.top;
    // Columns and rows outside the picture are skipped; a glyph wholly outside leaves the loops
    // empty.
    const int first_column = std::max(0, -left);
    const int end_column = std::min(image.width, picture->width - left);
    for (int y = std::max(0, -top); y < std::min(image.height, picture->height - top); ++y) {
      uint8_t* row = picture->Row(picture->height - 1 - top - y);
      for (int x = first_column; x < end_column; ++x) {
        const int index = y * image.width + x;
        uint8_t* pixel = row + (left + x) * 4;
        if (image.is_color) {
          Blend(&image.pixels[index * 4], pixel);
        } else {
          BlendCoverage(color, image.pixels[index], pixel);
        }
      }
    }
  }
}

const GlyphImage& ShapeFontFreeType::GetGlyph(const GlyphKey& key) {
  if (auto known = glyphs_.find(key); known != glyphs_.end()) return known->second;
  // The whole cache goes at once, as no order of use is kept. The test comes before the painting,
  // so the last image may pass the limit.
  if (glyph_bytes_ > kMaxGlyphBytes) {
    glyphs_.clear();
    glyph_bytes_ = 0;
  }
  GlyphImage image = key.face->PaintGlyph(key.id, key.em_pixels, key.shift, key.slanted);
  glyph_bytes_ += sizeof(image) + image.pixels.size();
  return glyphs_.emplace(key, std::move(image)).first->second;
}

size_t ShapeFontFreeType::GlyphHash::operator()(const GlyphKey& key) const {
  // The shift is at most 48 and takes the bits below the em size, with the slant in the lowest:
  // 16, 32 and slanted give 4096 + 64 + 1.
  const uint64_t place = key.em_pixels << 8 | key.shift << 1 | (key.slanted ? 1 : 0);
  const uint64_t value = reinterpret_cast<uintptr_t>(key.face) ^ (place << 32 | key.id);
  return value * 0x9E3779B97F4A7C15u >> 16;
}

}  // namespace quorli
