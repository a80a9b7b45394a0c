#include "kit/ui/motion/scroll_axis.h"

#include <algorithm>
#include <cmath>

namespace quorli {
namespace {

// Short steps of nearly the same length at any frame rate.
constexpr float kStep = 1 / 250.f;
// Half of a measured speed is forgotten in this time: who rests before letting go, lets go at rest.
constexpr float kSpeedHalfLife = 1 / 60.f;
// A glide that passes an end is braked hard.
constexpr float kOvershootFriction = 30;
constexpr float kSlowestSpeed = 1;

}  // namespace

float ScrollAxis::GetOvershoot() const {
  return position_ - std::clamp<float>(position_, min, std::max(min, max));
}

// --- Under the finger ---

// Where the finger takes the position. Beyond an end each further pixel counts less, and the bounce
// distance is never quite reached.
float ScrollAxis::Resist(float finger) const {
  const float inside = std::clamp<float>(finger, min, std::max(min, max));
  const float pull = finger - inside;
  if (pull == 0 || !elastic) return finger;
  if (bounce < 1) return inside;
  return inside + std::copysign(bounce * -std::expm1(-std::abs(pull) / bounce), pull);
}

// Where the finger has to be for that position.
float ScrollAxis::Unresist(float position) const {
  constexpr float kFarthest = 0.999f;
  const float inside = std::clamp<float>(position, min, std::max(min, max));
  const float overshoot = position - inside;
  if (overshoot == 0 || !elastic) return position;
  if (bounce < 1) return inside;
  const float part = std::min(std::abs(overshoot) / bounce, kFarthest);
  return inside + std::copysign(-bounce * std::log1p(-part), overshoot);
}

void ScrollAxis::Drag(float distance) {
  const float old = position_;
  position_ = loops ? position_ + distance : Resist(Unresist(position_) + distance);
  dragged_ += position_ - old;
  Wrap();
}

void ScrollAxis::MeasureSpeed(float seconds) {
  if (seconds <= 0) return;
  const float measured = dragged_ / seconds;
  speed_ = measured + (speed_ - measured) * std::exp2(-seconds / kSpeedHalfLife);
  dragged_ = 0;
}

// --- After the finger ---

void ScrollAxis::Glide(float seconds) {
  const int steps = static_cast<int>(std::ceil(seconds / kStep));
  for (int i = 0; i < steps && (speed_ != 0 || GetOvershoot() != 0); ++i) {
    GlideStep(seconds / static_cast<float>(steps));
  }
}

void ScrollAxis::GlideStep(float seconds) {
  const float overshoot = GetOvershoot();
  const float old_speed = speed_;
  speed_ *= std::exp(-(overshoot == 0 ? friction : kOvershootFriction) * seconds);
  // From beyond an end it comes back to that end and no further.
  if (std::abs(speed_) < kSlowestSpeed || speed_ * overshoot < 0) speed_ = 0;
  position_ += (old_speed + speed_) / 2 * seconds;
  Wrap();
  if (overshoot != 0 || bounce < 1) PullBack(seconds);
}

void ScrollAxis::PullBack(float seconds) {
  const float overshoot = GetOvershoot();
  if (overshoot == 0) return;
  const float end = position_ - overshoot;
  float distance = std::abs(overshoot);
  if (elastic && distance > bounce) {
    distance = bounce;
    speed_ = 0;
  }
  const float part = bounce < 1 ? 0 : distance / bounce;
  distance -= (far_pull * part * part + 1) * bounce * seconds;
  if (bounce < 1 || distance <= 0) distance = speed_ = 0;
  position_ = end + std::copysign(distance, overshoot);
}

void ScrollAxis::Wrap() {
  const float range = static_cast<float>(max - min);
  if (!loops || range <= 0 || GetOvershoot() == 0) return;
  position_ -= std::floor((position_ - static_cast<float>(min)) / range) * range;
}

}  // namespace quorli
