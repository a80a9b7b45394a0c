#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kit/graphics/text/font_set.h"

namespace quorli {

// All lengths are in units of kUnitsPerEm, y upwards.
struct ShapedGlyph {
  FontFace* face = nullptr;
  uint32_t id = 0;
  int advance = 0;
  int x_offset = 0;
  int y_offset = 0;
  // What it covers, from its own origin. That may reach beyond the advance on both sides.
  int left = 0;
  int right = 0;
  int top = 0;
  int bottom = 0;
};

using ShapedWord = std::vector<ShapedGlyph>;

// Turns texts into glyphs word by word. A word is a blank, a Chinese character, an emoji, or the
// letters between those. The same ones come again and again, so each is shaped only once.
class TextShaper {
 public:
  TextShaper();

  struct Style {
    bool bold = false;
    bool is_right_to_left = false;  // its glyphs come from the left to the right nevertheless
  };
  // Takes the next word off the text. The result is valid until the next call.
  const ShapedWord& ShapeNextWord(std::u32string_view* text, Style style);

 private:
  struct Hash : std::hash<std::u32string_view> {
    using is_transparent = void;
  };
  using Words = std::unordered_map<std::u32string, ShapedWord, Hash, std::equal_to<>>;

  ShapedWord ShapeWord(std::u32string_view word, Style style);
  FontFace* ChooseFace(std::u32string_view word, size_t index, FontFace* previous, bool bold);
  void ShapePiece(std::u32string_view piece, FontFace* face, bool is_right_to_left,
                  ShapedWord* word);

  FontSet fonts_;
  std::unique_ptr<hb_buffer_t, FreeWith<hb_buffer_destroy>> buffer_;
  std::array<Words, 4> words_;  // of each style
};

}  // namespace quorli
