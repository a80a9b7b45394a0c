#include "app/screens/account/entry_form_ui.h"

#include "app/backend/game_center.h"
#include "app/screens/account/kept_login.h"

namespace quorli {

void EntryFormUI::SignInAndLeave(AuthType type, const std::string& otp) {
  GameCenter& store = *GetGameCenter();
  store.ResetSession();
  const CallHandle call =
      type == AuthType::kToken ? store.signIn(type, store.GetUid(), otp) : SignInWithKept(type);
  Await(call, [this](const Reply&) {
    FinishWith(DialogResult::kOk);
    SetVisible(false);
  });
}

}  // namespace quorli
