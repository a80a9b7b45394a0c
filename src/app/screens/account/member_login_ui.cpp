#include "app/screens/account/member_login_ui.h"

#include "app/backend/game_center.h"
#include "app/core/screen/form_ui.h"
#include "app/screens/account/account_fields.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {

void MemberLoginUI::BindControls(ContextObjects& context) {
  SignInUI::BindControls(context);
  mail_ = Require<KW_Edit>("AccountEdit");
  password_ = Require<KW_Edit>("PassEdit");
  SetUpMailField(*mail_);
  SetUpPasswordField(*password_);
  // Nobody can add to a password that they don't see, so what is typed takes the kept one's place.
  password_->accepts_character = [this, accepts = password_->accepts_character](auto character) {
    if (!accepts(character)) return false;
    if (has_kept_password_) password_->SetText("");
    return true;
  };
  LinkFields({mail_, password_}, [this] { Login(); });
  BindFieldButtons();
  OnClick("LoginButton", [this] { Login(); });
  OnClick("BackButton", [this] { SlideBack(); });
  Handle(UIEventId::kBackRequested, [this](const UIEvent&) {
    SlideBack();
    return true;
  });
}

// What changes a field stands in it, while there is something to change.
void MemberLoginUI::BindFieldButtons() {
  KW_Control* const clear_mail = Require("ClearAccountPanel");
  clear_mail->Hide();
  mail_->on_text_changed = [=, this] { clear_mail->SetVisible(!mail_->text().empty()); };
  password_->on_text_changed = [this] { OnPasswordChanged(); };
  ClearOnClick("ClearAccountPanel", *mail_);
  ClearOnClick("ClearPassPanel", *password_);
  eye_ = Require<KW_Button>("EyeButton");
  eye_->on_click = [this] {
    ShowPassword(*password_, eye_->down());
    if (!eye_->focused()) password_->SetFocus();  // unless Tab had led to the eye
  };
}

// The eye uncovers only what was typed.
void MemberLoginUI::OnPasswordChanged() {
  has_kept_password_ &= !password_->text().empty();
  Require("ClearPassPanel")->SetVisible(!password_->text().empty());
  eye_->SetVisible(!password_->text().empty() && !has_kept_password_);
}

void MemberLoginUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  Fill();
  FollowSignIn(GetGameCenter()->GetRunningSignIn());
  if (!IsOnTheWayIn()) GetGameCenter()->ResetSession();
}

void MemberLoginUI::Fill() {
  GameCenter& store = *GetGameCenter();
  const SavedLogin& login = store.GetSavedLogin();
  // Whoever comes back with a new password needn't type the address again.
  if (mail_->text().empty() && store.remember_account) mail_->SetText(login.account);
  const bool is_other = !mail_->text().empty() && mail_->text() != login.account;
  password_->SetText(store.remember_pwd && !is_other ? login.password : "");
  has_kept_password_ = true;
  eye_->SetDown(false);
  ShowPassword(*password_, false);
  OnPasswordChanged();
  password_->SetCaret(password_->text().size());
  (mail_->text().empty() ? mail_ : password_)->SetFocus();
  for (const auto& [name, setting] : {std::pair("AccountSwitch", &store.remember_account),
                                      std::pair("PassSwitch", &store.remember_pwd)}) {
    auto* const box = Require<KW_CheckBox>(name);
    box->SetChecked(*setting);
    box->on_click = [box, setting] {
      *setting = box->checked();
      GetGameCenter()->SaveStateSoon();
    };
  }
}

void MemberLoginUI::Login() {
  if (!CheckForm({{!mail_->text().empty(), Text::EnterEmail},
                  {!password_->text().empty(), Text::EnterPassword}})) {
    return;
  }
  FollowSignIn(GetGameCenter()->signIn(AuthType::kMember, mail_->text(), password_->text()));
}

void MemberLoginUI::OnComplaintRead() { password_->SetFocus(); }

}  // namespace quorli
