#pragma once

#include "app/core/drawing.h"
#include "kit/ui/look.h"

namespace quorli {

// A white pie that fills a dark disc as an upload goes on.
inline void DrawUploadProgress(const Rect& place, int percent, Bitmap& disc, float opacity) {
  FillPie(place, 0, 360, disc, look::kDim.WithAlpha(look::kDim.a * opacity));
  FillPie(place.Inset(place.width() / 10), 0, static_cast<float>(percent) * 360 / 100, disc,
          look::kWhite.WithAlpha(opacity));
}

}  // namespace quorli
