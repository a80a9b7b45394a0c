#pragma once

#include <string>

#include "platform/service.h"

namespace quorli {

// The keyboard that phones draw over a part of the screen. The screens hear of it also where there
// is none, because they keep the line that is being edited in view with it.
class SoftKeyboard : public Service<SoftKeyboard> {
 public:
  // Called again whenever the caret moves. Both answer whether there is a keyboard on the screen.
  virtual bool Show(const std::string& text, int caret, int input_type) = 0;
  virtual bool Hide() = 0;

 protected:
  // Pixels that the keyboard covers at the bottom.
  void OnShown(int height) { PostServiceEvent(UIEventId::kKeyboardShown, height); }
  void OnHidden() { PostServiceEvent(UIEventId::kKeyboardHidden); }
};

}  // namespace quorli
