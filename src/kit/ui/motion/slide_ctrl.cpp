#include "kit/ui/motion/slide_ctrl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kit/ui/screen/ui.h"

namespace quorli {
namespace {

// A frame that comes late doesn't make the screen jump.
constexpr float kLongestStep = 0.05f;
// Pixels a second. Whatever speeds are set, a slide comes to its end.
constexpr float kSlowestSpeed = 20;

}  // namespace

void UI_SlideCtrl::SetSpeed(float start, float end) {
  start_speed_ = start;
  end_speed_ = end;
}

void UI_SlideCtrl::Start(Point from, Point to) {
  from_ = from;
  to_ = to;
  const Point way = to - from;
  distance_ = std::hypot(static_cast<float>(way.x), static_cast<float>(way.y));
  travelled_ = 0;
  running_ = first_frame_ = true;
  screen_.SetPosition(from.x, from.y);
}

void UI_SlideCtrl::SlideTo(Point to) { Start(screen_.GetPosition(), to); }

void UI_SlideCtrl::SlideX(int from, int to) {
  const int y = screen_.GetPosition().y;
  Start({from, y}, {to, y});
}

void UI_SlideCtrl::SlideY(int from, int to) {
  const int x = screen_.GetPosition().x;
  Start({x, from}, {x, to});
}

void UI_SlideCtrl::SlideToX(int to) { SlideX(screen_.GetPosition().x, to); }

void UI_SlideCtrl::SlideToY(int to) { SlideY(screen_.GetPosition().y, to); }

void UI_SlideCtrl::Finish() {
  if (!running_) return;
  running_ = false;
  travelled_ = distance_;
  screen_.SetPosition(to_.x, to_.y);
  if (hide_on_finish_) screen_.SetVisible(false);
}

float UI_SlideCtrl::GetProgress() const { return distance_ > 0 ? travelled_ / distance_ : 0; }

float UI_SlideCtrl::GetSpeedAt(float travelled) const {
  const float progress = travelled / distance_;
  const float speed = start_speed_ + (end_speed_ - start_speed_) * progress * progress;
  return std::max(speed, kSlowestSpeed);
}

void UI_SlideCtrl::Update(float seconds) {
  if (!running_) return;
  seconds = std::exchange(first_frame_, false) ? 0 : std::min(seconds, kLongestStep);
  if (distance_ > 0) {
    // The speed in the middle of the step, so that the way is the same at any frame rate.
    const float middle = travelled_ + GetSpeedAt(travelled_) * seconds / 2;
    travelled_ += GetSpeedAt(std::min(middle, distance_)) * seconds;
  }
  if (travelled_ >= distance_) return Finish();
  const float progress = GetProgress();
  const auto between = [progress](int from, int to) {
    return from + static_cast<int>(std::lround(static_cast<float>(to - from) * progress));
  };
  screen_.SetPosition(between(from_.x, to_.x), between(from_.y, to_.y));
}

}  // namespace quorli
