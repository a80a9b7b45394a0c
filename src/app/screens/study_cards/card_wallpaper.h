#pragma once

#include <cstdint>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"

namespace quorli {

class Bitmap;

// The picture and the colours of a study card. An unknown id gives a plain card.
struct CardWallpaper {
  explicit CardWallpaper(int32_t id = 0);

  // The picture lies across the top of the card.
  int GetPictureHeight(int card_width) const;
  void DrawPicture(const Rect& card, float opacity) const;

  int32_t id;
  Bitmap* picture = nullptr;
  Color text_color;
  Color background;
};

}  // namespace quorli
