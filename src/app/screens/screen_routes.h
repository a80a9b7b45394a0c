#pragma once

#include <string>
#include <vector>

#include "app/backend/records/names.h"
#include "app/core/screen/main_frame_ui.h"

namespace quorli {

// Which screens the main frame shows, and where it leads.
ScreenRoutes MakeScreenRoutes();

// These are only for somebody who is signed in.
void OpenChatRoom(const RefPtr<ChatSession>& session);
void OpenClass(const std::string& schedule_id);
// One leads to what it is about, several to their list.
void OpenNotifications(const std::vector<RefPtr<Notification>>& notifications);

}  // namespace quorli
