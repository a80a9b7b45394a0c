#include "app/screens/account/entry_form_ui.h"

#include "app/backend/game_center.h"
#include "app/screens/account/kept_login.h"

namespace quorli {

void EntryFormUI::SignInAndLeave(AuthType type) {
  GetGameCenter()->ResetSession();
  Await(SignInWithKept(type), [this](const Reply&) {
    FinishWith(DialogResult::kOk);
    SetVisible(false);
  });
}

}  // namespace quorli
