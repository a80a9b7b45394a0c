#include "app/core/input/text_focus.h"

#include <utility>

#include "kit/ui/controls/edit_base.h"
#include "kit/ui/desktop.h"
#include "platform/soft_keyboard.h"

namespace quorli {
namespace {

// The input method shows what is typed, and is of no use where its characters are refused.
bool TakesComposedText(const KW_EditBase& field) {
  return !field.IsSecret() && (!field.accepts_character || field.accepts_character("中"));
}

// Who types without having clicked means the front-most field. With a password field in sight that
// may be a password, so then there is none.
KW_EditBase* FindWaitingField(const KW_Desktop& desktop) {
  KW_EditBase* front = nullptr;
  for (KW_Control* control : desktop.controls()) {
    auto* const field = control->visible() ? dynamic_cast<KW_EditBase*>(control) : nullptr;
    if (!field || !desktop.TakesInput(*field)) continue;
    if (field->IsSecret()) return nullptr;
    if (!front) front = field;
  }
  return front;
}

}  // namespace

TextFocus::TextFocus(KW_Desktop& desktop) : desktop_(desktop) {
  desktop.on_focus_changed = [this](KW_Control* control) { OnFocusChanged(control); };
  desktop.on_caret_moved = [this](KW_EditBase& field) { OnCaretMoved(field); };
}

void TextFocus::Update() {
  KW_EditBase* field = dynamic_cast<KW_EditBase*>(desktop_.focus());
  const bool has_focus = field;
  if (!has_focus) field = FindWaitingField(desktop_);
  const bool composes = field && TakesComposedText(*field);
  const KW_EditBase* const previous = std::exchange(composing_field_, composes ? field : nullptr);
  if (use_input_method) {
    // Half a sentence meant for one chat must not turn up in the next.
    if (composes && previous && previous != field) use_input_method(false);
    use_input_method(composes);
  }
  if (composes && !has_focus) ReportCaret(*field);
}

void TextFocus::OnFocusChanged(KW_Control* control) {
  if (auto* const field = dynamic_cast<KW_EditBase*>(control)) {
    field_ = field;
    keeps_keyboard_ = field->input_type() < 0;
    known_place_.reset();
    PostServiceEvent(UIEventId::kEditFocusChanged, 1, field_);
    OnCaretMoved(*field);
  } else if (field_ && !keeps_keyboard_) {
    SoftKeyboard::GetInstance().Hide();
    PostServiceEvent(UIEventId::kEditFocusChanged, 0, std::exchange(field_, nullptr));
  }
}

void TextFocus::OnCaretMoved(KW_EditBase& field) {
  ReportCaret(field);
  // The screen scrolls back to the field when the keyboard is shown. So a field that the user has
  // scrolled away stays away until the text is changed or the caret moves within it.
  const std::pair place(field.caret(), field.text().size());
  if (std::exchange(known_place_, place) == place) return;
  SoftKeyboard::GetInstance().Show(field.text(), static_cast<int>(field.caret()),
                                   field.input_type());
}

void TextFocus::ReportCaret(KW_EditBase& field) {
  const Rect caret = field.GetCaretRect().MovedBy(field.left(), field.top());
  if (std::exchange(caret_, caret) != caret && on_caret_moved) on_caret_moved(caret);
}

}  // namespace quorli
