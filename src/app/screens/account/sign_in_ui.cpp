#include "app/screens/account/sign_in_ui.h"

#include <utility>

#include "app/core/screen/main_frame_ui.h"
#include "app/core/version.h"
#include "app/screens/account/kept_login.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "platform/internet_state.h"
#include "texts/account.h"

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

bool SignInUI::IsOnTheWayIn() {
  return GetGameCenter()->IsSignedIn() ||
         GetGameCenter()->session_state() == SessionState::kSigningIn;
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
  OnSignInFailed();
  ShowMessageBox({.text = GetText(text)});
}

void SignInUI::OnSignedIn() {
  GameCenter& store = *GetGameCenter();
  if (store.user.is_verified || store.IsTestUser()) return GoOn();
  // Until then there is no session. The phone number is checked without one.
  store.ResetSession();
  Ask(*verify_phone_);
}

void SignInUI::GoOn() {
  if (!GetGameCenter()->user.is_nimbra_member) return Bind();
  MainFrameUI::Enter();
  GetRootScreen().Close();
}

// --- Becoming a member ---

void SignInUI::Bind() {
  SetActive(true);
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

void SignInUI::OnBound(BindingAnswer answer) {
  if (answer == BindingAnswer::kDone || answer == BindingAnswer::kDoneBefore) return GoOn();
  if (answer == BindingAnswer::kMoreNeeded) return AskForBinding();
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
  Ask(binding);
}

// In place of the form before, or of this screen.
void SignInUI::Ask(CustomUI& form) {
  if (IsVisible()) return SlideOutTo(form);
  form.SetParentScreen(this);
  form.SetActive(true);
  form.FadeIn();
}

// --- Answers ---

bool SignInUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kNewAccountAnswered:
      OnAccountMade(event.value);
      return true;
    case UIEventId::kBindAccountAnswered:
      OnBound(static_cast<BindingAnswer>(event.value));
      return true;
    default:
      return CustomUI::OnEvent(event);
  }
}

void SignInUI::OnAccountMade(int64_t answer) {
  if (answer == 1) return SignInWithKept(GetGameCenter()->auth_type());
  Complain(Text::RegistrationFailed);
}

void SignInUI::OnChildHidden(UI& child, DialogResult result) {
  CustomUI::OnChildHidden(child, result);
  if (privacy_.Is(child)) ShowRegister();
  const bool was_asked = verify_phone_.Is(child) || binding_.get() == &child;
  if (result == DialogResult::kOk && (was_asked || register_.Is(child))) {
    OnFormDone();
  } else if (was_asked) {
    GetGameCenter()->ResetSession();
  }
}

// The server has answered by now. This screen is only needed when somebody isn't let in.
void SignInUI::OnFormDone() {
  const SessionState state = GetGameCenter()->session_state();
  if (state != SessionState::kSignedIn) SetActive(true);
  if (GetGameCenter()->session_state() != SessionState::kSigningIn) OnSessionState(state);
}

}  // namespace quorli
