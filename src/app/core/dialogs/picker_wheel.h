#pragma once

#include <functional>
#include <string>

#include "kit/graphics/font.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/scroll_ctrl.h"

namespace quorli {

// A wrapping column of values on a control, which snaps to one of them. It
// follows the finger, the mouse wheel, a press on a value, and the keys up and down.
class PickerWheel {
 public:
  // The values are 0 to count - 1, written in the font as the function says.
  PickerWheel(KW_Control& control, int count, const KW_Font& font,
              std::function<std::string(int)> get_text);

  // For keys that don't turn it.
  std::function<bool(KeyCode key)> on_other_key;

  int value() const;
  void SetValue(int value);
  void Update(float seconds);
  void SetFocus() { control_.SetFocus(); }
  bool IsMoving() const { return ctrl_.IsMoving(); }

 private:
  int GetRowHeight() const;
  int Wrap(int value) const;
  // Advances by that many values.
  void Turn(int steps);
  void Release(int x, int y);
  void Draw();

  KW_Control& control_;
  const int count_;
  const KW_Font font_;
  const std::function<std::string(int)> get_text_;
  KW_Scrollbar bar_;  // how many pixels of the column have passed the middle
  UI_ScrollCtrl ctrl_;
  int target_ = 0;  // the value that it turns to by itself
};

}  // namespace quorli
