/*
 * Keeps a position in fractions of a page and a whole page as its target. A drag moves the
 * position directly, while TurnBy and Release change only the target, and Update glides there.
 */
#include "app/core/list/sideways_pager.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "app/core/redraw.h"

namespace quorli {
namespace {

constexpr float kBounce = 0.2f;  // pages that can be pulled beyond an end

}  // namespace

void SidewaysPager::Reset(int count, bool loops) {
  count_ = count;
  loops_ = loops && count > 1;
  position_ = 0;
  target_ = 0;
  drag_.reset();
}

// In a loop the target may be negative, and % keeps the sign: of 5 pages, -1 gives (-1 + 5) % 5 =
// 4.
int SidewaysPager::page() const { return loops_ ? (target_ % count_ + count_) % count_ : target_; }

int SidewaysPager::GetOffset(int page) const {
  float pages = static_cast<float>(page) - position_;
  // Takes the shorter way round: with 5 pages and position 4, page 0 is at -4, which becomes 1, so
  // it lies one width to the right.
  if (loops_) pages = std::remainder(pages, static_cast<float>(count_));
  return static_cast<int>(std::lround(pages * static_cast<float>(width_)));
}

void SidewaysPager::TurnBy(int pages, float speed) {
  target_ += pages;
  // The inner max keeps the bounds in order when there are no pages.
  if (!loops_) target_ = std::clamp(target_, 0, std::max(count_ - 1, 0));
  speed_ = speed;
}

void SidewaysPager::Press(int x) { drag_ = Drag{x, position_}; }

void SidewaysPager::Move(int x) {
  if (!drag_ || count_ < 2) return;
  drag_->distance = drag_->start_x - x;
  const float pages = static_cast<float>(drag_->distance) / static_cast<float>(width_);
  position_ = drag_->start_position + std::clamp(pages, -1.0f, 1.0f);
  if (!loops_)
    position_ = std::clamp(position_, -kBounce, static_cast<float>(count_ - 1) + kBounce);
}

void SidewaysPager::Release() {
  if (!drag_) return;
  const bool is_swipe = std::abs(drag_->distance) >= width_ / 10;
  TurnBy(!is_swipe ? 0 : drag_->distance > 0 ? 1 : -1);
  drag_.reset();
}

void SidewaysPager::Update(float seconds) {
  const auto target = static_cast<float>(target_);
  if (drag_ || position_ == target) return;
  const float step = speed_ * seconds;
  // Within one step of the target this gives the target itself, so the comparison above ends the
  // motion.
  position_ = std::clamp(target, position_ - step, position_ + step);
  AppRequestRedraw();
}

}  // namespace quorli
