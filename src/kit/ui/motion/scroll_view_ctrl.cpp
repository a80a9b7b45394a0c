/*
 * Moves a content rectangle inside a view by two separate axes, whose positions are its left and
 * top edges. Reset derives the ranges from both rectangles, so either setter starts afresh. A
 * press and its moves drag one axis; Update measures the speed or glides on both, and PlaceContent
 * rounds the positions into the rectangle while the axes keep the fractions.
 */
#include "kit/ui/motion/scroll_view_ctrl.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace quorli {
namespace {

// The first pixels of a drag say little about its direction.
constexpr int kDirectionSlop = 3;

}  // namespace

void UI_ScrollViewCtrl::SetViewRect(const Rect& view) {
  view_ = view;
  Reset();
}

void UI_ScrollViewCtrl::SetContentRect(const Rect& content) {
  content_ = content;
  Reset();
}

void UI_ScrollViewCtrl::Reset() {
  x_.min = view_.left;
  // A view from 0 to 800 and a content 300 wide give a range from 0 to 500. Content wider than the
  // view gets an empty range at the left edge.
  x_.max = std::max(view_.left, view_.right - content_.width());
  x_.SetPosition(static_cast<float>(content_.left));
  x_.Stop();
  y_.min = view_.top;
  y_.max = std::max(view_.top, view_.bottom - content_.height());
  y_.SetPosition(static_cast<float>(content_.top));
  y_.Stop();
  travelled_ = 0;
}

void UI_ScrollViewCtrl::PlaceContent() {
  content_ =
      Rect::At(static_cast<int>(std::lround(x_.position())),
               static_cast<int>(std::lround(y_.position())), content_.width(), content_.height());
}

void UI_ScrollViewCtrl::MoveContent(int dx, int dy) {
  x_.SetPosition(x_.position() + static_cast<float>(dx));
  y_.SetPosition(y_.position() + static_cast<float>(dy));
  PlaceContent();
}

bool UI_ScrollViewCtrl::CoversView() const {
  return content_.width() >= view_.width() && content_.height() >= view_.height();
}

void UI_ScrollViewCtrl::SetFriction(float friction) {
  for (ScrollAxis* axis : {&x_, &y_}) {
    axis->friction = friction;
    axis->far_pull = 4 / friction;
  }
}

void UI_ScrollViewCtrl::SetBounce(int x, int y) {
  x_.bounce = static_cast<float>(x);
  y_.bounce = static_cast<float>(y);
}

void UI_ScrollViewCtrl::SetElastic(bool x, bool y) {
  x_.elastic = x;
  y_.elastic = y;
}

void UI_ScrollViewCtrl::TouchDown(int x, int y) {
  pressed_ = true;
  direction_ = Direction::kUndecided;
  press_point_ = pointer_ = {x, y};
  travelled_ = 0;
  x_.Stop();
  y_.Stop();
}

void UI_ScrollViewCtrl::TouchMove(int x, int y) {
  if (!pressed_) return;
  const Point way = Point{x, y} - press_point_;
  const Point distance{std::abs(way.x), std::abs(way.y)};
  if (direction_ == Direction::kUndecided) {
    // Until the direction is known pointer_ stays at the press, so no way is lost: 2 pixels do
    // nothing, and at 4 the first step is all 4. Equal ways count as vertical.
    if (std::max(distance.x, distance.y) < kDirectionSlop) return;
    direction_ = distance.x > distance.y ? Direction::kX : Direction::kY;
  }
  const Point step = Point{x, y} - pointer_;
  pointer_ = {x, y};
  if (direction_ == Direction::kX) {
    travelled_ = std::max(travelled_, distance.x);
    x_.Drag(static_cast<float>(-step.x));
  } else {
    travelled_ = std::max(travelled_, distance.y);
    y_.Drag(static_cast<float>(-step.y));
  }
  PlaceContent();
}

void UI_ScrollViewCtrl::TouchUp(int x, int y) {
  TouchMove(x, y);
  pressed_ = false;
}

void UI_ScrollViewCtrl::Update(float seconds) {
  for (ScrollAxis* axis : {&x_, &y_}) {
    if (pressed_ || axis->IsDragged()) {
      axis->MeasureSpeed(seconds);
    } else {
      axis->Glide(seconds);
    }
  }
  PlaceContent();
}

Point UI_ScrollViewCtrl::GetOvershoot() const {
  return {static_cast<int>(std::lround(x_.GetOvershoot())),
          static_cast<int>(std::lround(y_.GetOvershoot()))};
}

bool UI_ScrollViewCtrl::IsPulledFar(const ScrollAxis& axis) {
  const float far = axis.elastic ? 0.6f * axis.bounce : axis.bounce;
  // Without the first test an axis with a bounce of 0 would count as pulled far even at rest. A
  // bounce of 100 asks for 60 pixels if the axis is elastic, otherwise for 100.
  return far > 0 && std::abs(axis.GetOvershoot()) >= far;
}

}  // namespace quorli
