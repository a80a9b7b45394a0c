#pragma once

namespace quorli {

class KW_Edit;

// The field takes only digits, and says so when something else is typed.
void SetUpDigitField(KW_Edit& field);
// The same for a number: 250.50 becomes 250, but 1,200 is 1200.
void SetUpNumberField(KW_Edit& field);

}  // namespace quorli
