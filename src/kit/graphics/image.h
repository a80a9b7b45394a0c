#pragma once

#include "kit/graphics/color.h"

namespace quorli {

class Bitmap;

enum class Flip { kNone, kHorizontal, kVertical };

// A picture as a control shows it: a part of a bitmap, tinted, flipped and turned.
struct KW_Image {
  struct UV {
    float x = 0;
    float y = 0;
    float width = 1;
    float height = 1;
    friend bool operator==(const UV&, const UV&) = default;
  };

  UV uv;                     // fractions of the bitmap, from its top left
  Bitmap* bitmap = nullptr;  // owned by the BitmapCache
  bool stretch = false;      // fills the control instead of keeping the bitmap's size
  bool brightness = false;   // adds its light to what lies below
  Color color{1, 1, 1, 1};
  Flip flip = Flip::kNone;
  float rotation = 0;  // degrees about the middle
  // When above 0 and stretched: pixels of the bitmap at each corner that keep their size, so that a
  // rounded plate may grow with its control.
  int corner = 0;

  friend bool operator==(const KW_Image&, const KW_Image&) = default;
};

}  // namespace quorli
