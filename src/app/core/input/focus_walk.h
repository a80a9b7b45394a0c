#pragma once

#include <vector>

#include "kit/base/key_code.h"

namespace quorli {

class KW_Control;
class UIManager;

// Leads through the window without a mouse. Tab goes from field to field, then to all that can be
// clicked, and Shift turns it round. The arrows lead into the list when nothing else has the focus.
class FocusWalk {
 public:
  explicit FocusWalk(UIManager& manager) : manager_(manager) {}

  // True for a key that was only meant for the way.
  bool OnKeyDown(KeyCode key);
  void OnKeyUp(KeyCode key);
  // Whoever takes the mouse needs no frame around what has the focus.
  void OnPointer() { shows_focus_ = false; }

  void Draw() const;

 private:
  std::vector<KW_Control*> FindStops() const;
  void Go(bool back);
  void EnterList();

  UIManager& manager_;
  bool is_shift_down_ = false;
  bool shows_focus_ = false;
};

}  // namespace quorli
