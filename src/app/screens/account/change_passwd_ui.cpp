/*
 * Lets a signed-in user set a new password, typed twice. BindControls prepares the fields and
 * leads both the form's own submission and the button to Change, which checks the input, sends it
 * and reports the outcome.
 */
#include "app/screens/account/change_passwd_ui.h"

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/core/refusal_text.h"
#include "app/screens/account/account_fields.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {

void ChangePasswdUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  password_ = Require<KW_Edit>("PassEdit");
  confirmation_ = Require<KW_Edit>("ConfirmEdit");
  SetUpPasswordField(*password_);
  SetUpPasswordField(*confirmation_);
  // The fields must have been found by now, since their pointers are handed on here.
  SetFields(context, {password_, confirmation_}, [this] { Change(); });
  OnClick("SubmitButton", [this] { Change(); });
}

std::optional<PageBars> ChangePasswdUI::GetBars() { return PageBars{Text::ChangePassword}; }

void ChangePasswdUI::Change() {
  const std::string& password = password_->text();
  // Each condition stands beside the text for its failure, from an empty field through length and
  // characters to the comparison of the two.
  if (!CheckForm({{!password.empty(), Text::EnterNewPassword},
                  {HasPasswordLength(password), Text::PasswordLength},
                  {IsValidPassword(password), Text::PasswordCharacters},
                  {!confirmation_->text().empty(), Text::ConfirmNewPassword},
                  {confirmation_->text() == password, Text::NewPasswordsDiffer}})) {
    return;
  }
  Await(GetGameCenter()->modifyPassword(password), [this](const Reply& reply) {
    if (!reply.ok()) return Tell(ExplainFailure(reply, Text::PasswordNotChanged));
    // The screen slides back only from the callback of the success message; after a failure it
    // stays, so the user can try again.
    Tell(Text::PasswordChanged, [this] { SlideBack(); });
  });
}

}  // namespace quorli
