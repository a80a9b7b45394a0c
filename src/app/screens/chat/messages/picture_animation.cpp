/*
 * Moves a picture's animation on by the time that has passed, loading the image on the first step;
 * one that doesn't load or lasts no time counts as still.
 */
#include "app/screens/chat/messages/picture_animation.h"

#include "app/core/redraw.h"
#include "kit/graphics/animated_image.h"

namespace quorli {

void PictureAnimation::Advance(const Bitmap& picture, float seconds) {
  if (is_still_ || plays_left_ == 0) return;
  if (!image_) image_ = LoadAnimatedImage(picture.path());
  is_still_ = !image_ || image_->total_seconds() <= 0;
  if (is_still_) return Release();
  AppRequestRedraw();
  time_ += seconds;
  if (time_ <= image_->total_seconds()) return;
  time_ = 0;
  // A negative count is left alone, so the animation repeats without end.
  if (plays_left_ > 0) --plays_left_;
}

bool PictureAnimation::Restart() {
  if (plays_left_ != 0) return false;
  plays_left_ = plays_;
  return true;
}

Bitmap* PictureAnimation::GetFrame() const {
  return IsRunning() ? image_->GetFrameAt(time_) : nullptr;
}

}  // namespace quorli
