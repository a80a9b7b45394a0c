#include "app/screens/account/nimbra_binding_ui.h"

#include "app/backend/identity_checks.h"
#include "app/screens/account/account_fields.h"
#include "app/screens/account/kept_login.h"
#include "kit/base/documents/doc_node.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/account.h"

namespace quorli {
namespace {

constexpr const char* kOfferNewPassword = "MsgResetPwd";

}  // namespace

int32_t ExplainBinding(BindingAnswer answer) {
  if (answer == BindingAnswer::kBadToken) return Text::SocialLoginExpired;
  return answer == BindingAnswer::kOthersMail ? Text::AddressIsTaken : Text::BindingFailed;
}

std::string NimbraBindingUI::GetLayoutFile() const {
  return AsksForMail() ? "nimbrabindingui3.xml" : "nimbrabindingui1.xml";
}

void NimbraBindingUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  field_ = project().Find<KW_Edit>("Edit");
  SetFields(context, {field_}, [this] { Bind(); });
  OnClick("SubmitButton", [this] { Bind(); });
  if (AsksForMail()) return SetUpMailField(*field_);

  ShowPassword(*field_, false);
  auto* const description = project().Find<KW_HTMLViewer>("DescHTML");
  description->SetText(EscapeXml(mail_) + description->text());
  OnClick("ResetPwdButton", [this] {
    ShowMessageBox({.text = GetText(Text::OfferNewPassword, mail_),
                    .key = kOfferNewPassword,
                    .buttons = MessageButtons::kOkCancel});
  });
}

void NimbraBindingUI::Bind() {
  const std::string& text = field_->text();
  if (AsksForMail()) return BindWithMail(text);
  if (!CheckForm({{!text.empty(), Text::EnterPassword}})) return;
  GetGameCenter()->bindAccount(AuthType::kExistingMember, mail_, text);
}

void NimbraBindingUI::BindWithMail(const std::string& mail) {
  const auto login = GetSocialLogin(type_);
  if (CheckForm({{!mail.empty(), Text::EnterEmail},
                 {IsValidEmail(mail), Text::InvalidEmail},
                 {login.has_value(), Text::SocialLoginExpired}})) {
    GetGameCenter()->bindAccount(type_, mail, login->token);
  }
}

bool NimbraBindingUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kBindAccountAnswered) return FormUI::OnEvent(event);
  OnAnswer(static_cast<BindingAnswer>(event.value));
  return true;
}

void NimbraBindingUI::OnAnswer(BindingAnswer answer) {
  if (answer == BindingAnswer::kDone || answer == BindingAnswer::kDoneBefore) {
    SignInAndLeave(type_);
  } else if (answer == BindingAnswer::kMoreNeeded) {
    ShowMessageBox(
        {.text = GetText(AsksForMail() ? Text::AddressNotAccepted : Text::WrongPassword)});
  } else {
    ShowMessageBox({.text = GetText(ExplainBinding(answer))});
  }
}

void NimbraBindingUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  if (request.key != kOfferNewPassword || result != DialogResult::kOk) return;
  GetGameCenter()->resetNimbraPassword(mail_);
}

}  // namespace quorli
