/*
 * Turns pointer moves, wheel steps and frame times into the value of a scroll bar. The bar holds
 * whole pixels and the range, the axis the fractional position and the speed; ReadBar comes before
 * a step and WriteBar after it to keep the two in agreement. Touches drag the axis at once, while
 * Update measures the finger's speed or moves on by itself. There a hand on the bar comes first,
 * then the finger, the target and the glide.
 */
#include "kit/ui/motion/scroll_ctrl.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {

// --- The bar ---

void UI_ScrollCtrl::Attach(KW_Scrollbar* bar, Motion motion) {
  if (bar != bar_.get()) {
    LetGoOfBar();
    bar_ = bar;
    pressed_ = false;
    target_speed_ = 0;
  }
  if (!bar || motion == Motion::kStop) {
    axis_.Stop();
    if (!pressed_) travelled_ = 0;
  }
}

void UI_ScrollCtrl::LetGoOfBar() {
  if (bar_) bar_->SetValue(bar_->value());
}

// Others set the range and the value too; what they set holds.
void UI_ScrollCtrl::ReadBar() {
  axis_.min = bar_->min();
  axis_.max = bar_->max();
  // Only a real change from outside replaces the position. At 10.4 the bar stands at 10, so 10.4
  // stays; taking over the 10 would lose the fraction in each frame and could stall a slow glide.
  if (std::lround(axis_.position()) != bar_->value()) {
    axis_.SetPosition(static_cast<float>(bar_->value()));
  }
}

void UI_ScrollCtrl::WriteBar() { bar_->Pull(static_cast<int>(std::lround(axis_.position()))); }

void UI_ScrollCtrl::SetLocked(bool locked) {
  locked_ = locked;
  if (locked) axis_.Stop();
}

// --- The finger ---

void UI_ScrollCtrl::TouchDown(int x, int y) {
  if (locked_) return;
  pressed_ = true;
  press_point_ = pointer_ = {x, y};
  const int slop = 2 * TapSlop();
  travelled_ = std::abs(axis_.speed()) > static_cast<float>(slop) ? slop : 0;
  axis_.Stop();
  if (bar_ && show_bar_on_touch_ && bar_->HasRange()) bar_->Show();
}

void UI_ScrollCtrl::TouchMove(int x, int y) {
  if (!pressed_ || locked_) return;
  const Point way = Point{x, y} - pointer_;
  const Point whole_way = Point{x, y} - press_point_;
  pointer_ = {x, y};
  if (!bar_ || bar_->IsHeld()) return;
  const bool horizontal = bar_->IsHorizontal();
  const int distance = horizontal ? way.x : way.y;
  if (distance == 0) return;
  travelled_ = std::max(travelled_, std::abs(horizontal ? whole_way.x : whole_way.y));
  target_speed_ = 0;
  ReadBar();
  axis_.Drag(static_cast<float>(-distance));
  WriteBar();
}

void UI_ScrollCtrl::TouchUp(int x, int y) {
  TouchMove(x, y);
  pressed_ = false;
}

bool UI_ScrollCtrl::IsPulled() const {
  constexpr float kPart = 0.2f;
  return pressed_ && std::abs(axis_.GetOvershoot()) > kPart * axis_.bounce;
}

// --- By itself ---

void UI_ScrollCtrl::ScrollTo(int value, float speed) {
  if (!bar_ || locked_ || speed <= 0) return;
  target_ = value;
  target_speed_ = speed;
  is_wheels_target_ = false;
  // Update looks at the finger before the target, so both the drag and the press have to end here.
  axis_.Stop();
  pressed_ = false;
}

void UI_ScrollCtrl::ScrollBy(int distance) {
  constexpr float kSeconds = 0.12f;
  if (!bar_) return;
  if (show_bar_on_touch_ && bar_->HasRange()) bar_->Show();
  // A second step goes on from the target. With the bar at 100 on its way to 160, 60 more lead to
  // 220, range permitting, at 120 / 0.12 = 1000 pixels a second.
  const int from = target_speed_ > 0 ? target_ : bar_->value();
  const int to = std::clamp(from + distance, bar_->min(), std::max(bar_->min(), bar_->max()));
  ScrollTo(to, static_cast<float>(std::abs(to - bar_->value())) / kSeconds);
  is_wheels_target_ = true;
}

bool UI_ScrollCtrl::IsMoving() const {
  return bar_ && (target_speed_ > 0 || axis_.speed() != 0 || axis_.GetOvershoot() != 0);
}

bool UI_ScrollCtrl::IsMovedByUser() const {
  return bar_ && (bar_->IsHeld() || axis_.speed() != 0 || (target_speed_ > 0 && is_wheels_target_));
}

void UI_ScrollCtrl::Update(float seconds) {
  if (!bar_ || locked_) return;
  ReadBar();
  if (bar_->IsHeld()) {
    // The hand on the bar overrules all other motion.
    axis_.Stop();
    target_speed_ = 0;
    return;
  }
  // A finger can move and let go between two frames; IsDragged makes those last moves count for
  // the speed before the glide begins.
  if (pressed_ || axis_.IsDragged()) {
    axis_.MeasureSpeed(seconds);
    return;
  }
  if (target_speed_ > 0) {
    StepToTarget(seconds);
  } else {
    axis_.Glide(seconds);
  }
  WriteBar();
  // It also appears under the pointer, to be grabbed.
  if (!IsMoving() && show_bar_on_touch_) bar_->SetVisible(bar_->HasRange() && bar_->IsPointedAt());
}

void UI_ScrollCtrl::StepToTarget(float seconds) {
  // Clamped anew in each frame, since the range can change on the way.
  const auto target =
      static_cast<float>(std::clamp(target_, bar_->min(), std::max(bar_->min(), bar_->max())));
  const float way = target - axis_.position();
  const float step = target_speed_ * seconds;
  if (std::abs(way) <= step) {
    axis_.SetPosition(target);
    target_speed_ = 0;
  } else {
    axis_.SetPosition(axis_.position() + std::copysign(step, way));
  }
}

}  // namespace quorli
