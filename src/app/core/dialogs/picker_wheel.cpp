/*
 * Keeps the wheel's position as pixels in a looping scrollbar and reads the value off it as the
 * nearest row. Drags move the bar through the scroll controller, while taps, wheel steps and keys
 * call Turn, which starts a glide to a target. Update has to run regularly, since it advances the
 * motion and takes a wheel that has slowed down to a value.
 */
#include "app/core/dialogs/picker_wheel.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "kit/ui/control.h"
#include "kit/ui/look.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

// Odd, so that one row is in the middle with two on either side.
constexpr int kRows = 5;
constexpr float kFriction = 4;
// Rows a second: what glides more slowly is taken to the nearest value.
constexpr float kSlowest = 3;
constexpr float kTurnSpeed = 10;
constexpr float kFading = 0.35f;  // of the values from row to row

}  // namespace

PickerWheel::PickerWheel(KW_Control& control, int count, const KW_Font& font,
                         std::function<std::string(int)> get_text)
    : control_(control), count_(count), font_(font), get_text_(std::move(get_text)) {
  // The handlers below keep this object's address, so it must not move, and must live as long as
  // the control can call them.
  ctrl_.SetLoop(true);
  ctrl_.SetFriction(kFriction);
  ctrl_.Attach(&bar_);
  control.SetFocusable(true);
  control.on_after_draw = [this] { Draw(); };
  control.on_mouse_down = [this](MouseButton, int x, int y) {
    control_.SetFocus();
    ctrl_.TouchDown(x, y);
    return true;
  };
  control.on_mouse_move = [this](int x, int y) {
    ctrl_.TouchMove(x, y);
    return ctrl_.IsPressed();
  };
  control.on_mouse_up = [this](MouseButton, int x, int y) { Release(x, y); };
  control.on_mouse_wheel = [this](int steps) {
    Turn(steps > 0 ? -1 : 1);
    return true;
  };
  control.on_key_down = [this](KeyCode key) {
    if (key != KeyCode::kUp && key != KeyCode::kDown) return on_other_key && on_other_key(key);
    Turn(key == KeyCode::kUp ? -1 : 1);
    return true;
  };
}

int PickerWheel::GetRowHeight() const { return control_.height() / kRows; }

// The remainder of a negative number is negative in C++: with 12 values, -1 stays -1, and adding
// 12 makes it 11.
int PickerWheel::Wrap(int value) const { return (value % count_ + count_) % count_; }

int PickerWheel::value() const {
  const auto row = static_cast<float>(GetRowHeight());
  // Rounding can reach the count, which wraps: with 12 rows of 40 pixels, 470 gives 12 and so 0.
  return Wrap(static_cast<int>(std::lround(static_cast<float>(bar_.value()) / row)));
}

void PickerWheel::SetValue(int value) {
  // The range depends on the control's height. This must run before the first turn, which divides
  // by the maximum, and again when the height changes.
  bar_.SetRange(0, count_ * GetRowHeight());
  bar_.SetValue(value * GetRowHeight());
  ctrl_.Attach(&bar_);
}

void PickerWheel::Turn(int steps) {
  // Moving at speed 0 means gliding to a target. New steps then count from that target, or quick
  // key presses would count from the row just passing.
  const bool has_target = ctrl_.IsMoving() && ctrl_.speed() == 0;
  target_ = Wrap((has_target ? target_ : value()) + steps);
  // The short way round.
  const int place = target_ * GetRowHeight();
  // With 12 rows of 40 pixels, a step from 440 leads to place 0. -440 / 480 rounds to -1, so the
  // bar is first moved to -40 and glides one row instead of eleven back.
  const auto rounds =
      std::lround(static_cast<float>(place - bar_.value()) / static_cast<float>(bar_.max()));
  bar_.Pull(bar_.value() + static_cast<int>(rounds) * bar_.max());
  ctrl_.ScrollTo(place, kTurnSpeed * static_cast<float>(GetRowHeight()));
}

// A tap brings the value under it to the middle.
void PickerWheel::Release(int x, int y) {
  ctrl_.TouchUp(x, y);
  // With rows of 40 pixels, a tap at y 10 gives 0 - 2, two values back, and one at y 90 gives 0.
  if (ctrl_.travelled() <= TapSlop()) Turn(y / GetRowHeight() - kRows / 2);
}

void PickerWheel::Update(float seconds) {
  ctrl_.Update(seconds);
  const float speed = std::abs(ctrl_.speed());
  const bool is_slow = speed < kSlowest * static_cast<float>(GetRowHeight());
  const bool rests = !ctrl_.IsMoving() && bar_.value() == value() * GetRowHeight();
  const bool has_target = ctrl_.IsMoving() && speed == 0;
  // Without the tests for rest and target, a new glide would start at each update.
  if (!ctrl_.IsPressed() && is_slow && !rests && !has_target) Turn(0);
}

void PickerWheel::Draw() {
  Canvas& canvas = control_.canvas();
  const int row = GetRowHeight();
  // Begins a row early and ends late, because a wheel between two values shows parts of more rows.
  const int above = bar_.value() / row - kRows / 2 - 1;
  for (int i = above; i <= above + kRows + 2; ++i) {
    const int distance = i * row - bar_.value();
    const float far = static_cast<float>(std::abs(distance)) / static_cast<float>(row);
    KW_Font font = font_;
    if (control_.focused() && far < 0.5f) font.color = look::kPrimary;
    // One row from the middle keeps 0.65 of the opacity, two keep 0.3, and three would fall below
    // 0.
    font.color.a *= std::max(1 - kFading * far, 0.0f);
    canvas.SetFont(font);
    canvas.MoveTo(control_.width() / 2, control_.height() / 2 + distance);
    canvas.TextOut(get_text_(Wrap(i)));
  }
}

}  // namespace quorli
