/*
 * Draws a picture that is asked for anew at each drawing into a panel, with the panel's former
 * bitmap as its shape and as the substitute.
 */
#include "app/core/picture_panel.h"

#include <utility>

#include "app/core/drawing.h"
#include "kit/ui/controls/panel.h"

namespace quorli {

void ShowPictureOn(KW_BitPanel& panel, std::function<Bitmap*()> get_picture) {
  Bitmap* const shape = std::exchange(panel.glyph().bitmap, nullptr);
  panel.on_after_draw = [&panel, shape, get_picture = std::move(get_picture)] {
    if (DrawBitmapInRect(panel.bounds(), get_picture(), shape, panel.opacity(), Fit::kFill)) return;
    DrawBitmapInRect(panel.bounds(), shape, nullptr, panel.opacity(), Fit::kFill);
  };
}

}  // namespace quorli
