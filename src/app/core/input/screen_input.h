#pragma once

#include <any>
#include <cstdint>
#include <optional>
#include <string_view>

#include "app/core/input/focus_walk.h"
#include "kit/base/geometry.h"
#include "kit/base/key_code.h"
#include "kit/ui/screen/ui_event.h"

namespace quorli {

class KW_EditBase;
class UIManager;

// Routes the user's input. Screens get each event first; what none of them consumes goes to the
// controls as mouse input. Positions are window pixels.
class ScreenInput {
 public:
  explicit ScreenInput(UIManager& manager) : manager_(manager), focus_walk_(manager) {}

  // `clicks` counts those that follow quickly, this one included.
  void PointerDown(int pointer, Point position, int clicks = 1);
  void PointerMove(int pointer, Point position);
  void PointerUp(int pointer, Point position);
  void Hover(Point position);
  void DoubleClick(Point position);
  // Selects all of a text.
  void TripleClick(Point position);
  // A long press at the pointer's last position.
  void LongPress();
  void MouseWheel(Point position, int delta);

  // `again` says that the key is still held, or was pressed twice, as in a double click.
  void KeyDown(KeyCode key, bool again = false);
  void KeyUp(KeyCode key);
  void Text(std::string_view text);
  // Returns whether a screen consumed the command. "Back" first closes the clipboard menu, then
  // leaves the text field that the user is in.
  bool SendCommand(UIEventId id, int64_t value = 0, std::any data = {});

  // Draws the focus ring above all screens.
  void DrawFocus() const { focus_walk_.Draw(); }

 private:
  // Closes the clipboard menu. Returns whether it was open.
  bool CloseMenu();
  bool IsOnMenu(Point position) const;
  bool OfferPointer(UIEventId id, int pointer, Point position);
  // The text field with the focus, or null.
  KW_EditBase* GetField() const;
  // What Enter and the space bar press.
  KW_Control* GetKeyTarget() const;
  // Like a right click on what the keys have chosen.
  void OpenMenuByKey();
  Point GetChosenPoint() const;
  // With a key that nothing else has a use for: whatever is longer than its place in the window.
  void Scroll(KeyCode key);

  UIManager& manager_;
  FocusWalk focus_walk_;
  Point pointer_;
  int wheel_rest_ = 0;          // of a notch
  bool is_astray_ = false;      // the click that is under way, which reaches nothing
  bool is_key_astray_ = false;  // likewise the last key
  KeyCode held_key_{};
  const KW_Control* held_on_ = nullptr;  // had the focus when it went down; only compared
  bool is_control_down_ = false;
  // The field that the user has clicked, reached with Tab or written in; only compared. A screen
  // may have given the focus to another.
  const KW_EditBase* entered_field_ = nullptr;
  std::optional<int64_t> written_at_;  // until the next key
};

}  // namespace quorli
