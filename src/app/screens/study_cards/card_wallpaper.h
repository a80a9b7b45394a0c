#pragma once

#include <cstdint>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"

namespace quorli {

class Bitmap;

// The picture and the colours of a study card. An unknown id gives a plain card.
struct CardWallpaper {
  explicit CardWallpaper(int32_t id = 0);

  // Draws the picture across the top of the card.
  void DrawPicture(const Rect& card, float opacity) const;

  int32_t id;
  Bitmap* picture = nullptr;
  Color text_color;
  Color background;
};

}  // namespace quorli
