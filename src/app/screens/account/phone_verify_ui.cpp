#include "app/screens/account/phone_verify_ui.h"

#include "app/backend/calls/account_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/backend/refusals.h"
#include "app/core/input/digit_field.h"
#include "app/core/refusal_text.h"
#include "kit/base/clock.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {
namespace {

constexpr double kSecondsBetweenCodes = 20;

}  // namespace

void PhoneVerifyUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  phone_ = Require<KW_Edit>("PhoneEdit");
  code_ = Require<KW_Edit>("CodeEdit");
  ask_button_ = Require("VerifyButton");
  use_mail_ = Require("UseEmailLabel");
  SetUpDigitField(*phone_);
  SetFields(context, {phone_, code_}, [this] { SendCode(); });
  // After the number comes the code, and that has to be asked for.
  phone_->on_key_down = [this, go_on = phone_->on_key_down](KeyCode key) {
    if (key != KeyCode::kEnter || !ask_button_->visible()) return go_on(key);
    AskForCode(/*by_mail=*/false);
    return true;
  };
  OnClick("VerifyButton", [this] { AskForCode(/*by_mail=*/false); });
  OnClick("NextButton", [this] { SendCode(); });
  OnClick("UseEmailLabel",
          [this] { Offer(Text::OfferCodeByMail, [this] { AskForCode(/*by_mail=*/true); }); });
}

void PhoneVerifyUI::OnVisibleChanged(bool visible) {
  FormUI::OnVisibleChanged(visible);
  if (!visible) return;
  ask_button_->Show();
  use_mail_->Hide();
}

void PhoneVerifyUI::KeepOtp() {
  otp_ = *GetGameCenter()->MakeRequest("verifyPhone", kSession)->GetParam("otp");
}

// The next code can be asked for when this one has had time to arrive.
void PhoneVerifyUI::Update(float seconds) {
  EntryFormUI::Update(seconds);
  if (ClockSeconds() - asked_at_ > kSecondsBetweenCodes) ask_button_->Show();
}

void PhoneVerifyUI::AskForCode(bool by_mail) {
  if (!CheckForm({{!phone_->text().empty(), Text::EnterPhoneNumber},
                  {IsValidPhoneNumber(phone_->text()), Text::InvalidPhoneNumber}})) {
    return;
  }
  Await(verifyPhone(*GetGameCenter(), otp_, phone_->text(), "", by_mail),
        [=, this](const Reply& reply) {
          if (!reply.ok()) return Tell(ExplainFailure(reply, Text::CodeNotSent));
          Tell(by_mail ? Text::CodeMailed : Text::CodeSent, [this] { code_->SetFocus(); });
          asked_at_ = ClockSeconds();
          ask_button_->Hide();
          use_mail_->Show();
        });
}

void PhoneVerifyUI::SendCode() {
  if (!CheckForm({{!phone_->text().empty(), Text::EnterPhoneNumber},
                  {!code_->text().empty(), Text::EnterCode}})) {
    return;
  }
  Await(verifyPhone(*GetGameCenter(), otp_, phone_->text(), code_->text(), /*allow_email=*/false),
        [this](const Reply& reply) {
          const bool says_nothing = !reply.answered() || reply.Is(CommonRefusal::kTooMany);
          if (says_nothing) return Tell(ExplainFailure(reply));
          if (!reply.ok()) return Tell(Text::WrongCode);
          Tell(Text::PhoneVerified, [this] { SignInAndLeave(GetGameCenter()->auth_type(), otp_); });
        });
}

}  // namespace quorli
