/*
 * Turns raw pointer, key and text input into events for the screens and calls on the desktop's
 * controls. A press must first pass the desktop's aim check; the outcome stays in is_astray_ and
 * decides what the moves and the release after it may do. Keys run through a chain that can end at
 * several stages: the aim check, the menu keys, the clipboard menu, the focus walk, the focused
 * control and at last scrolling. The last pointer position, the held key and the entered field
 * carry over from one call to the next.
 */
#include "app/core/input/screen_input.h"

#include <utility>

#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/find_screen.h"
#include "kit/base/clock.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

constexpr int kWheelNotch = 120;

template <class Screen>
Screen* FindShown(const UIManager& manager) {
  Screen* const screen = FindScreen<Screen>(manager);
  return screen && screen->IsVisible() ? screen : nullptr;
}

}  // namespace

bool ScreenInput::CloseMenu() {
  UI* const menu = FindShown<ClipboardMenuUI>(manager_);
  if (menu) menu->SetVisible(false);
  return menu;
}

bool ScreenInput::IsOnMenu(Point position) const {
  const UI* const menu = FindShown<ClipboardMenuUI>(manager_);
  return menu && menu->ContainsControl(manager_.desktop().ControlAt(position.x, position.y));
}

// --- Pointer ---

bool ScreenInput::OfferPointer(UIEventId id, int pointer, Point position) {
  // Stored even when a screen consumes the event, because LongPress has no position of its own and
  // acts here.
  pointer_ = position;
  return manager_.SendEvent({.id = id, .value = pointer, .data = position});
}

void ScreenInput::PointerDown(int pointer, Point position, int clicks) {
  // A refused press spoils the whole click: until the next press, moves only hover, and the
  // release and a double click are dropped.
  is_astray_ = !manager_.desktop().TakeAim(position.x, position.y, clicks);
  if (is_astray_) return;
  if (!IsOnMenu(position)) CloseMenu();
  focus_walk_.OnPointer(manager_.desktop().ControlAt(position.x, position.y));
  // Screens hear of all pointers, but only pointer 0 goes on to act as the mouse, so a second
  // finger can't press a control.
  if (OfferPointer(UIEventId::kPointerPressed, pointer, position) || pointer != 0) return;
  manager_.MouseDown(MouseButton::kLeft, position.x, position.y);
  entered_field_ = GetField();
}

void ScreenInput::PointerMove(int pointer, Point position) {
  if (is_astray_) return Hover(position);
  if (OfferPointer(UIEventId::kPointerMoved, pointer, position) || pointer != 0) return;
  manager_.desktop().MouseMove(position.x, position.y);
}

void ScreenInput::PointerUp(int pointer, Point position) {
  if (is_astray_) return;
  KW_Desktop& desktop = manager_.desktop();
  if (OfferPointer(UIEventId::kPointerReleased, pointer, position)) {
    // The controls may have seen the press before a screen took the release. Without this the
    // press would still be pending.
    desktop.SetCapture(nullptr);
    desktop.CancelPress();
  } else if (pointer == 0) {
    desktop.MouseUp(MouseButton::kLeft, position.x, position.y);
  }
}

void ScreenInput::Hover(Point position) { manager_.desktop().MouseMove(position.x, position.y); }

void ScreenInput::DoubleClick(Point position) {
  if (is_astray_) return;
  manager_.DoubleClick(MouseButton::kLeft, position.x, position.y);
}

void ScreenInput::TripleClick(Point position) {
  KW_EditBase* const field = GetField();
  if (field && field == manager_.desktop().ControlAt(position.x, position.y)) field->SelectAll();
}

void ScreenInput::LongPress() {
  KW_Desktop& desktop = manager_.desktop();
  // What opens a menu is no click.
  if (manager_.SendEvent({.id = UIEventId::kContextMenuRequested, .data = pointer_})) {
    return desktop.CancelPress();
  }
  // Text fields open theirs when the right button is released, and keep their selection for it. On
  // all else the press that came first must not end as a left click.
  if (!dynamic_cast<KW_EditBase*>(desktop.ControlAt(pointer_.x, pointer_.y))) desktop.CancelPress();
  manager_.MouseDown(MouseButton::kRight, pointer_.x, pointer_.y);
  desktop.MouseUp(MouseButton::kRight, pointer_.x, pointer_.y);
}

// Only the screen under the pointer is asked, or the page behind a dialog would scroll.
void ScreenInput::MouseWheel(Point position, int delta) {
  CloseMenu();
  KW_Desktop& desktop = manager_.desktop();
  UI* screen = manager_.FindUIByControl(desktop.ControlAt(position.x, position.y));
  const UIEvent event{.id = UIEventId::kWheelTurned, .value = delta, .data = position};
  if (screen && screen->IsEnabled() && screen->DispatchEvent(event)) return;
  // Small turns add up to whole notches: three of 50 make 150, which gives one step and leaves 30.
  // Division and remainder both round toward zero, so -150 gives -1 and leaves -30.
  wheel_rest_ += delta;
  if (const int steps = wheel_rest_ / kWheelNotch) desktop.MouseWheel(steps);
  wheel_rest_ %= kWheelNotch;
}

// --- Keys ---

KW_EditBase* ScreenInput::GetField() const {
  return dynamic_cast<KW_EditBase*>(manager_.desktop().focus());
}

Point ScreenInput::GetChosenPoint() const {
  KW_Control* const focus = manager_.desktop().focus();
  const Size window = manager_.GetScreenSize();
  // Starts as the whole window, so without a focus the result is its middle: 400, 300 in a window
  // of 800 by 600. With a focus, the control's own chosen point comes first, then the caret of a
  // text field, then the control's bounds.
  Rect place{0, 0, window.width, window.height};
  if (focus) {
    const std::optional<Point> chosen =
        focus->get_chosen_point ? focus->get_chosen_point() : std::nullopt;
    if (chosen) return *chosen;
    place = GetField() ? GetField()->GetCaretRect().MovedBy(focus->left(), focus->top())
                       : focus->bounds();
  }
  return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

void ScreenInput::OpenMenuByKey() {
  CloseMenu();
  pointer_ = GetChosenPoint();
  LongPress();
  if (auto* const menu = FindShown<ClipboardMenuUI>(manager_)) menu->ChooseFirst();
}

KW_Control* ScreenInput::GetKeyTarget() const {
  const auto* const menu = FindShown<ClipboardMenuUI>(manager_);
  KW_Control* const option = menu ? menu->GetChosen() : nullptr;
  return option ? option : manager_.desktop().focus();
}

// Enter repeats while it is held, and must neither send a form again that is under way nor answer a
// question that has appeared since.
void ScreenInput::KeyDown(KeyCode key, bool again) {
  const bool presses = key == KeyCode::kEnter || key == KeyCode::kSpace;
  KW_Control* const target = GetKeyTarget();
  // A repeat counts only for the key that went down last. held_on_ then keeps the target of the
  // first press, so if Enter opens a dialog that takes the focus, the next repeat finds another
  // target and is dropped.
  const bool is_held = again && key == held_key_;
  if (!is_held) held_on_ = target;
  held_key_ = key;
  // Taking the time out means that only the first key after writing is checked for a surprise.
  // That key is one that comes soon after the text while its target is no longer the field written
  // in.
  const std::optional<int64_t> written_at = std::exchange(written_at_, std::nullopt);
  const bool is_surprise = written_at &&
                           ClockMilliseconds() - *written_at < kMillisecondsToNotice &&
                           entered_field_ && target != entered_field_;
  // TakeKeyAim is asked last, and only for Enter and the space bar; other keys are never astray.
  is_key_astray_ = presses && (target != held_on_ || is_surprise ||
                               !manager_.desktop().TakeKeyAim(target, again));
  if (is_key_astray_) return;
  if (key == KeyCode::kMenu || (key == KeyCode::kF10 && focus_walk_.is_shift_down())) {
    return OpenMenuByKey();
  }
  auto* const menu = FindShown<ClipboardMenuUI>(manager_);
  if (menu && menu->UseKey(key)) return;
  CloseMenu();
  if (presses && manager_.IsAnyLeaving()) return;
  KW_Desktop& desktop = manager_.desktop();
  if (key == KeyCode::kControl) is_control_down_ = true;
  if (key == KeyCode{'V'} && is_control_down_ && !GetField()) {
    manager_.StartTyping();
    desktop.KeyDown(KeyCode::kControl);  // the field hasn't heard of it
  }
  const bool is_tab = focus_walk_.OnKeyDown(key);
  // Read after the focus walk and before the desktop gets the key. A field reached with Tab is
  // thus the same at the end and counts as entered, while one that the key's own effect has
  // focused differs and doesn't.
  const KW_EditBase* const field = GetField();
  const bool is_used = is_tab || desktop.KeyDown(key);
  if (!is_used && !GetField()) Scroll(key);
  // Enter may have led to another.
  if (field == GetField()) entered_field_ = field;
}

void ScreenInput::Scroll(KeyCode key) {
  for (UI* screen : manager_.screens()) {
    auto* const page = dynamic_cast<CustomUI*>(screen);
    if (page && page->IsVisible() && page->IsEnabled() && page->ScrollWithKey(key)) return;
  }
}

void ScreenInput::KeyUp(KeyCode key) {
  if (key == KeyCode::kControl) is_control_down_ = false;
  if (key == held_key_) held_key_ = {};
  focus_walk_.OnKeyUp(key);
  // Compared with the state after the release, so that only a menu opened by this key gets its
  // first option chosen; one already open keeps its choice.
  const bool had_menu = FindShown<ClipboardMenuUI>(manager_);
  manager_.desktop().KeyUp(key);
  auto* const menu = FindShown<ClipboardMenuUI>(manager_);
  if (menu && !had_menu) menu->ChooseFirst();
}

void ScreenInput::Text(std::string_view text) {
  // The space bar arrives both as a key and as text. If its key was dropped, its blank must not be
  // written either.
  if (text == " " && is_key_astray_) return;
  CloseMenu();
  KW_Desktop& desktop = manager_.desktop();
  // The space bar presses the button with the focus.
  if (text == " " && desktop.focus() && desktop.focus()->pressed()) return;
  manager_.Type(text);
  entered_field_ = GetField();
  written_at_ = ClockMilliseconds();
}

bool ScreenInput::SendCommand(UIEventId id, int64_t value, std::any data) {
  KW_Desktop& desktop = manager_.desktop();
  if (id == UIEventId::kBackRequested) {
    desktop.NoteInput();
    if (CloseMenu()) return true;
    // Only a field that the user entered uses up the command. If a screen gave the focus, the
    // command goes on to the screens.
    if (GetField() && GetField() == entered_field_) return desktop.SetFocus(nullptr), true;
  }
  return manager_.SendEvent({.id = id, .value = value, .data = std::move(data)});
}

}  // namespace quorli
