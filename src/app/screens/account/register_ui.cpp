#include "app/screens/account/register_ui.h"

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/backend/refusals.h"
#include "app/core/refusal_text.h"
#include "app/screens/account/account_fields.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {
namespace {

ScreenText ExplainRefusal(const Reply& reply) {
  if (reply.Is(NewAccountRefusal::kAddressTaken)) return Text::AccountExists;
  return ExplainFailure(reply, Text::RegistrationFailed);
}

}  // namespace

void RegisterUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  mail_ = Require<KW_Edit>("AccountEdit");
  password_ = Require<KW_Edit>("PassEdit");
  confirmation_ = Require<KW_Edit>("ConfirmEdit");
  SetUpMailField(*mail_);
  SetUpPasswordField(*password_);
  SetUpPasswordField(*confirmation_);
  SetFields(context, {mail_, password_, confirmation_}, [this] { Register(); });
  OnClick("VerifyButton", [this] { CheckAddress(); });
  OnClick("NextButton", [this] { Register(); });
}

void RegisterUI::CheckAddress() {
  const std::string& mail = mail_->text();
  if (!CheckForm({{!mail.empty(), Text::EnterEmail}, {IsValidEmail(mail), Text::InvalidEmail}})) {
    return;
  }
  Await(GetGameCenter()->newAccount(AuthType::kMember, mail, password_->text(), "", /*test=*/true),
        [this](const Reply& reply) {
          if (reply.Is(CommonRefusal::kInvalid)) return ShowNotice(Text::InvalidEmail);
          ShowNotice(reply.ok() ? Text::AddressIsFree : ExplainRefusal(reply));
        });
}

void RegisterUI::Register() {
  const std::string& mail = mail_->text();
  const std::string& password = password_->text();
  if (!CheckForm({{!mail.empty(), Text::EnterEmail},
                  {IsValidEmail(mail), Text::InvalidEmail},
                  {!password.empty(), Text::EnterPassword},
                  {HasPasswordLength(password), Text::PasswordLength},
                  {IsValidPassword(password), Text::PasswordCharacters},
                  {!confirmation_->text().empty(), Text::ConfirmPassword},
                  {confirmation_->text() == password, Text::PasswordsDiffer}})) {
    return;
  }
  const std::string nickname = mail.substr(0, mail.find('@'));
  Await(GetGameCenter()->newAccount(AuthType::kMember, mail, password, nickname, /*test=*/false),
        [this](const Reply& reply) {
          if (!reply.ok()) return ShowNotice(ExplainRefusal(reply));
          GetGameCenter()->remember_pwd = false;  // until the user asks for it
          SignInAndLeave(AuthType::kMember);
        });
}

}  // namespace quorli
