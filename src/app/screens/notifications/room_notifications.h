#pragma once

#include <vector>

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class NotificationListUI;

// Leads from a room to the notifications about it, for programs that embed this one: they have no
// other way there.
class RoomNotifications final : public SessionPart {
 public:
  explicit RoomNotifications(ChatSessionUI& screen);

  void AddButtons(std::vector<BarButton>& buttons) override;

 private:
  LazyScreen<NotificationListUI> notifications_;
};

}  // namespace quorli
