/*
 * Keeps a number field within a limit given by its owner, correcting the text once the focus has
 * left it.
 */
#include "app/screens/classes/editor/number_field.h"

#include <cstdlib>
#include <string>
#include <utility>

#include "app/core/input/digit_field.h"
#include "kit/ui/controls/edit.h"

namespace quorli {

void NumberField::Bind(KW_Edit& edit, std::function<int(int typed)> limit) {
  edit_ = &edit;
  limit_ = std::move(limit);
  SetUpNumberField(edit);
  edit.on_text_changed = [this] {
    is_edited_ = true;
    if (on_changed) on_changed();
  };
}

void NumberField::SetValue(int value) {
  edit_->SetText(std::to_string(value));
  // Cleared after the text is set, since that may run the handler that marks an edit.
  is_edited_ = is_corrected_ = false;
}

int NumberField::GetValue() const {
  const int typed = std::atoi(edit_->text().c_str());
  // Text without a leading number counts as 0, which the limit may then raise.
  return is_edited_ ? limit_(typed) : typed;
}

void NumberField::Correct() {
  if (!is_edited_) return;
  const int typed = std::atoi(edit_->text().c_str()), value = GetValue();
  SetValue(value);
  // With a limit of 100, a typed 250 becomes 100 and counts as corrected. This follows SetValue,
  // which clears the flag.
  is_corrected_ = value != typed;
}

void NumberField::Update() {
  if (!edit_->focused()) Correct();
}

bool NumberField::TakeCorrection() {
  Correct();
  return std::exchange(is_corrected_, false);
}

}  // namespace quorli
