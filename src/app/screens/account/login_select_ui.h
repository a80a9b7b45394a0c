#pragma once

#include <string>

#include "app/backend/game_center.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/account/sign_in_ui.h"
#include "platform/fb_friend_fetcher.h"

namespace quorli {

class MemberLoginUI;

// Where everybody begins who isn't signed in: with an account of ours, of Facebook or of Google.
// Who was here before is let in without being asked.
class LoginSelectUI final : public SignInUI {
 public:
  const char* GetClassName() const override { return "LoginSelectUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  // While somebody else signs the user in there is nothing to choose.
  void SetSigningIn(bool signing_in);

 protected:
  void OnSignedIn() override;
  void OnUnreachable(int32_t text) override;
  void OnSignInFailed() override;

 private:
  void ShowChoices(bool show);
  void WaitForServer(bool wait);
  void TryAgain(float seconds);
  void ShowDocument(const std::string& link);
  void StartSocialSignIn(AuthType type);
  void FollowSocialSignIn(FBFriendFetcher::State state);

  LazyScreen<MemberLoginUI> member_login_{*this};
  LazyScreen<AboutUI> document_{*this};
  KW_Control* first_choice_ = nullptr;
  bool is_signing_in_ = false;
  bool has_asked_ = false;         // to be signed in with it, by pressing the button
  float seconds_to_next_try_ = 0;  // to sign in with what the last time has left; 0 for none
  AuthType social_type_ = AuthType::kFacebook;
};

// Where somebody goes who isn't signed in.
void OpenSignIn(bool show_register);

}  // namespace quorli
