/*
 * Draws a document's photo on its panel, a newly picked one ahead of the stored one, and when
 * forgotten drops both, along with the stored one's remote copy.
 */
#include "app/screens/payee/payee_photo.h"

#include "app/core/drawing.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/control.h"

namespace quorli {

void PayeePhoto::Bind(KW_Control& panel) {
  panel.on_after_draw = [this, &panel] {
    Bitmap* const picture = IsSet() ? bitmap() : stored_ ? stored_->bitmap : nullptr;
    if (picture)
      DrawRoundImage(panel.bounds(), 0, picture, {1, 1, 1, panel.opacity()}, kCardCorner);
  };
}

void PayeePhoto::Forget() {
  Clear();
  if (!stored_) return;
  stored_->ReleaseImage();
  RemoveRemoteImage(stored_->image_path);
}

}  // namespace quorli
