#include "app/screens/account/login_select_ui.h"

#include "app/backend/game_center.h"
#include "app/core/screen/about_ui.h"
#include "app/core/screen/find_screen.h"
#include "app/core/update_offer.h"
#include "app/screens/account/kept_login.h"
#include "app/screens/account/member_login_ui.h"
#include "kit/base/text_table.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/account.h"

namespace quorli {

void LoginSelectUI::BindControls(ContextObjects& context) {
  SignInUI::BindControls(context);
  first_choice_ = Require("MemberButton");
  first_choice_->SetFocusable(true);
  // Who was only kept out by the network needn't sign in anew.
  OnClick("MemberButton", [this] {
    has_asked_ = true;
    const CallHandle call = GetGameCenter()->SignInWithToken();
    call ? FollowSignIn(call) : SlideOutTo(*member_login_);
  });
  OnClick("FacebookButton", [this] { StartSocialSignIn(AuthType::kFacebook); });
  OnClick("GoogleButton", [this] { StartSocialSignIn(AuthType::kGoogle); });
  Require<KW_HTMLViewer>("InfoHTML")->on_link = [this](const std::string& link) {
    ShowDocument(link);
  };
  EachFrame([this](float seconds) { TryAgain(seconds); });
  Listen(UIEventId::kSocialStateChanged, [this](const UIEvent& event) {
    FollowSocialSignIn(static_cast<FBFriendFetcher::State>(event.value));
  });
}

// The choices come when they are needed, so that nobody sees them flash by.
void LoginSelectUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  has_asked_ = false;
  WaitForServer(false);
  GameCenter& store = *GetGameCenter();
  Await(store.appBuild(), [this](const Reply&) {
    if (!is_signing_in_) OfferUpdate(*this);
  });
  FollowSignIn(IsOnTheWayIn() ? store.GetRunningSignIn() : store.SignInWithToken());
  ShowChoices(!is_signing_in_ && !IsOnTheWayIn());
}

void LoginSelectUI::SetSigningIn(bool signing_in) {
  is_signing_in_ = signing_in;
  ShowChoices(!signing_in);
}

void LoginSelectUI::OnSignedIn() {
  if (is_signing_in_) return GoOn();
  SignInUI::OnSignedIn();
}

void LoginSelectUI::OnSignInFailed() {
  SetSigningIn(false);
  // While our server is out of reach, nothing speaks against the account.
  if (GetGameCenter()->session_state() != SessionState::kFailed) ForgetSocialLogin();
}

// The network may only be coming up: whoever was here before gets in as soon as it is there, and is
// told why not when they press the button.
void LoginSelectUI::OnUnreachable(int32_t text) {
  const bool may_pass = text != Text::ServerNotTrusted && text != Text::ServerNeedsHttps;
  const bool waits = may_pass && GetGameCenter()->auth_type() == AuthType::kToken;
  WaitForServer(waits);
  waits && !has_asked_ ? OnSignInFailed() : Complain(text);
}

void LoginSelectUI::WaitForServer(bool wait) {
  constexpr float kSecondsBetweenTries = 5;
  seconds_to_next_try_ = wait ? kSecondsBetweenTries : 0;
  Require("WaitingLabel")->SetVisible(wait);
}

void LoginSelectUI::TryAgain(float seconds) {
  if (seconds_to_next_try_ <= 0 || !manager().IsInFront(*this)) return;
  seconds_to_next_try_ -= seconds;
  if (seconds_to_next_try_ > 0) return;
  has_asked_ = false;
  const CallHandle call = GetGameCenter()->SignInWithToken(/*busy=*/false);
  call ? FollowSignIn(call) : WaitForServer(false);
}

void LoginSelectUI::ShowChoices(bool show) {
  for (const auto& object : project().objects()) {
    KW_Control& control = object->control();
    if (control.top() >= first_choice_->top()) control.SetVisible(show);
  }
  if (show) first_choice_->SetFocus();
}

void LoginSelectUI::ShowDocument(const std::string& link) {
  document_->SetTitle(GetText(link == "eula" ? Text::LicenseAgreement : Text::PrivacyPolicy));
  document_->LoadDocument(link + ".html");
  document_->ShowModal();
}

// --- Facebook and Google ---

void LoginSelectUI::StartSocialSignIn(AuthType type) {
  GetGameCenter()->ResetSession();
  social_type_ = type;
  if (GetSocialLogin(type)) return FollowSignIn(SignInWithKept(type));
  GetSocialFetcher(type)->Login();
}

void LoginSelectUI::FollowSocialSignIn(FBFriendFetcher::State state) {
  using State = FBFriendFetcher::State;
  switch (state) {
    case State::kSignedIn:
      return FollowSignIn(SignInWithKept(social_type_));
    case State::kFailed:
      return Complain(Text::SocialSignInFailed);
    case State::kNoNetwork:
      return Complain(Text::NoConnection);
    case State::kCancelled:
      return ForgetSocialLogin();
    default:
      return;
  }
}

void OpenSignIn(bool show_register) {
  UIManager& manager = *GetUIManager();
  auto* screen = FindScreen<LoginSelectUI>(manager);
  if (!screen) {
    screen = &manager.Create<LoginSelectUI>();
    screen->Open(/*activate=*/false);
  }
  screen->SetSigningIn(false);
  if (show_register) return screen->ShowRegister();
  screen->SetActive(true);
}

}  // namespace quorli
