/*
 * Moves one opacity towards a target by elapsed time and copies it to the controls of a screen
 * that aren't excluded.
 */
#include "kit/ui/motion/fade_ctrl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kit/ui/screen/ui.h"

namespace quorli {

void UI_FadeCtrl::Start(float from, float to) {
  to_ = to;
  running_ = first_frame_ = true;
  Apply(from);
  // With no way to go it ends here, without waiting for an update.
  if (from == to) Finish();
}

void UI_FadeCtrl::Finish() {
  if (!running_) return;
  running_ = false;
  Apply(hide_on_finish_ ? 1 : to_);
  if (hide_on_finish_) screen_.SetVisible(false);
}

void UI_FadeCtrl::Update(float seconds) {
  if (!running_) return;
  // The frame that started the fade may have taken long.
  if (std::exchange(first_frame_, false)) return;
  const float way = to_ - opacity_;
  const float step = speed_ * seconds;
  // At speed 2 a frame of 0.1 seconds moves 0.2; if less is left, the fade ends exactly on its
  // target.
  if (std::abs(way) <= step) {
    Finish();
  } else {
    Apply(opacity_ + std::copysign(step, way));
  }
}

void UI_FadeCtrl::Apply(float opacity) {
  opacity_ = opacity;
  for (const auto& object : screen_.project().objects()) {
    KW_Control& control = object->control();
    const bool is_excluded =
        std::find(excluded_.begin(), excluded_.end(), &control) != excluded_.end();
    if (!is_excluded) control.SetOpacity(std::clamp(opacity, 0.0f, 1.0f));
  }
}

}  // namespace quorli
