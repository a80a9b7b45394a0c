#include "app/screens/account/sign_in_ui.h"

#include <utility>

#include "app/core/main_frame_ui.h"
#include "app/core/version.h"
#include "app/screens/account/social_login.h"
#include "kit/base/text_table.h"
#include "kit/ui/label.h"
#include "platform/internet_state.h"

namespace quorli {
namespace {

// The server says little about a refusal. What it means depends on how the user has tried.
int32_t ExplainRefusal(SessionState state, AuthType type) {
  if (state == SessionState::kFailed) {
    return InternetState::GetInstance().IsReachable() ? Text::NoConnection : Text::NoNetwork;
  }
  if (state == SessionState::kEnded || type == AuthType::kToken) return Text::SignInExpired;
  if (IsSocial(type)) return Text::SocialSignInFailed;
  if (state == SessionState::kDenied) return Text::WrongPassword;
  if (state == SessionState::kRenew) return Text::UnknownAccount;
  return Text::SignInFailed;
}

}  // namespace

void SignInUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  OnClick("RegisterButton", [this] { ShowRegister(); });
  if (auto* const version = project().Find<KW_Label>("VersionLabel")) {
    version->SetCaption(GetVersionText());
  }
}

// What has happened before is not told again.
void SignInUI::OnVisibleChanged(bool visible) {
  if (visible) seen_state_ = GetGameCenter()->session_state();
}

void SignInUI::Update(float seconds) {
  CustomUI::Update(seconds);
  const SessionState state = GetGameCenter()->session_state();
  if (IsVisible() && std::exchange(seen_state_, state) != state) OnSessionState(state);
}

void SignInUI::SignIn(AuthType type) {
  GameCenter& store = *GetGameCenter();
  if (const auto login = GetSocialLogin(type)) return store.signIn(type, login->id, login->token);
  const SavedLogin& login = store.GetSavedLogin();
  if (type == AuthType::kMember) store.signIn(type, login.account, login.password);
}

void SignInUI::OnSessionState(SessionState state) {
  const AuthType type = GetGameCenter()->auth_type();
  switch (state) {
    case SessionState::kSignedOut:
    case SessionState::kSigningIn:
      return;
    case SessionState::kSignedIn:
      return OnSignedIn();
    case SessionState::kRenew:
      // Who comes from elsewhere has no account of ours to begin with.
      if (const auto login = GetSocialLogin(type)) {
        GetGameCenter()->newAccount(type, login->id, login->token, login->name, /*test=*/false);
        return;
      }
      [[fallthrough]];
    default:
      Complain(ExplainRefusal(state, type));
  }
}

void SignInUI::Complain(int32_t text) {
  ShowMessageBox({.text = GetText(text)});
  OnSignInFailed();
}

void SignInUI::OnSignedIn() { EnterMainFrame(); }

void SignInUI::EnterMainFrame() {
  MainFrameUI::Enter();
  GetRootScreen().Close();
}

bool SignInUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  if (event.id != UIEventId::kNewAccountAnswered) return CustomUI::OnEvent(event);
  OnNewAccount(event.value);
  return true;
}

void SignInUI::OnNewAccount(int64_t answer) {
  if (answer == 1) return SignIn(GetGameCenter()->auth_type());
  Complain(Text::RegistrationFailed);
}

void SignInUI::OnChildHidden(UI& child, DialogResult result) {
  CustomUI::OnChildHidden(child, result);
  if (register_.Is(child) && result == DialogResult::kOk) SignIn(AuthType::kMember);
}

}  // namespace quorli
