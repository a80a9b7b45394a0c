/*
 * Adds a button to a room's bar that opens the notification list narrowed to that room, and does
 * so only when the program is hosted.
 */
#include "app/screens/notifications/room_notifications.h"

#include "app/backend/game_center.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/notifications/notification_list_ui.h"

namespace quorli {

RoomNotifications::RoomNotifications(ChatSessionUI& screen)
    : SessionPart(screen), notifications_(screen) {}

void RoomNotifications::AddButtons(std::vector<BarButton>& buttons) {
  if (!GetGameCenter()->hosted) return;
  buttons.push_back({OptionButton::kNotifications, [this] {
                       // Set at each press, since the screen's session may have changed since the
                       // buttons were made.
                       notifications_->SetSession(screen_.session());
                       screen_.SlideOutTo(*notifications_);
                     }});
}

}  // namespace quorli
