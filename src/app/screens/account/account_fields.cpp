/*
 * Gives edit fields their rule for each typed character and the notice shown when one is refused.
 * Both password fields start out masked through ShowPassword.
 */
#include "app/screens/account/account_fields.h"

#include <cctype>
#include <string_view>

#include "kit/ui/controls/edit.h"
#include "platform/service.h"
#include "texts/account.h"

namespace quorli {

void SetUpMailField(KW_Edit& field) {
  field.accepts_character = [](std::string_view c) {
    // A character comes as its UTF-8 bytes, so a size of 1 leaves only ASCII; the space is refused
    // as well.
    return c.size() == 1 && c[0] > ' ' && c[0] <= '~';
  };
  field.on_character_refused = [] { PostNotice(Text::MailCharacters); };
}

void SetUpPasswordField(KW_Edit& field) {
  field.accepts_character = [](std::string_view c) {
    // The cast is needed because std::isalnum is undefined for negative values, which a plain char
    // may hold.
    return c.size() == 1 && std::isalnum(static_cast<unsigned char>(c[0]));
  };
  field.on_character_refused = [] { PostNotice(Text::PasswordCharacterRefused); };
  ShowPassword(field, false);
}

void SetUpMemberPasswordField(KW_Edit& field) {
  field.accepts_character = [](std::string_view c) {
    return c.size() == 1 && c[0] >= ' ' && c[0] <= '~';
  };
  field.on_character_refused = [] { PostNotice(Text::MemberPasswordCharacters); };
  ShowPassword(field, false);
}

void ShowPassword(KW_Edit& field, bool show) { field.SetPasswordChar(show ? "" : "*"); }

}  // namespace quorli
