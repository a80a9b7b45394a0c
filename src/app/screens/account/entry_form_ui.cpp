#include "app/screens/account/entry_form_ui.h"

#include "app/screens/account/kept_login.h"

namespace quorli {

void EntryFormUI::SignInAndLeave(AuthType type) {
  GetGameCenter()->ResetSession();
  SignInWithKept(type);
  is_done_ = true;
}

void EntryFormUI::Update(float seconds) {
  FormUI::Update(seconds);
  if (!is_done_ || GetGameCenter()->session_state() == SessionState::kSigningIn) return;
  is_done_ = false;
  FinishWith(DialogResult::kOk);
  SetVisible(false);
}

}  // namespace quorli
