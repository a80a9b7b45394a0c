#include "app/core/input/text_focus.h"

#include <utility>

#include "kit/ui/controls/edit_base.h"
#include "kit/ui/desktop.h"
#include "platform/soft_keyboard.h"

namespace quorli {

TextFocus::TextFocus(KW_Desktop& desktop) {
  desktop.on_focus_changed = [this](KW_Control* control) { OnFocusChanged(control); };
  desktop.on_caret_moved = [this](KW_EditBase& field) { OnCaretMoved(field); };
}

void TextFocus::OnFocusChanged(KW_Control* control) {
  if (auto* const field = dynamic_cast<KW_EditBase*>(control)) {
    field_ = field;
    keeps_keyboard_ = field->input_type() < 0;
    PostServiceEvent(UIEventId::kEditFocusChanged, 1, field_);
    OnCaretMoved(*field);
  } else if (field_ && !keeps_keyboard_) {
    SoftKeyboard::GetInstance().Hide();
    PostServiceEvent(UIEventId::kEditFocusChanged, 0, std::exchange(field_, nullptr));
  }
}

void TextFocus::OnCaretMoved(KW_EditBase& field) {
  SoftKeyboard::GetInstance().Show(field.text(), static_cast<int>(field.caret()),
                                   field.input_type());
  if (on_caret_moved) on_caret_moved(field.GetCaretRect().MovedBy(field.left(), field.top()));
}

}  // namespace quorli
