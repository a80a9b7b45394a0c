/*
 * Moves two dots along one orbit, half a round apart. The constructor fills the key frames, Start
 * sets the clock to zero, Update advances it, and Draw turns it into a size and a place for each
 * dot; before Start and after Stop both do nothing.
 */
#include "app/screens/talks/waiting_dots.h"

#include <cmath>
#include <numbers>

#include "app/core/draw_control.h"
#include "app/core/redraw.h"
#include "kit/ui/control.h"

namespace quorli {
namespace {

constexpr float kSecondsARound = 2;
constexpr float kHalfRound = kSecondsARound / 2;
// A dot grows as it passes in front, and shrinks behind.
constexpr float kScales[] = {1,        1.0134f, 1.05f, 1.1f, 1.05f,    1.0134f, 1,
                             0.97322f, 0.9f,    0.8f,  0.9f, 0.97322f, 1};

}  // namespace

WaitingDots::WaitingDots(KW_Control& first, KW_Control& second) : first_(first), second_(second) {
  for (size_t i = 0; i < std::size(kScales); ++i) {
    // Thirteen keys make twelve steps, so the last falls on 2 seconds and equals the first: the
    // loop closes without a jump.
    const float time = kSecondsARound * static_cast<float>(i) / (std::size(kScales) - 1);
    orbit_.SetKey(time, {kScales[i], -std::cos(std::numbers::pi_v<float> * time)});
  }
}

void WaitingDots::Start() {
  clock_ = 0;
  is_running_ = true;
}

void WaitingDots::Update(float seconds) {
  if (!is_running_) return;
  // The remainder is kept: 1.9 + 0.3 goes on at 0.2.
  clock_ = std::fmod(clock_ + seconds, kSecondsARound);
  AppRequestMotion();
}

void WaitingDots::Draw(Point center) const {
  if (!is_running_) return;
  // The dot in front is drawn last, to cover the other. At 0.5 the first has scale 1.1 and the
  // second, read at 1.5, has 0.8.
  const bool is_first_in_front = clock_ < kHalfRound;
  if (!is_first_in_front) DrawDot(first_, clock_, center);
  DrawDot(second_, std::fmod(clock_ + kHalfRound, kSecondsARound), center);
  if (is_first_in_front) DrawDot(first_, clock_, center);
}

void WaitingDots::DrawDot(KW_Control& dot, float time, Point center) const {
  const auto [scale, offset] = orbit_.ValueAt(time);
  const auto width = static_cast<float>(dot.width());
  const int size = static_cast<int>(scale * width);
  const int left = center.x + static_cast<int>(offset * width) - size / 2;
  DrawIn(dot, Rect::At(left, center.y - size / 2, size, size));
}

}  // namespace quorli
