#pragma once

#include <vector>

#include "kit/base/key_code.h"

namespace quorli {

class KW_Control;
class UIManager;

// Keyboard navigation. Tab begins at the first field, and moves in reading order through everything
// that can be clicked, the main frame's bars last; Shift reverses it. After a click it goes on from
// there. The arrow keys enter the list when nothing else has the focus.
class FocusWalk {
 public:
  explicit FocusWalk(UIManager& manager) : manager_(manager) {}

  // Returns true when the key was used for navigation.
  bool OnKeyDown(KeyCode key);
  void OnKeyUp(KeyCode key);
  // A press hides the focus ring.
  void OnPointer(const KW_Control* pressed);

  void Draw() const;
  bool is_shift_down() const { return is_shift_down_; }

 private:
  std::vector<KW_Control*> FindStops() const;
  bool IsPressInFront() const;
  void Go(bool back, bool to_fields);
  void EnterList();

  UIManager& manager_;
  bool is_shift_down_ = false;
  bool shows_focus_ = false;
  bool uses_keys_ = false;               // not only to write
  const KW_Control* pressed_ = nullptr;  // only compared until it is found on the desktop
};

}  // namespace quorli
