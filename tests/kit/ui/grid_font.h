#pragma once

#include <optional>
#include <string_view>

#include "kit/base/text_convert.h"
#include "kit/graphics/text/shape_font.h"

namespace quorli {

// Chinese characters and emoji are squares of the font's size, and letters half as wide. Counts how
// often it was asked.
class GridFont : public ShapeFont {
 public:
  Size TextExtent(std::string_view text, const TextStyle& style) override {
    ++measured;
    int halves = 0;
    while (!text.empty()) {
      const size_t length = CharLengthAt(text, 0);
      halves += length > 1 ? 2 : 1;
      text.remove_prefix(length);
    }
    return {halves * style.size / 2, style.size};
  }
  bool UsesBakedColors(std::string_view, const TextStyle&) override { return false; }
  std::optional<PixelBuffer> Render(std::string_view, const TextStyle&) override { return {}; }

  int measured = 0;
};

}  // namespace quorli
