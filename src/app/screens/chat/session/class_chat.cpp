#include "app/screens/chat/session/class_chat.h"

#include "app/backend/game_center.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"

namespace quorli {

bool ClassChat::Open(const Schedule& schedule) {
  const GameCenter& store = *GetGameCenter();
  const RefPtr<ChatSession> room = store.FindScheduleChatSession(schedule.id);
  if (!room) return false;
  if (!chat_) chat_ = &MakeChild<ChatSessionUI>(screen_, SessionType::kScheduleRoom);
  auto& chat = static_cast<ChatSessionUI&>(*chat_.get());
  chat.SetChannel(store.channels.FindById(schedule.channel_id));
  chat.SetChatSession(room);
  screen_.SlideOutTo(chat);
  return true;
}

}  // namespace quorli
