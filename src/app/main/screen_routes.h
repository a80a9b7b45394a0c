#pragma once

#include "app/backend/records/chat.h"
#include "app/core/main_frame_ui.h"

namespace quorli {

// Which screens the main frame shows, and where it leads.
ScreenRoutes MakeScreenRoutes();

// Where somebody goes who isn't signed in.
void OpenSignIn(bool show_register);
// Only for somebody who is.
void OpenChatRoom(const RefPtr<ChatSession>& session);

}  // namespace quorli
