#include "app/screens/account/change_passwd_ui.h"

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/account/account_fields.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/account.h"

namespace quorli {
namespace {

constexpr const char* kChanged = "MsgClose";

}  // namespace

void ChangePasswdUI::BindControls(ContextObjects& context) {
  FormUI::BindControls(context);
  password_ = project().Find<KW_Edit>("PassEdit");
  confirmation_ = project().Find<KW_Edit>("ConfirmEdit");
  SetUpPasswordField(*password_);
  SetUpPasswordField(*confirmation_);
  SetFields(context, {password_, confirmation_}, [this] { Change(); });
  OnClick("SubmitButton", [this] { Change(); });
}

void ChangePasswdUI::OnVisibleChanged(bool visible) {
  FormUI::OnVisibleChanged(visible);
  if (!visible) return;
  MainFrameUI::ShowOptionButtons({OptionButton::kBack});
  MainFrameUI::SetTitle(GetText(Text::ChangePassword));
}

void ChangePasswdUI::Change() {
  const std::string& password = password_->text();
  if (!CheckForm({{!password.empty(), Text::EnterNewPassword},
                  {HasPasswordLength(password), Text::PasswordLength},
                  {IsValidPassword(password), Text::PasswordCharacters},
                  {!confirmation_->text().empty(), Text::ConfirmNewPassword},
                  {confirmation_->text() == password, Text::NewPasswordsDiffer}})) {
    return;
  }
  GetGameCenter()->modifyPassword(password);
}

bool ChangePasswdUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kModifyPasswordAnswered) return FormUI::OnEvent(event);
  if (event.value == 1) {
    ShowMessageBox({.text = GetText(Text::PasswordChanged), .key = kChanged});
  } else {
    ShowMessageBox({.text = GetText(Text::PasswordNotChanged)});
  }
  return true;
}

void ChangePasswdUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  if (request.key == kChanged) SlideBack();
}

}  // namespace quorli
