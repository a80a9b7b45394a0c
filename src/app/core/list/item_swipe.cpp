/*
 * Slides items to the left under the finger and lets them glide open or shut. A press notes where
 * the finger and the item stood, the moves settle the direction and then set the offset, and the
 * release picks the end to glide to. Update brings the entries of pulled_ towards their targets
 * and writes the offsets to the items. In a drag an offset runs from -width_, fully open, to 0.
 */
#include "app/core/list/item_swipe.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

// The time for the full width. At a width of 120 an item moves 800 pixels a second, so a half-open
// one needs half the time.
constexpr float kSecondsToOpen = 0.15f;

}  // namespace

ItemSwipe::Pulled* ItemSwipe::Find(const ListItem& item) {
  const auto found =
      std::ranges::find(pulled_, &item, [](const Pulled& p) { return p.item.get(); });
  return found == pulled_.end() ? nullptr : &*found;
}

// The reference holds until pulled_ next grows or shrinks, so callers use it at once.
ItemSwipe::Pulled& ItemSwipe::FindOrAdd(ListItem& item) {
  Pulled* const pulled = Find(item);
  return pulled ? *pulled : pulled_.emplace_back(RefPtr(&item));
}

// This only sets targets; the items move in the next calls of Update.
void ItemSwipe::CloseOthers(const ListItem& item) {
  for (Pulled& pulled : pulled_) {
    if (pulled.item != &item) pulled.target = 0;
  }
}

void ItemSwipe::PullOpen(ListItem& item, int width) {
  width_ = width;
  CloseOthers(item);
  FindOrAdd(item).target = static_cast<float>(-width);
}

void ItemSwipe::OnPress(ListItem& item, Point point, int width) {
  width_ = width;
  CloseOthers(item);
  pressed_.Assign(&item);
  press_point_ = point;
  // The pull counts from here, so an item that is already open doesn't jump when it is dragged
  // again.
  press_x_ = item.x;
  direction_ = Direction::kUndecided;
}

bool ItemSwipe::OnMove(Point point) {
  if (!pressed_) return false;
  const Point offset = point - press_point_;
  if (direction_ == Direction::kUndecided) {
    const int across = std::abs(offset.x);
    const int along = std::abs(offset.y);
    // A slanting drag is still horizontal while it is less than twice as tall as wide. With a slop
    // of 10, (20, 39) is horizontal and (20, 40) vertical. The decision holds until the next
    // press.
    if (across > TapSlop() && along < 2 * across) {
      direction_ = Direction::kHorizontal;
    } else if (along > TapSlop()) {
      direction_ = Direction::kVertical;
    }
  }
  if (direction_ != Direction::kHorizontal) return false;
  Pulled& pulled = FindOrAdd(*pressed_);
  // The target goes along, so that Update doesn't pull the item away from the finger.
  pulled.x = pulled.target = static_cast<float>(std::clamp(press_x_ + offset.x, -width_, 0));
  pressed_->x = static_cast<int>(pulled.x);
  return true;
}

void ItemSwipe::OnRelease() {
  Pulled* const pulled =
      pressed_ && direction_ == Direction::kHorizontal ? Find(*pressed_) : nullptr;
  // It opens only beyond the half: with a width of 100, -51 goes on to -100, and -50 returns to 0.
  if (pulled) pulled->target = 2 * pulled->x < static_cast<float>(-width_) ? -width_ : 0;
  pressed_ = nullptr;
}

void ItemSwipe::Open(ListItem& item, int x) {
  const auto place = static_cast<float>(x);
  pulled_.push_back({.item = RefPtr(&item), .x = place, .target = place});
  item.x = x;
}

bool ItemSwipe::Close(const ListItem& item) {
  Pulled* const pulled = Find(item);
  if (!pulled) return false;
  pulled->target = 0;
  return true;
}

void ItemSwipe::Update(float seconds) {
  const float step = static_cast<float>(width_) * seconds / kSecondsToOpen;
  for (Pulled& pulled : pulled_) {
    // The step is limited by what is left, so an item doesn't swing past its target.
    pulled.x += std::clamp(pulled.target - pulled.x, -step, step);
    pulled.item->x = static_cast<int>(std::lround(pulled.x));
  }
  std::erase_if(pulled_, [this](const Pulled& pulled) {
    // An item at rest and shut needs no entry, but the pressed one may yet be pulled out again.
    return pulled.x == 0 && pulled.target == 0 && pulled.item != pressed_;
  });
}

bool ItemSwipe::IsMoving() const {
  return std::ranges::any_of(pulled_, [](const Pulled& p) { return p.x != p.target; });
}

void ItemSwipe::Clear() {
  pulled_.clear();
  pressed_ = nullptr;
}

}  // namespace quorli
