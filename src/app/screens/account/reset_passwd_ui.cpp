#include "app/screens/account/reset_passwd_ui.h"

#include "app/backend/calls/account_calls.h"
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

// Enough to recognise it, and not more than others may read over the shoulder.
std::string MaskPhoneNumber(std::string number) {
  constexpr size_t kShownAtEachEnd = 3;
  for (size_t i = kShownAtEachEnd; i + kShownAtEachEnd < number.size(); ++i) number[i] = '*';
  return number;
}

}  // namespace

void ResetPasswdUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  mail_ = Require<KW_Edit>("AccountEdit");
  SetUpMailField(*mail_);
  SetFields(context, {mail_}, [this] { Find(); });
  OnClick("SubmitButton", [this] { Find(); });
  OnClick("UseEmailButton", [this] {
    if (CheckMail()) AskForMail();
  });
}

bool ResetPasswdUI::CheckMail() {
  const std::string& mail = mail_->text();
  return CheckForm({{!mail.empty(), Text::EnterEmail}, {IsValidEmail(mail), Text::InvalidEmail}});
}

void ResetPasswdUI::Find() {
  if (!CheckMail()) return;
  Await(findPassword(*GetGameCenter(), mail_->text()),
        [this](const Reply& reply) { OnFound(reply); });
}

void ResetPasswdUI::AskForMail() {
  Await(resetNimbraPassword(*GetGameCenter(), mail_->text()), [this](const Reply& reply) {
    if (reply.ok()) SlideBack();
  });
}

void ResetPasswdUI::OnFound(const Reply& reply) {
  if (reply.ok()) {
    Tell(GetText(Text::NewPasswordTexted, MaskPhoneNumber(*reply.Data<std::string>())),
         [this] { SlideBack(); });
  } else if (reply.Is(FindPasswordRefusal::kNoPhone)) {
    Offer(GetText(Text::OfferNewPassword, mail_->text()), [this] { AskForMail(); });
  } else if (reply.Is(FindPasswordRefusal::kUnknownAddress)) {
    Tell(Text::UnknownAddress);
  } else {
    Tell(ExplainFailure(reply, Text::PasswordNotReset));
  }
}

}  // namespace quorli
