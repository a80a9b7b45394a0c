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
  edit.on_text_changed = [this] { is_edited_ = true; };
}

void NumberField::SetValue(int value) {
  edit_->SetText(std::to_string(value));
  is_edited_ = false;
}

int NumberField::GetValue() const {
  const int typed = std::atoi(edit_->text().c_str());
  return is_edited_ ? limit_(typed) : typed;
}

void NumberField::Update() {
  if (is_edited_ && !edit_->focused()) SetValue(GetValue());
}

}  // namespace quorli
