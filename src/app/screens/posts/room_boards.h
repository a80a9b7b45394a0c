#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class TopicListUI;

// Leads from a room's function menu to the channel's posts and to its topics.
class RoomBoards final : public SessionPart {
 public:
  explicit RoomBoards(ChatSessionUI& screen);

 private:
  LazyScreen<BoardUI> posts_{screen_};
  LazyScreen<TopicListUI> topics_{screen_};
};

}  // namespace quorli
