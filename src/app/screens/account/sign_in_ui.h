#pragma once

#include "app/backend/game_center.h"
#include "app/core/custom_ui.h"
#include "app/core/lazy_screen.h"
#include "app/screens/account/register_ui.h"

namespace quorli {

// What the screens have in common on which somebody signs in. They lead to a new account, and follow
// every sign-in to its end: the main frame, or a sentence that says why not.
class SignInUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;
  bool OnEvent(const UIEvent& event) override;
  void OnChildHidden(UI& child, DialogResult result) override;

  void ShowRegister() { SlideOutTo(*register_); }

 protected:
  // With what is kept for this way of signing in.
  void SignIn(AuthType type);
  // The store has a session: the user is let in when nothing is missing.
  virtual void OnSignedIn();
  void Complain(int32_t text);
  // The user has been told why.
  virtual void OnSignInFailed() {}

 private:
  void OnSessionState(SessionState state);
  void OnNewAccount(int64_t answer);
  void EnterMainFrame();

  SessionState seen_state_ = SessionState::kSignedOut;
  LazyScreen<RegisterUI> register_{*this};
};

}  // namespace quorli
