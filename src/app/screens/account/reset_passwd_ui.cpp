#include "app/screens/account/reset_passwd_ui.h"

#include <algorithm>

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
  constexpr size_t kFirst = 3, kEnd = 7;
  for (size_t i = kFirst; i < std::min(number.size(), kEnd); ++i) number[i] = '*';
  return number;
}

}  // namespace

void ResetPasswdUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  mail_ = Require<KW_Edit>("AccountEdit");
  SetUpMailField(*mail_);
  SetFields(context, {mail_}, [this] { Find(); });
  OnClick("SubmitButton", [this] { Find(); });
}

void ResetPasswdUI::Find() {
  const std::string& mail = mail_->text();
  if (!CheckForm({{!mail.empty(), Text::EnterEmail}, {IsValidEmail(mail), Text::InvalidEmail}})) {
    return;
  }
  Await(findPassword(*GetGameCenter(), mail), [this](const Reply& reply) { OnFound(reply); });
}

void ResetPasswdUI::OnFound(const Reply& reply) {
  if (reply.ok()) {
    Tell(GetText(Text::NewPasswordTexted, MaskPhoneNumber(*reply.Data<std::string>())),
         [this] { SlideBack(); });
  } else if (reply.Is(FindPasswordRefusal::kNoPhone)) {
    Offer(GetText(Text::OfferNewPassword, mail_->text()), [this] {
      Await(resetNimbraPassword(*GetGameCenter(), mail_->text()), [this](const Reply& reply) {
        if (reply.ok()) SlideBack();
      });
    });
  } else if (reply.Is(FindPasswordRefusal::kUnknownAddress)) {
    Tell(Text::UnknownAddress);
  } else {
    Tell(ExplainFailure(reply, Text::PasswordNotReset));
  }
}

}  // namespace quorli
