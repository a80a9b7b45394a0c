/*
 * Implements ShapeFont by laying out a line first and painting it from cached glyph images second.
 * The shaper and the cache live on between calls, so even measuring changes the object.
 */
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "kit/graphics/text/shape_font.h"
#include "kit/graphics/text/text_shaper.h"

namespace quorli {

class ShapeFontFreeType : public ShapeFont {
 public:
  Size TextExtent(std::string_view text, const TextStyle& style) override;
  bool UsesBakedColors(std::string_view text, const TextStyle& style) override;
  std::optional<PixelBuffer> Render(std::string_view text, const TextStyle& style) override;

 private:
  // A glyph at one of four places within a pixel.
  struct GlyphKey {
    // Not owned, and compared by address.
    FontFace* face;
    uint32_t id;
    int em_pixels;
    int shift;  // 64ths of a pixel
    bool slanted;

    friend bool operator==(const GlyphKey&, const GlyphKey&) = default;
  };
  struct GlyphHash {
    size_t operator()(const GlyphKey& key) const;
  };
  struct PlacedGlyph {
    GlyphKey key;
    // Counted from the picture's left edge once LayOut has added the indent.
    int x;  // whole pixels
    int y;  // upwards from the baseline
  };
  struct Line {
    Size size;
    std::vector<PlacedGlyph> glyphs;

    bool HasColor() const;
  };

  Line LayOut(std::string_view text, const TextStyle& style);
  void PaintGlyphs(const Line& line, int baseline, PackedColor color, PixelBuffer* picture);
  // The reference may dangle after the next call.
  const GlyphImage& GetGlyph(const GlyphKey& key);

  TextShaper shaper_;
  std::unordered_map<GlyphKey, GlyphImage, GlyphHash> glyphs_;
  // Sum of the images in glyphs_, headers included, so that blank glyphs count too; emptied
  // together with it.
  size_t glyph_bytes_ = 0;
};

}  // namespace quorli
