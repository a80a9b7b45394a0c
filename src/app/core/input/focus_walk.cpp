#include "app/core/input/focus_walk.h"

#include <algorithm>
#include <utility>

#include "app/core/drawing.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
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

bool StandsBeside(const KW_Control& control, const KW_Control& other) {
  const int y = GetMiddle(control).y;
  return y >= other.top() && y <= other.bottom();
}

// From the left, and from the top. A tall one stands beside all the lines of its neighbours.
bool IsReadBefore(const KW_Control& control, const KW_Control& other) {
  const Point middle = GetMiddle(control);
  const Point other_middle = GetMiddle(other);
  if (!StandsBeside(control, other) && !StandsBeside(other, control)) {
    return middle.y < other_middle.y;
  }
  return middle.x < other.left() && other_middle.x > control.right();
}

// Those that lie on each other from the top.
void SortForReading(std::vector<KW_Control*>& stops) {
  std::ranges::stable_sort(stops, {}, [](const KW_Control* stop) { return GetMiddle(*stop).y; });
  for (auto next = stops.begin(); next != stops.end(); ++next) {
    const auto is_next = [&](const KW_Control* stop) {
      return std::none_of(next, stops.end(),
                          [stop](const KW_Control* other) { return IsReadBefore(*other, *stop); });
    };
    const auto found = std::find_if(next, stops.end(), is_next);
    if (found != stops.end()) std::rotate(next, found, found + 1);
  }
}

bool IsInBars(const KW_Control* control) {
  const UI* const bars = MainFrameUI::Get();
  return bars && bars->ContainsControl(control);
}

bool IsButton(const KW_Control* control) {
  return dynamic_cast<const KW_Button*>(control) || dynamic_cast<const KW_CheckBox*>(control);
}

Rect GetFramedPlace(const KW_Control& focus) {
  const auto* const field = dynamic_cast<const KW_EditBase*>(&focus);
  if (field && field->plate()) return field->plate()->bounds();
  const auto* const text = dynamic_cast<const KW_HTMLViewer*>(&focus);
  const std::optional<Rect> link = text ? text->GetChosenLink() : std::nullopt;
  return link ? link->Inset(-link->height() / 4) : focus.bounds();
}

bool MovesInList(KeyCode key) {
  using enum KeyCode;
  constexpr KeyCode kKeys[] = {kUp, kDown, kPageUp, kPageDown, kHome, kEnd};
  return std::ranges::count(kKeys, key) > 0;
}

}  // namespace

bool FocusWalk::OnKeyDown(KeyCode key) {
  const KW_Control* const focus = manager_.desktop().focus();
  if (key == KeyCode::kShift) is_shift_down_ = true;
  if (key == KeyCode::kEnter) {
    shows_focus_ = true;  // in the question that it may lead to
    if (focus && !IsField(focus)) uses_keys_ = true;
    pressed_ = focus;  // it may hide itself
  }
  const bool is_sideways = key == KeyCode::kLeft || key == KeyCode::kRight;
  if (key == KeyCode::kTab || (is_sideways && IsButton(focus))) {
    const bool is_back_tab = key == KeyCode::kTab && is_shift_down_;
    // The rows of a table are walked through by the table.
    const KeyCode offered = is_back_tab ? KeyCode::kBackTab : key;
    const bool is_used = focus && focus->on_key_down && focus->on_key_down(offered);
    if (!is_used) Go(/*back=*/is_back_tab || key == KeyCode::kLeft, /*to_fields=*/!is_sideways);
    return true;
  }
  const bool may_leave = focus && !focus->focusable() && !focus->on_key_down;
  if (focus ? may_leave && MovesInList(key) : is_sideways || MovesInList(key)) EnterList();
  return false;
}

void FocusWalk::OnPointer(const KW_Control* pressed) {
  shows_focus_ = uses_keys_ = false;
  pressed_ = pressed;
}

void FocusWalk::OnKeyUp(KeyCode key) {
  if (key == KeyCode::kShift) is_shift_down_ = false;
}

// Whatever a click reaches.
std::vector<KW_Control*> FocusWalk::FindStops() const {
  std::vector<KW_Control*> stops;
  for (const UI* screen : manager_.screens()) {
    if (!screen->IsVisible() || !screen->IsEnabled()) continue;
    for (const auto& object : screen->project().objects()) {
      KW_Control& control = object->control();
      if (!control.visible() || !control.enabled()) continue;
      if (!control.IsTabStop() || control.height() == 0) continue;
      const Point middle = GetMiddle(control);
      const KW_Control* hit = manager_.desktop().ControlAt(middle.x, middle.y);
      // The title of a sheet may be higher than its only row.
      if (control.get_chosen_point && hit != &control) {
        hit = manager_.desktop().ControlAt(middle.x, (middle.y + control.bottom()) / 2);
      }
      // A field that isn't written in may leave its presses to its plate.
      const bool has_plate =
          hit && hit->identify &&
          hit->identify(middle.x - hit->left(), middle.y - hit->top()) == &control;
      const bool is_beyond_page = control.pickable() && IsBeyondPage(control, *screen);
      if (hit == &control || has_plate || is_beyond_page) stops.push_back(&control);
    }
  }
  SortForReading(stops);
  // What clears or uncovers a field stands in it, and would be in the way of the next one.
  const std::vector<KW_Control*> all = stops;
  const auto is_in_field = [&all](const KW_Control* control) {
    const Point middle = GetMiddle(*control);
    return std::ranges::any_of(all, [&](KW_Control* stop) {
      return stop != control && IsField(stop) && stop->HitTest(middle.x, middle.y);
    });
  };
  std::ranges::stable_sort(stops, {}, [&](const KW_Control* control) {
    return std::pair(IsInBars(control), is_in_field(control));
  });
  return stops;
}

// Not behind a dialog that it may have opened, nor in the bars.
bool FocusWalk::IsPressInFront() const {
  if (!manager_.desktop().ContainsControl(pressed_)) return false;
  const UI* const screen = manager_.FindUIByControl(pressed_);
  return screen && screen->IsEnabled() && screen != MainFrameUI::Get();
}

void FocusWalk::Go(bool back, bool to_fields) {
  std::vector<KW_Control*> stops = FindStops();
  if (!to_fields) std::erase_if(stops, IsField);
  if (stops.empty()) return;
  if (back) std::ranges::reverse(stops);
  const KW_Desktop& desktop = manager_.desktop();
  auto next = std::ranges::find(stops, desktop.focus());
  if (next != stops.end()) {
    ++next;
  } else if (IsPressInFront()) {
    // A click on a button gives it no focus, and another may have hidden itself.
    next = std::ranges::find_if(stops, [&](const KW_Control* stop) {
      return back ? IsReadBefore(*stop, *pressed_) : IsReadBefore(*pressed_, *stop);
    });
  }
  if (next == stops.end() && !desktop.focus() && !back) next = std::ranges::find_if(stops, IsField);
  if (next == stops.end()) next = stops.begin();
  KW_Control& stop = **next;
  stop.SetFocus();
  shows_focus_ = uses_keys_ = true;
  // A menu of options alone begins with the first one.
  const bool is_menu = stops.size() == 1 && stop.get_chosen_point && stop.on_key_down;
  if (is_menu && !stop.get_chosen_point()) stop.on_key_down(KeyCode::kHome);
  // Typing replaces a single line, and goes on at the end of a longer text.
  if (auto* const line = dynamic_cast<KW_Edit*>(&stop)) {
    line->SelectAll();
  } else if (auto* const field = dynamic_cast<KW_EditBase*>(&stop); field && field->caret() == 0) {
    field->SetCaret(field->text().size());
  }
  auto* const page = dynamic_cast<CustomUI*>(manager_.FindUIByControl(&stop));
  if (page && IsBeyondPage(stop, *page)) page->KeepFocusVisible(/*force=*/true);
}

void FocusWalk::EnterList() {
  const std::vector<KW_Control*> stops = FindStops();
  const auto list = std::ranges::find_if(stops, [](const KW_Control* stop) {
    return stop->focusable() && !IsField(stop) && !IsButton(stop);
  });
  if (list != stops.end()) (*list)->SetFocus();
}

// A list has a frame around the chosen row. Who writes in a field without having come there with
// the keys knows where it is.
void FocusWalk::Draw() const {
  const KW_Control* const focus = manager_.desktop().focus();
  const auto* const field = dynamic_cast<const KW_EditBase*>(focus);
  if (!focus || !(field ? uses_keys_ : shows_focus_)) return;
  const bool has_choice = focus->get_chosen_point && focus->get_chosen_point();
  if (!has_choice) DrawFocusFrame(GetFramedPlace(*focus));
}

}  // namespace quorli
