#pragma once

namespace quorli {

class KW_Edit;

// Fields for what an account consists of. They take no character that can't be part of it, and
// say so.
void SetUpMailField(KW_Edit& field);
void SetUpPasswordField(KW_Edit& field);
// For the password of an account that was made elsewhere, which may have spaces and symbols.
void SetUpMemberPasswordField(KW_Edit& field);
void ShowPassword(KW_Edit& field, bool show);

}  // namespace quorli
