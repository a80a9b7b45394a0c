#include "app/screens/account/phone_verify_ui.h"

#include "app/backend/game_center.h"
#include "app/screens/account/account_fields.h"
#include "kit/base/clock.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {
namespace {

constexpr double kSecondsBetweenCodes = 20;
constexpr const char* kCodeSent = "MsgCodeSent";
constexpr const char* kVerified = "MsgClose";
constexpr const char* kOfferMail = "MsgUseEmail";

}  // namespace

void PhoneVerifyUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  phone_ = project().Find<KW_Edit>("PhoneEdit");
  code_ = project().Find<KW_Edit>("CodeEdit");
  ask_button_ = project().Find("VerifyButton");
  use_mail_ = project().Find("UseEmailLabel");
  SetUpNumberField(*phone_);
  SetFields(context, {phone_, code_}, [this] { SendCode(); });
  // After the number comes the code, and that has to be asked for.
  phone_->on_key_down = [this, go_on = phone_->on_key_down](KeyCode key) {
    if (key != KeyCode::kEnter || !ask_button_->visible()) return go_on(key);
    AskForCode(/*by_mail=*/false);
    return true;
  };
  OnClick("VerifyButton", [this] { AskForCode(/*by_mail=*/false); });
  OnClick("NextButton", [this] { SendCode(); });
  OnClick("UseEmailLabel", [this] {
    ShowMessageBox({.text = GetText(Text::OfferCodeByMail),
                    .key = kOfferMail,
                    .buttons = MessageButtons::kOkCancel});
  });
}

void PhoneVerifyUI::OnVisibleChanged(bool visible) {
  FormUI::OnVisibleChanged(visible);
  if (!visible) return;
  ask_button_->Show();
  use_mail_->Hide();
}

// The next code can be asked for when this one has had time to arrive.
void PhoneVerifyUI::Update(float seconds) {
  EntryFormUI::Update(seconds);
  if (ClockSeconds() - asked_at_ > kSecondsBetweenCodes) ask_button_->Show();
}

void PhoneVerifyUI::AskForCode(bool by_mail) {
  if (!CheckForm({{!phone_->text().empty(), Text::EnterPhoneNumber}})) return;
  GetGameCenter()->verifyPhone(phone_->text(), "", by_mail);
}

void PhoneVerifyUI::SendCode() {
  if (!CheckForm({{!phone_->text().empty(), Text::EnterPhoneNumber},
                  {!code_->text().empty(), Text::EnterCode}})) {
    return;
  }
  GetGameCenter()->verifyPhone(phone_->text(), code_->text(), /*allow_email=*/false);
}

bool PhoneVerifyUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kVerifyPhoneAnswered) return FormUI::OnEvent(event);
  OnAnswer(event.value == 1, *event.Data<int>());
  return true;
}

void PhoneVerifyUI::OnAnswer(bool succeeded, int step) {
  constexpr int kAsked = 0, kVerifying = 1;
  if (step == kVerifying) {
    ShowMessageBox({.text = GetText(succeeded ? Text::PhoneVerified : Text::WrongCode),
                    .key = succeeded ? kVerified : ""});
  } else if (!succeeded) {
    ShowMessageBox({.text = GetText(Text::CodeNotSent)});
  } else {
    ShowMessageBox(
        {.text = GetText(step == kAsked ? Text::CodeSent : Text::CodeMailed), .key = kCodeSent});
    if (step != kAsked) return;
    asked_at_ = ClockSeconds();
    ask_button_->Hide();
    use_mail_->Show();
  }
}

void PhoneVerifyUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  if (request.key == kCodeSent) code_->SetFocus();
  if (request.key == kOfferMail && result == DialogResult::kOk) AskForCode(/*by_mail=*/true);
  if (request.key == kVerified) SignInAndLeave(GetGameCenter()->auth_type());
}

}  // namespace quorli
