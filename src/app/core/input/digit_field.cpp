#include "app/core/input/digit_field.h"

#include <string_view>

#include "kit/ui/controls/edit.h"
#include "platform/service.h"
#include "texts/common.h"

namespace quorli {

void SetUpDigitField(KW_Edit& field) {
  // The first byte decides, so c must not be empty. Longer UTF-8 characters never begin with a
  // digit's byte and are refused.
  field.accepts_character = [](std::string_view c) { return c[0] >= '0' && c[0] <= '9'; };
  field.on_character_refused = [] { PostNotice(Text::DigitsOnly); };
}

void SetUpNumberField(KW_Edit& field) {
  SetUpDigitField(field);
  field.ends_text = ".";
}

}  // namespace quorli
