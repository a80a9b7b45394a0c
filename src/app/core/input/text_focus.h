#pragma once

#include <functional>

#include "kit/base/geometry.h"

namespace quorli {

class KW_Control;
class KW_Desktop;
class KW_EditBase;

// Tells the keyboard and the screens which text field is written in.
class TextFocus {
 public:
  explicit TextFocus(KW_Desktop& desktop);

  // In the window: there the input method shows what it offers.
  std::function<void(const Rect& caret)> on_caret_moved;

 private:
  void OnFocusChanged(KW_Control* control);
  void OnCaretMoved(KW_EditBase& field);

  const KW_EditBase* field_ = nullptr;  // only compared: it may be gone
  bool keeps_keyboard_ = false;
};

}  // namespace quorli
