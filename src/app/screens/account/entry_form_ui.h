#pragma once

#include <string>

#include "app/core/screen/form_ui.h"

namespace quorli {

enum class AuthType : int32_t;

// A form on somebody's way in. When it is done they are signed in, and only then does it make way,
// so that they see at once what comes next.
class EntryFormUI : public FormUI {
 protected:
  // The form closes with kOk when the server has answered, whatever it says. For kToken, `otp` is
  // the token of the session that the user came in by.
  void SignInAndLeave(AuthType type, const std::string& otp = "");
};

}  // namespace quorli
