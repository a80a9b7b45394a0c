#include "app/core/input/focus_walk.h"

#include <algorithm>
#include <tuple>

#include "app/core/drawing.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/scrollbar.h"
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

// Whether the screen has to scroll to the control.
bool IsBeyondPage(const KW_Control& control, const UI& screen) {
  const auto* const bar = screen.project().Find<KW_Scrollbar>("ScrollBar");
  return bar && bar->HasRange() && !MainFrameUI::GetPageRect().Contains(GetMiddle(control));
}

// In the order in which people read.
bool IsBehind(const KW_Control& control, const KW_Control& other) {
  const int y = GetMiddle(control).y;
  return y > other.bottom() || (y >= other.top() && control.left() >= other.right());
}

bool IsButton(const KW_Control* control) {
  return dynamic_cast<const KW_Button*>(control) || dynamic_cast<const KW_CheckBox*>(control);
}

bool IsArrow(KeyCode key) {
  return key == KeyCode::kUp || key == KeyCode::kDown || key == KeyCode::kPageUp ||
         key == KeyCode::kPageDown;
}

}  // namespace

bool FocusWalk::OnKeyDown(KeyCode key) {
  if (key == KeyCode::kShift) is_shift_down_ = true;
  if (key == KeyCode::kEnter) shows_focus_ = true;  // in the question that it may lead to
  const KW_Control* const focus = manager_.desktop().focus();
  const bool is_sideways = key == KeyCode::kLeft || key == KeyCode::kRight;
  if (key == KeyCode::kTab || (is_sideways && IsButton(focus))) {
    const bool back = key == KeyCode::kLeft || (key == KeyCode::kTab && is_shift_down_);
    // The rows of a table are walked through by the table.
    const bool is_offered = is_sideways || !back;
    const bool is_used = is_offered && focus && focus->on_key_down && focus->on_key_down(key);
    if (!is_used) Go(back);
    return true;
  }
  if (IsArrow(key) && (!focus || (!focus->focusable() && !focus->on_key_down))) EnterList();
  return false;
}

void FocusWalk::OnPointer(const KW_Control* pressed) {
  shows_focus_ = false;
  pressed_ = pressed;
}

void FocusWalk::OnKeyUp(KeyCode key) {
  if (key == KeyCode::kShift) is_shift_down_ = false;
}

// What isn't a field must not be covered.
std::vector<KW_Control*> FocusWalk::FindStops() const {
  std::vector<KW_Control*> stops;
  for (const UI* screen : manager_.screens()) {
    if (!screen->IsVisible() || !screen->IsEnabled()) continue;
    for (const auto& object : screen->project().objects()) {
      KW_Control& control = object->control();
      if (!control.visible() || !control.enabled()) continue;
      const Point middle = GetMiddle(control);
      const KW_Control* const hit = manager_.desktop().ControlAt(middle.x, middle.y);
      // A field that isn't written in may leave its presses to its plate.
      const bool has_plate = IsField(&control) && hit && hit->project() == control.project();
      if (!control.pickable() && !has_plate) continue;
      const bool is_in_reach = hit == &control || IsBeyondPage(control, *screen);
      if (IsField(&control) || (is_in_reach && control.IsTabStop())) stops.push_back(&control);
    }
  }
  const UI* const bars = MainFrameUI::Get();
  std::ranges::sort(stops, {}, [bars](const KW_Control* control) {
    const bool is_in_bars = bars && bars->ContainsControl(control);
    return std::tuple(!IsField(control), is_in_bars, GetMiddle(*control).y, control->left());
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
  // What a form was filled with is written on at its end.
  auto* const field = dynamic_cast<KW_EditBase*>(*next);
  if (field && field->caret() == 0) field->SetCaret(field->text().size());
  auto* const page = dynamic_cast<CustomUI*>(manager_.FindUIByControl(*next));
  if (page && IsBeyondPage(**next, *page)) page->KeepFocusVisible(/*force=*/true);
}

void FocusWalk::EnterList() {
  const std::vector<KW_Control*> stops = FindStops();
  const auto list = std::ranges::find_if(
      stops, [](const KW_Control* stop) { return stop->focusable() && !IsField(stop); });
  if (list != stops.end()) (*list)->SetFocus();
}

// A field has its caret, and a list a frame around the chosen row.
void FocusWalk::Draw() const {
  const KW_Control* const focus = manager_.desktop().focus();
  if (!shows_focus_ || !focus || IsField(focus)) return;
  const bool has_choice = focus->get_chosen_point && focus->get_chosen_point();
  if (!has_choice) DrawFocusFrame(focus->bounds());
}

}  // namespace quorli
