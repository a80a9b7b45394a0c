#include "app/screens/account/nimbra_binding_ui.h"

#include "app/backend/calls/account_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/backend/refusals.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/screens/account/account_fields.h"
#include "app/screens/account/kept_login.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/account.h"

namespace quorli {

bool IsBound(const Reply& reply) {
  return reply.ok() || reply.Is(BindAccountRefusal::kAlreadyBound);
}

ScreenText ExplainBinding(const Reply& reply) {
  if (reply.Is(BindAccountRefusal::kBadToken)) return Text::SocialLoginExpired;
  if (reply.Is(BindAccountRefusal::kAddressTaken)) return Text::AddressIsTaken;
  return ExplainFailure(reply, Text::BindingFailed);
}

std::string NimbraBindingUI::GetLayoutFile() const {
  if (AsksForMail()) return "nimbrabindingui3.xml";
  return reason_ == Reason::kConfirmMember ? "nimbrabindingui2.xml" : "nimbrabindingui1.xml";
}

void NimbraBindingUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  field_ = Require<KW_Edit>("Edit");
  SetFields(context, {field_}, [this] { Bind(); });
  OnClick("SubmitButton", [this] { Bind(); });
  if (AsksForMail()) return SetUpMailField(*field_);

  SetUpMemberPasswordField(*field_);
  auto* const description = Require<KW_HTMLViewer>("DescHTML");
  description->SetText(EscapeHtml(mail_) + description->text());
  OnClick("ResetPwdButton", [this] {
    Offer(GetText(Text::OfferNewPassword, mail_),
          [this] { resetNimbraPassword(*GetGameCenter(), mail_); });
  });
}

void NimbraBindingUI::Bind() {
  const std::string& text = field_->text();
  if (AsksForMail()) return BindWithMail(text);
  if (!CheckForm({{!text.empty(), Text::EnterPassword}})) return;
  AwaitBinding(GetGameCenter()->bindAccount(AuthType::kExistingMember, mail_, text));
}

void NimbraBindingUI::BindWithMail(const std::string& mail) {
  const auto login = GetSocialLogin(type_);
  if (CheckForm({{!mail.empty(), Text::EnterEmail},
                 {IsValidEmail(mail), Text::InvalidEmail},
                 {login.has_value(), Text::SocialLoginExpired}})) {
    AwaitBinding(GetGameCenter()->bindAccount(type_, mail, login->token));
  }
}

void NimbraBindingUI::AwaitBinding(const CallHandle& call) {
  Await(call, [this](const Reply& reply) {
    if (IsBound(reply)) return SignInAndLeave(type_);
    if (!reply.Is(BindAccountRefusal::kMoreNeeded)) return Tell(ExplainBinding(reply));
    Tell(AsksForMail() ? Text::AddressNotAccepted : Text::WrongPassword);
  });
}

}  // namespace quorli
