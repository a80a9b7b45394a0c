#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "kit/base/geometry.h"

namespace quorli {

class KW_Control;
class KW_Desktop;
class KW_EditBase;

// Tells the keyboard and the screens which text field is written in.
class TextFocus {
 public:
  explicit TextFocus(KW_Desktop& desktop);

  // Once a frame: finds the field that takes the typing, which may not have the focus yet.
  void Update();

  // Whether the input method is wanted; called by every Update. Turning it off drops what is
  // half composed.
  std::function<void(bool use)> use_input_method;
  // In the window: there the input method shows what it offers.
  std::function<void(const Rect& caret)> on_caret_moved;

 private:
  void OnFocusChanged(KW_Control* control);
  void OnCaretMoved(KW_EditBase& field);
  void ReportCaret(KW_EditBase& field);

  KW_Desktop& desktop_;
  Rect caret_;  // as it was last reported
  // The caret's place in the text and the text's length, as the keyboard knows them.
  std::optional<std::pair<size_t, size_t>> known_place_;
  const KW_EditBase* field_ = nullptr;            // only compared: it may be gone
  const KW_EditBase* composing_field_ = nullptr;  // likewise
  bool keeps_keyboard_ = false;
};

}  // namespace quorli
