#include "app/screens/account/sign_in_ui.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/host_hooks.h"
#include "app/backend/refusals.h"
#include "app/core/dialogs/custom_report_ui.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/about_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/core/version.h"
#include "app/screens/account/kept_login.h"
#include "app/screens/account/nimbra_binding_ui.h"
#include "app/screens/account/phone_verify_ui.h"
#include "app/screens/account/register_ui.h"
#include "app/screens/account/reset_passwd_ui.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "platform/internet_state.h"
#include "texts/account.h"

namespace quorli {
namespace {

int32_t ExplainSilence() {
  if (!InternetState::GetInstance().IsReachable()) return Text::NoNetwork;
  switch (GetGameCenter()->sign_in_fault()) {
    case HTTPRequest::Fault::kUnknownHost:
      return Text::NoSuchServer;
    case HTTPRequest::Fault::kCertificate:
      return Text::ServerNotTrusted;
    case HTTPRequest::Fault::kNeedsHttps:
      return Text::ServerNeedsHttps;
    case HTTPRequest::Fault::kNone:
    case HTTPRequest::Fault::kFile:
      return Text::NoConnection;
  }
  return Text::NoConnection;
}

// The server says little about a refusal. What it means depends on how the user has tried.
int32_t ExplainRefusal(SessionState state, AuthType type) {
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
    privacy_->SetContinueCaption(Text::GoOnToRegister);
    ShowDialog(*privacy_, [this](DialogResult) { ShowRegister(); });
  });
  OnClick("ResetPwdButton", [this] { SlideOutTo(*reset_password_); });
  OnClick("ServiceButton", [this] { report_->ShowModal(); });
  Require<KW_Label>("VersionLabel")->SetCaption(GetVersionText());
  WhenLeft([this] { followed_ = {}; });
}

void SignInUI::FollowSignIn(const CallHandle& call) {
  if (!call || followed_) return;
  followed_ = call;
  Await(call, [this](const Reply&) {
    if (IsVisible()) OnSessionState(GetGameCenter()->session_state());
  });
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
    Await(GetGameCenter()->newAccount(type, login->id, login->token, login->name, /*test=*/false),
          [=, this](const Reply& reply) {
            if (reply.ok()) return FollowSignIn(SignInWithKept(type));
            if (reply.Is(NewAccountRefusal::kAddressTaken)) return Complain(Text::AccountExists);
            Complain(ExplainFailure(reply, Text::RegistrationFailed));
          });
  } else if (state == SessionState::kFailed) {
    OnUnreachable(ExplainSilence());
  } else if (state != SessionState::kSignedOut && state != SessionState::kSigningIn) {
    Complain(ExplainRefusal(state, type));
  }
}

void SignInUI::Complain(ScreenText text) {
  const bool is_kicked = GetGameCenter()->session_state() == SessionState::kEnded;
  OnSignInFailed();
  Tell(text, [=, this] {
    OnComplaintRead();
    AppNotifyHost(is_kicked ? HostState::kLeft : HostState::kFailed);
  });
}

void SignInUI::OnSignedIn() {
  GameCenter& store = *GetGameCenter();
  if (store.user.is_verified || store.IsTestUser()) return GoOn();
  // Until then there is no session. Its token only serves to confirm the phone number.
  verify_phone_->KeepOtp();
  store.ResetSession();
  ShowRequiredForm(*verify_phone_);
}

void SignInUI::GoOn() {
  if (!GetGameCenter()->user.is_nimbra_member) return Bind();
  MainFrameUI::Enter();
  GetRootScreen().Close();
  AppNotifyHost(HostState::kSignedIn);
}

// --- Becoming a member ---

void SignInUI::Bind() {
  SetActive(true);
  GameCenter& store = *GetGameCenter();
  const AuthType type = store.auth_type();
  const auto on_bound = [this](const Reply& reply) { OnBound(reply); };
  if (const auto login = GetSocialLogin(type)) {
    Await(store.bindAccount(type, login->email, login->token), on_bound);
  } else if (type == AuthType::kMember) {
    Await(store.bindAccount(type, store.GetSavedLogin().account, store.GetSavedLogin().password),
          on_bound);
  } else {
    store.ResetSession();
    Complain(Text::SignInExpired);
  }
}

void SignInUI::OnBound(const Reply& reply) {
  if (IsBound(reply)) return GoOn();
  if (reply.Is(BindAccountRefusal::kMoreNeeded)) return AskForBinding();
  GetGameCenter()->ResetSession();
  Complain(ExplainBinding(reply));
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
  ShowRequiredForm(binding);
}

// --- Forms ---

// In place of the form before, or of this screen.
void SignInUI::ShowForm(CustomUI& form, ResultHandler on_result) {
  if (IsVisible()) return SlideOutTo(form, std::move(on_result));
  ExpectResult(form, std::move(on_result));
  form.SetParentScreen(this);
  form.SetActive(true);
  form.FadeIn();
}

void SignInUI::ShowRegister() {
  ShowForm(*register_, [this] { OnFormDone(); });
}

void SignInUI::ShowRequiredForm(CustomUI& form) {
  ShowForm(form, [this](DialogResult result) {
    if (result == DialogResult::kOk) return OnFormDone();
    GetGameCenter()->ResetSession();
    OnSignInFailed();
  });
}

// The server has answered by now. This screen is only needed when somebody isn't let in.
void SignInUI::OnFormDone() {
  const SessionState state = GetGameCenter()->session_state();
  if (state != SessionState::kSignedIn) SetActive(true);
  if (GetGameCenter()->session_state() != SessionState::kSigningIn) OnSessionState(state);
}

}  // namespace quorli
