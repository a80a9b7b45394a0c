#pragma once

namespace quorli {

class KW_Edit;

// The field takes only digits, and says so when something else is typed.
void SetUpNumberField(KW_Edit& field);

}  // namespace quorli
