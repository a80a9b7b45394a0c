#pragma once

#include <any>
#include <string_view>

#include "app/core/input/focus_walk.h"
#include "kit/base/geometry.h"
#include "kit/base/key_code.h"
#include "kit/ui/screen/ui_event.h"

namespace quorli {

class UIManager;

// Brings what a person does to the screens and controls. The screens are asked first; what none of
// them wants is a mouse for the controls. Positions are window pixels.
class ScreenInput {
 public:
  explicit ScreenInput(UIManager& manager) : manager_(manager), focus_walk_(manager) {}

  void PointerDown(int pointer, Point position);
  void PointerMove(int pointer, Point position);
  void PointerUp(int pointer, Point position);
  void Hover(Point position);
  void DoubleClick(Point position);
  // Where the pointer was last.
  void LongPress();
  void MouseWheel(Point position, int delta);

  void KeyDown(KeyCode key);
  void KeyUp(KeyCode key);
  void Text(std::string_view text);
  // Whether a screen took it. Going back first closes the clipboard
  // menu, then leaves the text field that is being written in.
  bool SendCommand(UIEventId id, int64_t value = 0, std::any data = {});

  // Above all screens: what the keys have reached.
  void DrawFocus() const { focus_walk_.Draw(); }

 private:
  // Whatever else the user does, the clipboard menu goes. Whether it was there.
  bool CloseMenu();
  bool IsOnMenu(Point position) const;
  bool OfferPointer(UIEventId id, int pointer, Point position);

  UIManager& manager_;
  FocusWalk focus_walk_;
  Point pointer_;
  int wheel_rest_ = 0;  // of a notch
};

}  // namespace quorli
