/*
 * Translates SDL's events into calls of WindowClient. Pieces of text gather in text_ and go out as
 * one string, either before the next event of another kind or when the caller ends a batch with
 * FlushText. A key press decides whether it is a quick second one, and its repeats and its release
 * rely on that answer. A button press likewise records place and count of the clicks, from which
 * the release tells a double or triple click from a drag.
 */
#include "platform/linux/window/window_input.h"

#include <cmath>
#include <cstdlib>
#include <utility>

#include "kit/base/clipboard.h"
#include "platform/linux/window/key_map.h"
#include "platform/linux/window/x11_window.h"

namespace quorli {
namespace {

constexpr int kMousePointer = 0;
constexpr int kWheelNotch = 120;
// A hand moves the mouse by some pixels while it clicks twice.
constexpr int kDoubleClickSlop = 4;
constexpr Uint32 kDoublePressMilliseconds = 500;

// The limit holds for each axis alone: 4 pixels right and 4 down are still near, 5 right and 0
// down are not.
bool IsNear(Point a, Point b) {
  return std::abs(a.x - b.x) <= kDoubleClickSlop && std::abs(a.y - b.y) <= kDoubleClickSlop;
}

}  // namespace

void WindowInput::Handle(const SDL_Event& event) {
  if (event.type == SDL_TEXTINPUT || event.type == kComposedText) {
    text_ += event.text.text;
    return;
  }
  // These come only while the input method is off, and SDL's own text with it.
  if (event.type == SDL_SYSWMEVENT) {
    text_ += X11TypedCharacter(*event.syswm.msg);
    return;
  }
  // Text typed before this event must reach the client first, or a key would overtake the
  // characters before it.
  FlushText();
  switch (event.type) {
    case SDL_KEYDOWN:
      return OnKeyDown(event.key);
    case SDL_KEYUP:
      return OnKeyUp(event.key);
    case SDL_MOUSEBUTTONDOWN:
      return OnButtonDown(event.button);
    case SDL_MOUSEBUTTONUP:
      return OnButtonUp(event.button);
    case SDL_MOUSEMOTION: {
      const Point position{event.motion.x, event.motion.y};
      // With the left button down a motion belongs to a drag, otherwise it only hovers.
      if (left_button_) return client_.PointerMove(kMousePointer, position);
      return client_.PointerHover(position);
    }
    case SDL_MOUSEWHEEL: {
      // Touchpads scroll by fractions of a notch: 0.5 becomes 60. What rounds to 0 is dropped.
      const int delta = static_cast<int>(std::lround(event.wheel.preciseY * kWheelNotch));
      if (delta != 0) client_.MouseWheel({event.wheel.mouseX, event.wheel.mouseY}, delta);
      return;
    }
  }
}

void WindowInput::FlushText() {
  if (!text_.empty()) client_.PostText(std::exchange(text_, {}));
}

void WindowInput::OnKeyDown(const SDL_KeyboardEvent& event) {
  const KeyCode key = ToKeyCode(event.keysym);
  if (key == KeyCode{'V'}) pasting_ = event.keysym.mod & KMOD_CTRL;
  if (key == KeyCode::kEscape) {
    // Held down, it leads one step back, not all the way.
    if (!event.repeat) client_.SendCommand(UIEventId::kBackRequested);
  } else if (key != KeyCode::kNone) {
    // Unsigned subtraction stays right when the millisecond counter wraps around.
    const bool is_quick = event.timestamp - key_time_ < kDoublePressMilliseconds;
    // A statement of its own, because last_key_ has to change at every press, also at a slow one.
    const bool is_same = std::exchange(last_key_, key) == key;
    // Repeats of a held key keep the answer that its first press got.
    if (!event.repeat) is_second_press_ = is_same && is_quick;
    // Press at 1000, release at 1050, press at 1300: that is 250 later, so a second press, and the
    // time stays 1050. Another press at 1600 is 550 later and counts as a first one again.
    if (!is_second_press_) key_time_ = event.timestamp;
    client_.PostKeyDown(key, /*again=*/event.repeat || is_second_press_);
  }
}

void WindowInput::OnKeyUp(const SDL_KeyboardEvent& event) {
  KeyCode key = ToKeyCode(event.keysym);
  if (key == KeyCode::kNone) return;
  if (!is_second_press_) key_time_ = event.timestamp;
  if (developer_keys_ && !(event.keysym.mod & KMOD_CTRL)) RunDeveloperKey(key);
  // A pasted picture is no pasted text: no screen shall see the V.
  if (key == KeyCode{'V'} && pasting_ && PastePicture()) key = KeyCode::kControl;
  client_.PostKeyUp(key);
}

void WindowInput::OnButtonDown(const SDL_MouseButtonEvent& event) {
  if (event.button != SDL_BUTTON_LEFT) return;
  left_button_ = true;
  const Point position{event.x, event.y};
  // SDL also counts quick clicks as one that are meant for two things side by side.
  clicks_ = event.clicks > 1 && IsNear(position, press_) ? clicks_ + 1 : 1;
  // Only now, since the comparison above needs the place of the previous press.
  press_ = position;
  client_.PointerDown(kMousePointer, position, clicks_);
}

void WindowInput::OnButtonUp(const SDL_MouseButtonEvent& event) {
  const Point position{event.x, event.y};
  if (event.button == SDL_BUTTON_LEFT) {
    left_button_ = false;
    client_.PointerUp(kMousePointer, position);
    // Released elsewhere, it was a drag and no click.
    if (!IsNear(position, press_)) return;
    if (clicks_ == 2) client_.DoubleClick(position);
    if (clicks_ == 3) client_.TripleClick(position);
  } else if (event.button == SDL_BUTTON_RIGHT) {
    // A right click plays a whole long press at one spot. The same pointer goes up at its end, so
    // later motion hovers even if the left button is still down.
    left_button_ = false;
    client_.PointerDown(kMousePointer, position, /*clicks=*/1);
    client_.LongPress();
    client_.PointerUp(kMousePointer, position);
  }
}

// Runs at the release of a key, which is still posted to the client afterwards.
void WindowInput::RunDeveloperKey(KeyCode key) {
  switch (key) {
    case KeyCode::kF1:
      client_.SendCommand(UIEventId::kOptionButtonClicked, 3);
      break;
    case KeyCode::kF2:
      client_.SendCommand(UIEventId::kOptionButtonClicked, 9);
      break;
    case KeyCode::kF3:
      client_.OpenSession("10723515");
      break;
    case KeyCode::kF4:
      client_.OpenSession("55641547");
      break;
    case KeyCode::kF5:
      client_.SendCommand(UIEventId::kKeyboardShown, 100);
      break;
    case KeyCode::kF6:
      client_.SendCommand(UIEventId::kKeyboardShown, 150);
      break;
    default:
      break;
  }
}

// Announces the picture without handing it over. On false the caller reports the V as usual.
bool WindowInput::PastePicture() {
  Clipboard* clipboard = GetClipboard();
  if (!clipboard || !clipboard->HasBitmap()) return false;
  client_.SendCommand(UIEventId::kPicturePasted);
  return true;
}

}  // namespace quorli
