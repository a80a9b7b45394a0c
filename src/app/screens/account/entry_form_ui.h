#pragma once

#include "app/backend/game_center.h"
#include "app/core/screen/form_ui.h"

namespace quorli {

// A form on somebody's way in. When it is done they are signed in, and only then does it make way,
// so that they see at once what comes next.
class EntryFormUI : public FormUI {
 public:
  void Update(float seconds) override;

 protected:
  // The form closes with kOk when the server has answered, whatever it says.
  void SignInAndLeave(AuthType type);

 private:
  bool is_done_ = false;
};

}  // namespace quorli
