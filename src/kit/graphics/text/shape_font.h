#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

enum FontStyle : int {
  kFontBold = 1,
  kFontItalic = 2,
  kFontUnderline = 4,
  kFontOutline = 8,
  kFontShadow = 16,
};

// What a text is drawn with. The size is already scaled to the window; 12 draws characters of 16
// pixels.
struct TextStyle {
  std::string face{};  // only told apart: all texts are drawn in the program's own
  int size = 12;
  int style = 0;  // FontStyle bits
  PackedColor color = 0xFFFFFFFF;
  PackedColor shadow_color = 0xFF000000;  // of the outline or the shadow
  float zoom = 1;                         // it is painted so much larger than it is measured

  friend bool operator==(const TextStyle&, const TextStyle&) = default;
};

// Turns texts into pixels. Used by the render device on the main thread.
class ShapeFont {
 public:
  virtual ~ShapeFont() = default;

  // Whether it is the one for that face, at that size in the window.
  virtual bool Accepts(std::string_view face, int size) const { return true; }

  // Advance width by the line's height, exactly what Render fills.
  virtual Size TextExtent(std::string_view text, const TextStyle& style) = 0;

  // True when the pixels must carry the final colours: outlined and shadowed texts, and those with
  // a colour glyph. All others are white with their coverage as alpha, and are tinted when drawn.
  virtual bool UsesBakedColors(std::string_view text, const TextStyle& style) = 0;

  // The painted text, RGBA. Nothing for a text without a visible glyph.
  virtual std::optional<PixelBuffer> Render(std::string_view text, const TextStyle& style) = 0;
};

// Noto Sans CJK TC with colour emoji, through FreeType. A font file "bsf.dat" in the working folder
// comes before both.
std::unique_ptr<ShapeFont> CreateShapeFont();

}  // namespace quorli
