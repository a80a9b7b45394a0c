#pragma once

#include "app/backend/game_center.h"
#include "app/core/dialogs/custom_report_ui.h"
#include "app/core/screen/about_ui.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/account/nimbra_binding_ui.h"
#include "app/screens/account/phone_verify_ui.h"
#include "app/screens/account/register_ui.h"
#include "app/screens/account/reset_passwd_ui.h"

namespace quorli {

// What the screens have in common on which somebody signs in. They help who can't yet, and follow
// every sign-in to its end: into the main frame, or to a sentence that says why not.
class SignInUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;
  bool OnEvent(const UIEvent& event) override;
  void OnChildHidden(UI& child, DialogResult result) override;

  void ShowRegister() { Ask(*register_); }

 protected:
  // Whether the server is about to let somebody in, or has done so.
  static bool IsOnTheWayIn();
  // The server has let the user in, but something may still be missing.
  virtual void OnSignedIn();
  // Into the main frame, as a member.
  void GoOn();
  void Complain(int32_t text);
  // The user is about to be told why.
  virtual void OnSignInFailed() {}

 private:
  void OnSessionState(SessionState state);
  void OnFormDone();
  void OnAccountMade(int64_t answer);
  void Bind();
  void OnBound(BindingAnswer answer);
  void AskForBinding();
  void Ask(CustomUI& form);

  SessionState seen_state_ = SessionState::kSignedOut;
  LazyScreen<AboutUI> privacy_{*this};  // comes before the registration
  LazyScreen<RegisterUI> register_{*this};
  LazyScreen<ResetPasswdUI> reset_password_{*this};
  LazyScreen<CustomReportUI> report_{*this};
  LazyScreen<PhoneVerifyUI> verify_phone_{*this};
  UIRef binding_;
};

}  // namespace quorli
