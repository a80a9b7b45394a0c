#pragma once

#include "app/backend/api_client.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class AboutUI;
class CustomReportUI;
class PhoneVerifyUI;
class RegisterUI;
class ResetPasswdUI;

// What the screens have in common on which somebody signs in. They help who can't yet, and follow
// every sign-in to its end: into the main frame, or to a sentence that says why not.
class SignInUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;

  void ShowRegister();

 protected:
  // Leads on when that sign-in has ended, if this screen is shown then.
  void FollowSignIn(const CallHandle& call);
  // Whether the server is about to let somebody in, or has done so.
  static bool IsOnTheWayIn();
  // The server has let the user in, but something may still be missing.
  virtual void OnSignedIn();
  // Into the main frame, as a member.
  void GoOn();
  void Complain(ScreenText text);
  // The server has said nothing, for the reason in that text.
  virtual void OnUnreachable(int32_t text) { Complain(text); }
  // It was refused, or the user has given up.
  virtual void OnSignInFailed() {}
  // The user has read why.
  virtual void OnComplaintRead() {}

 private:
  void OnSessionState(SessionState state);
  void OnFormDone();
  void Bind();
  void OnBound(const Reply& reply);
  void AskForBinding();
  void ShowForm(CustomUI& form, ResultHandler on_result);
  // Whoever leaves it unfinished is signed out.
  void ShowRequiredForm(CustomUI& form);

  RunningCall followed_;
  LazyScreen<AboutUI> privacy_{*this};  // comes before the registration
  LazyScreen<RegisterUI> register_{*this};
  LazyScreen<ResetPasswdUI> reset_password_{*this};
  LazyScreen<CustomReportUI> report_{*this};
  LazyScreen<PhoneVerifyUI> verify_phone_{*this};
  UIRef binding_;
};

}  // namespace quorli
