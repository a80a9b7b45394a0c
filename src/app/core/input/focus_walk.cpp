#include "app/core/input/focus_walk.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <tuple>

#include "app/core/drawing.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/look.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

bool IsField(const KW_Control* control) {
  return dynamic_cast<const KW_EditBase*>(control) != nullptr;
}

Point GetMiddle(const KW_Control& control) {
  return {(control.left() + control.right()) / 2, (control.top() + control.bottom()) / 2};
}

// In the order in which people read.
bool IsBehind(const KW_Control& control, const KW_Control& other) {
  const int y = GetMiddle(control).y;
  return y > other.bottom() || (y >= other.top() && control.left() >= other.right());
}

bool IsArrow(KeyCode key) {
  return key == KeyCode::kUp || key == KeyCode::kDown || key == KeyCode::kPageUp ||
         key == KeyCode::kPageDown;
}

}  // namespace

bool FocusWalk::OnKeyDown(KeyCode key) {
  if (key == KeyCode::kShift) is_shift_down_ = true;
  if (key == KeyCode::kTab) {
    Go(/*back=*/is_shift_down_);
    return true;
  }
  const KW_Control* const focus = manager_.desktop().focus();
  if (IsArrow(key) && (!focus || !focus->focusable())) EnterList();
  return false;
}

void FocusWalk::OnPointer(const KW_Control* pressed) {
  shows_focus_ = false;
  pressed_ = pressed;
}

void FocusWalk::OnKeyUp(KeyCode key) {
  if (key == KeyCode::kShift) is_shift_down_ = false;
}

// A field may lie below the window's end, since its screen scrolls to it. All else has to be in
// view, and not covered.
std::vector<KW_Control*> FocusWalk::FindStops() const {
  std::vector<KW_Control*> stops;
  for (const UI* screen : manager_.screens()) {
    if (!screen->IsVisible() || !screen->IsEnabled()) continue;
    for (const auto& object : screen->project().objects()) {
      KW_Control& control = object->control();
      if (!control.visible() || !control.enabled() || !control.pickable()) continue;
      const Point middle = GetMiddle(control);
      const bool is_in_sight = manager_.desktop().ControlAt(middle.x, middle.y) == &control;
      if (IsField(&control) || (is_in_sight && control.IsTabStop())) stops.push_back(&control);
    }
  }
  std::ranges::sort(stops, {}, [](const KW_Control* control) {
    return std::tuple(!IsField(control), GetMiddle(*control).y, control->left());
  });
  return stops;
}

void FocusWalk::Go(bool back) {
  std::vector<KW_Control*> stops = FindStops();
  if (stops.empty()) return;
  if (back) std::ranges::reverse(stops);
  const KW_Desktop& desktop = manager_.desktop();
  auto next = std::ranges::find(stops, desktop.focus());
  if (next != stops.end()) {
    ++next;
  } else if (desktop.ContainsControl(pressed_)) {
    // A click on a button gives it no focus.
    next = std::ranges::find_if(stops, [&](const KW_Control* stop) {
      return back ? IsBehind(*pressed_, *stop) : IsBehind(*stop, *pressed_);
    });
  }
  if (next == stops.end()) next = stops.begin();
  (*next)->SetFocus();
  shows_focus_ = true;
}

void FocusWalk::EnterList() {
  const std::vector<KW_Control*> stops = FindStops();
  const auto list = std::ranges::find_if(
      stops, [](const KW_Control* stop) { return stop->focusable() && !IsField(stop); });
  if (list != stops.end()) (*list)->SetFocus();
}

// A field has its caret.
void FocusWalk::Draw() const {
  const KW_Control* const focus = manager_.desktop().focus();
  if (!shows_focus_ || !focus || IsField(focus)) return;
  const int width = std::max(CornerSize(kSmallCorner) / 3, 2);
  for (int i = 0; i < width; ++i) {
    DrawRoundRectPolygon(focus->bounds().Inset(i), look::kAccent, Color{0, 0, 0, 0}, kButtonCorner);
  }
}

}  // namespace quorli
