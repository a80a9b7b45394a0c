/*
 * Turns pointer, wheel and key events on a chart into calls on its viewport and into a cross-hair
 * position. Presses, moves and releases run through a small state, drag_, which starts undecided
 * and becomes a pan, a pinch or nothing. The cross-hair has its own path: whatever moves it ends
 * in SetCross, which updates the lock button and tells the owner. While it is shown no new drag
 * begins, so the two don't compete for the pointer.
 */
#include "app/screens/stock/chart/chart_gestures.h"

#include <algorithm>
#include <cmath>

#include "app/core/screen/custom_ui.h"
#include "app/stock/market_time.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

bool Contains(const std::vector<const KW_Control*>& controls, const KW_Control* control) {
  return std::ranges::find(controls, control) != controls.end();
}

}  // namespace

// The handlers keep a pointer to this object, so it must stay in place for as long as the screen
// and its controls can call them.
ChartGestures::ChartGestures(CustomUI& screen, KW_Control& chart, ChartViewport* viewport)
    : screen_(screen),
      chart_(chart),
      lock_button_(*screen.Require<KW_Button>("LockButton")),
      viewport_(viewport) {
  AddPanel(chart);
  lock_button_.on_click = [this] { ToggleCross((chart_.left() + chart_.right()) / 2); };
  lock_button_.on_key_down = [this](KeyCode key) { return MoveCross(key); };
  screen.Handle<Point>(UIEventId::kContextMenuRequested, [this](Point point) {
    if (IsOnPanel(point)) ToggleCross(point.x);
    return IsOnPanel(point);
  });
  // OnMove and OnWheel use the viewport without a check, which holds because their handlers are
  // registered only past this point.
  if (!viewport) return;

  using enum UIEventId;
  for (const UIEventId id : {kPointerPressed, kPointerMoved, kPointerReleased}) {
    screen.Handle(id, [=, this](const UIEvent& event) {
      const Point* const point = event.Data<Point>();
      const auto pointer = static_cast<size_t>(event.value);
      // Only two pointers are tracked; a third finger is ignored.
      if (!point || pointer >= pointers_.size()) return false;
      if (id == kPointerPressed) OnPress(pointer, *point);
      if (id == kPointerReleased) EndDrag();
      return id == kPointerMoved && OnMove(pointer, *point);
    });
  }
  screen.Handle(kWheelTurned, [this](const UIEvent& event) {
    const Point* const point = event.Data<Point>();
    return point && OnWheel(*point, static_cast<int>(event.value));
  });
  screen.WhenHidden([this] { EndDrag(); });
}

void ChartGestures::AddPanel(KW_Control& panel, Panel kind) {
  panels_.push_back(&panel);
  if (kind == Panel::kScrolling) scrolling_panels_.push_back(&panel);
  panel.on_double_click = [this, &panel](MouseButton, int x, int) {
    ToggleCross(panel.left() + x);
  };
  // Wraps the handler that the panel already has, so that one must be set before the panel is
  // added. Its answer is passed on, and the cross-hair never claims the move.
  panel.on_mouse_move = [this, &panel, scroll = panel.on_mouse_move](int x, int y) {
    if (cross_x_) SetCross(ToChart(panel.left() + x));
    return scroll && scroll(x, y);
  };
}

bool ChartGestures::IsOnPanel(Point point) const {
  return Contains(panels_, screen_.manager().desktop().ControlAt(point.x, point.y));
}

// With the chart's left edge at 50 and a width of 300, 200 gives 150, 20 gives 0 and 400 gives
// 300.
float ChartGestures::ToChart(int x) const {
  return static_cast<float>(std::clamp(x - chart_.left(), 0, chart_.width()));
}

void ChartGestures::SetCross(std::optional<float> x) {
  cross_x_ = x;
  lock_button_.SetDown(x.has_value());
  // Called without a check, so the owner has to set it before the cross-hair can change.
  on_cross_changed(x);
}

void ChartGestures::ToggleCross(int x) {
  SetCross(cross_x_ ? std::nullopt : std::optional(ToChart(x)));
}

bool ChartGestures::MoveCross(KeyCode key) {
  if (!cross_x_ || (key != KeyCode::kLeft && key != KeyCode::kRight)) return false;
  const auto width = static_cast<float>(chart_.width());
  const float row = viewport_ ? viewport_->bar_width() : 60 * width / kTradingSeconds;  // a minute
  const float next = *cross_x_ + (key == KeyCode::kLeft ? -row : row);
  // At the edge the chart moves instead of the line. With bars 10 wide and the cross-hair at 5,
  // the left key asks for -5; the line stays at 5 and the viewport pans by 10.
  const float x = std::clamp(next, row / 2, width - row / 2);
  if (viewport_) viewport_->PanBy(x - next);
  SetCross(x);
  return true;
}

void ChartGestures::OnPress(size_t pointer, Point point) {
  // A second finger counts only while the first one's drag is alive. Once that has been left to a
  // scrolling panel, no pinch can start.
  if (cross_x_ || !IsOnPanel(point) || (pointer > 0 && drag_ == Drag::kNone)) return;
  pointers_[pointer] = point;
  drag_ = pointer == 0 ? Drag::kUndecided : Drag::kPinch;
}

bool ChartGestures::OnMove(size_t pointer, Point point) {
  // Until the drag is decided the stored point stays where the press was, so small moves add up to
  // the slop, and the first pan covers the whole distance.
  const Point step = point - pointers_[pointer];
  if (drag_ == Drag::kUndecided && pointer == 0 &&
      std::max(std::abs(step.x), std::abs(step.y)) > TapSlop()) {
    const KW_Control* const pressed =
        screen_.manager().desktop().ControlAt(pointers_[0].x, pointers_[0].y);
    const bool scrolls =
        Contains(scrolling_panels_, pressed) && std::abs(step.y) > std::abs(step.x);
    drag_ = scrolls ? Drag::kNone : Drag::kPan;
  }
  if (drag_ != Drag::kPinch && (drag_ != Drag::kPan || pointer != 0)) return false;

  // Keeps the screen's scroller from following the same drag.
  screen_.GetScrollCtrl().SetLocked(true);
  // Taken before the point is replaced, to compare old with new: fingers going from 100 to 120
  // apart turn bars of 10 into 12.
  const float distance = GetFingerDistance();
  pointers_[pointer] = point;
  if (drag_ == Drag::kPan) {
    viewport_->PanBy(static_cast<float>(step.x));
  } else {
    viewport_->ZoomTo(viewport_->bar_width() * GetFingerDistance() / distance,
                      ToChart((pointers_[0].x + pointers_[1].x) / 2));
  }
  return true;
}

void ChartGestures::EndDrag() {
  drag_ = Drag::kNone;
  // Released while it is still locked, the scroller doesn't catch up with the pointer.
  UI_ScrollCtrl& scroll = screen_.GetScrollCtrl();
  if (scroll.IsLocked()) scroll.TouchUp(0, 0);
  scroll.SetLocked(false);
}

float ChartGestures::GetFingerDistance() const {
  const Point between = pointers_[1] - pointers_[0];
  // At least 1, because OnMove divides by it and both fingers may report the same point.
  return std::max(static_cast<float>(std::hypot(between.x, between.y)), 1.0f);
}

bool ChartGestures::OnWheel(Point point, int delta) {
  constexpr float kNotch = 120, kZoomOfNotch = 1.2f;
  const KW_Control* const panel = screen_.manager().desktop().ControlAt(point.x, point.y);
  if (!Contains(panels_, panel) || Contains(scrolling_panels_, panel)) return false;
  // A power makes notches multiply: 120 zooms by 1.2, 240 by 1.44, and -120 undoes the first.
  const float zoom = std::pow(kZoomOfNotch, static_cast<float>(delta) / kNotch);
  viewport_->ZoomTo(viewport_->bar_width() * zoom, ToChart(point.x));
  if (cross_x_) SetCross(ToChart(point.x));
  return true;
}

}  // namespace quorli
