/*
 * Runs an animated picture for a number of plays. Advance loads the image when there is none and
 * takes one off plays_left_ when the image's own count of finished plays has changed; at zero it
 * does nothing until Restart.
 */
#include "app/screens/stickers/picture_animation.h"

#include "app/core/redraw.h"
#include "kit/graphics/animated_image.h"

namespace quorli {

void PictureAnimation::Advance(const Bitmap& picture) {
  if (is_still_ || plays_left_ == 0) return;
  if (!image_) {
    image_ = LoadAnimatedImage(picture.path());
    // A file that can't be loaded counts as still, so it isn't tried again at each Advance.
    is_still_ = !image_ || !image_->IsMoving();
    if (is_still_) return Release();
    finished_plays_ = image_->finished_plays();
  }
  AppRequestMotion();
  if (finished_plays_ == image_->finished_plays()) return;
  finished_plays_ = image_->finished_plays();
  // kForever is -1, so it is never counted down to zero.
  if (plays_left_ > 0) --plays_left_;
}

bool PictureAnimation::Restart() {
  if (plays_left_ != 0) return false;
  plays_left_ = plays_;
  // Taken anew, so that plays finished earlier aren't charged to the new run.
  if (image_) finished_plays_ = image_->finished_plays();
  return true;
}

Bitmap* PictureAnimation::GetFrame() const {
  return IsRunning() ? image_->GetFrame(GetMotionTime()) : nullptr;
}

}  // namespace quorli
