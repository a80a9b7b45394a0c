#include "app/screens/account/register_ui.h"

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/screens/account/account_fields.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {

void RegisterUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  mail_ = project().Find<KW_Edit>("AccountEdit");
  password_ = project().Find<KW_Edit>("PassEdit");
  confirmation_ = project().Find<KW_Edit>("ConfirmEdit");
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
  GetGameCenter()->newAccount(AuthType::kMember, mail, password_->text(), "", /*test=*/true);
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
  GetGameCenter()->newAccount(AuthType::kMember, mail, password, nickname, /*test=*/false);
}

bool RegisterUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kNewAccountAnswered) return FormUI::OnEvent(event);
  OnAnswer(event.value, *event.Data<bool>());
  return true;
}

void RegisterUI::OnAnswer(int64_t state, bool was_check) {
  constexpr int64_t kNone = 0, kDone = 1, kTaken = 3;
  if (state == kDone && !was_check) return SignInAndLeave(AuthType::kMember);
  ShowNotice(GetText(state == kDone    ? Text::AddressIsFree
                     : state == kTaken ? Text::AccountExists
                     : state == kNone  ? Text::NoConnection
                     : was_check       ? Text::InvalidEmail
                                       : Text::RegistrationFailed));
}

}  // namespace quorli
