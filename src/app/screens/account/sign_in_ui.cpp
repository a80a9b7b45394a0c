#include "app/screens/account/sign_in_ui.h"

#include <utility>

#include "app/core/main_frame_ui.h"
#include "app/core/version.h"
#include "app/screens/account/nimbra_binding_ui.h"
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
  OnClick("RegisterButton", [this] {
    privacy_->SetTitle(GetText(Text::PrivacyPolicy));
    privacy_->LoadDocument("privacy.html");
    privacy_->ShowModal();
  });
  OnClick("ResetPwdButton", [this] { SlideOutTo(*reset_password_); });
  OnClick("ServiceButton", [this] { report_->ShowModal(); });
  project().Find<KW_Label>("VersionLabel")->SetCaption(GetVersionText());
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
  const SavedLogin login = store.GetSavedLogin();
  if (type == AuthType::kMember) store.signIn(type, login.account, login.password);
}

void SignInUI::OnSessionState(SessionState state) {
  const AuthType type = GetGameCenter()->auth_type();
  const auto login = GetSocialLogin(type);
  if (state == SessionState::kSignedIn) {
    OnSignedIn();
  } else if (state == SessionState::kRenew && login) {
    // Who comes from elsewhere has no account of ours to begin with.
    GetGameCenter()->newAccount(type, login->id, login->token, login->name, /*test=*/false);
  } else if (state != SessionState::kSignedOut && state != SessionState::kSigningIn) {
    Complain(ExplainRefusal(state, type));
  }
}

void SignInUI::Complain(int32_t text) {
  ShowMessageBox({.text = GetText(text)});
  OnSignInFailed();
}

void SignInUI::OnSignedIn() {
  GameCenter& store = *GetGameCenter();
  if (store.user.is_verified || store.IsTestUser()) return GoOn();
  // Until then there is no session. The phone number is checked without one.
  store.ResetSession();
  SlideOutTo(*verify_phone_);
}

void SignInUI::GoOn() {
  if (!GetGameCenter()->user.is_nimbra_member) return Bind();
  MainFrameUI::Enter();
  GetRootScreen().Close();
}

// --- Becoming a member ---

void SignInUI::Bind() {
  GameCenter& store = *GetGameCenter();
  const AuthType type = store.auth_type();
  if (const auto login = GetSocialLogin(type)) {
    store.bindAccount(type, login->email, login->token);
  } else if (type == AuthType::kMember) {
    store.bindAccount(type, store.GetSavedLogin().account, store.GetSavedLogin().password);
  } else {
    store.ResetSession();
    Complain(Text::SignInExpired);
  }
}

void SignInUI::OnBound(int64_t answer) {
  constexpr int64_t kDone = 1, kMoreNeeded = 6, kBoundBefore = 7;
  if (answer == kDone || answer == kBoundBefore) return GoOn();
  if (answer == kMoreNeeded) return AskForBinding();
  GetGameCenter()->ResetSession();
  Complain(ExplainBinding(answer));
}

void SignInUI::AskForBinding() {
  const AuthType type = GetGameCenter()->auth_type();
  const auto login = GetSocialLogin(type);
  if (binding_) binding_->Close();
  auto& binding = manager().Create<NimbraBindingUI>(
      type, login ? login->email : GetGameCenter()->GetSavedLogin().account);
  binding_ = &binding;
  binding.Open(/*activate=*/false);
  AddChild(binding);
  SlideOutTo(binding);
}

// --- Answers ---

bool SignInUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kNewAccountAnswered:
      OnAccountMade(event.value);
      return true;
    case UIEventId::kBindAccountAnswered:
      OnBound(event.value);
      return true;
    default:
      return CustomUI::OnEvent(event);
  }
}

void SignInUI::OnAccountMade(int64_t answer) {
  if (answer == 1) return SignIn(GetGameCenter()->auth_type());
  Complain(Text::RegistrationFailed);
}

void SignInUI::OnChildHidden(UI& child, DialogResult result) {
  CustomUI::OnChildHidden(child, result);
  if (privacy_.Is(child)) ShowRegister();
  if (register_.Is(child) && result == DialogResult::kOk) SignIn(AuthType::kMember);
  if (!verify_phone_.Is(child) && binding_.get() != &child) return;
  // What was missing is there in the next session.
  GetGameCenter()->ResetSession();
  if (result == DialogResult::kOk) SignIn(GetGameCenter()->auth_type());
}

}  // namespace quorli
