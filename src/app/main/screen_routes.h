#pragma once

#include "app/backend/records/names.h"
#include "app/core/screen/main_frame_ui.h"

namespace quorli {

// Which screens the main frame shows, and where it leads.
ScreenRoutes MakeScreenRoutes();

// Only for somebody who is signed in.
void OpenChatRoom(const RefPtr<ChatSession>& session);

}  // namespace quorli
