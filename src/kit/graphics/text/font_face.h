#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace quorli {

// For std::unique_ptr: frees an object of a C library with that library's own function.
template <auto function>
struct FreeWith {
  template <typename T>
  void operator()(T* object) const {
    function(object);
  }
};

// Shaped texts are measured in this many units an em, whatever the font's own unit is.
constexpr int kUnitsPerEm = 1 << 16;

// One glyph painted at one size.
struct GlyphImage {
  int left = 0;  // from the pen to the first column
  int top = 0;   // from the baseline up to the first row
  int width = 0;
  int height = 0;
  bool is_color = false;
  // The top row first: coverage, or R, G, B, A with the colours multiplied by their alpha.
  std::vector<uint8_t> pixels{};
};

// One open font file: HarfBuzz shapes with it, FreeType paints its glyphs.
class FontFace {
 public:
  // Null when the file is no font that both can use.
  static std::unique_ptr<FontFace> Open(FT_Library library, const std::string& path, int index);

  bool HasGlyph(char32_t character) const;
  bool is_color() const { return FT_HAS_COLOR(face_.get()); }
  hb_font_t* shaper() const { return shaper_.get(); }

  // Painted `shift` 64ths of a pixel to the right of the pen, if it is an outline.
  GlyphImage PaintGlyph(uint32_t glyph, int em_pixels, int shift, bool slanted);

  // How far a slanted glyph moves to the right for each unit above the baseline.
  static constexpr float kSlant = 0.2f;

 private:
  FontFace() = default;
  GlyphImage PaintOutline(uint32_t glyph, int em_pixels, int shift, bool slanted);
  GlyphImage PaintBitmap(uint32_t glyph, int em_pixels);

  std::unique_ptr<hb_blob_t, FreeWith<hb_blob_destroy>> file_;  // the two below read from it
  std::unique_ptr<FT_FaceRec_, FreeWith<FT_Done_Face>> face_;
  std::unique_ptr<hb_font_t, FreeWith<hb_font_destroy>> shaper_;
  float scale_ = 1;
};

}  // namespace quorli
