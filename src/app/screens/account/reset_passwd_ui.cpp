#include "app/screens/account/reset_passwd_ui.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/screens/account/account_fields.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {
namespace {

constexpr const char* kTexted = "MsgClose";
constexpr const char* kOfferMail = "MsgResetPwd";

// Enough to recognise it, and not more than others may read over the shoulder.
std::string MaskPhoneNumber(std::string number) {
  constexpr size_t kFirst = 3, kEnd = 7;
  for (size_t i = kFirst; i < std::min(number.size(), kEnd); ++i) number[i] = '*';
  return number;
}

}  // namespace

void ResetPasswdUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  mail_ = project().Find<KW_Edit>("AccountEdit");
  SetUpMailField(*mail_);
  SetFields(context, {mail_}, [this] { Find(); });
  OnClick("SubmitButton", [this] { Find(); });
}

void ResetPasswdUI::Find() {
  const std::string& mail = mail_->text();
  if (!CheckForm({{!mail.empty(), Text::EnterEmail}, {IsValidEmail(mail), Text::InvalidEmail}})) {
    return;
  }
  GetGameCenter()->findPassword(mail);
}

bool ResetPasswdUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kFindPasswordAnswered) return FormUI::OnEvent(event);
  OnFound(event.value, *event.Data<std::string>());
  return true;
}

void ResetPasswdUI::OnFound(int64_t answer, const std::string& phone_number) {
  constexpr int64_t kDone = 1, kUnknown = 3, kHasNoPhone = 5;
  if (answer == kDone) {
    ShowMessageBox(
        {.text = GetText(Text::NewPasswordTexted, MaskPhoneNumber(phone_number)), .key = kTexted});
  } else if (answer == kHasNoPhone) {
    ShowMessageBox({.text = GetText(Text::OfferNewPassword, mail_->text()),
                    .key = kOfferMail,
                    .buttons = MessageButtons::kOkCancel});
  } else {
    ShowMessageBox(
        {.text = GetText(answer == kUnknown ? Text::UnknownAddress : Text::PasswordNotReset)});
  }
}

void ResetPasswdUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  if (result != DialogResult::kOk) return;
  if (request.key == kTexted) SlideBack();
  if (request.key == kOfferMail) GetGameCenter()->resetNimbraPassword(mail_->text());
}

}  // namespace quorli
