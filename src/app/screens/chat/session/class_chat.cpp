/*
 * Opens the chat room of a class on top of the screen that asked, provided that both the room and
 * its channel are found.
 */
#include "app/screens/chat/session/class_chat.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"

namespace quorli {

bool ClassChat::Open(const Schedule& schedule) {
  const GameCenter& store = *GetGameCenter();
  const RefPtr<ChatSession> room = store.FindScheduleChatSession(schedule.id);
  const RefPtr<Channel> channel = store.channels.FindById(schedule.channel_id);
  if (!room || !channel) return false;
  // Made on first use, then used again for other classes.
  if (!chat_) chat_ = &MakeChild<ChatSessionUI>(screen_, SessionType::kScheduleRoom);
  auto& chat = static_cast<ChatSessionUI&>(*chat_.get());
  // The channel goes first, because a new one drops the room.
  chat.SetChannel(channel);
  chat.SetChatSession(room);
  screen_.SlideOutTo(chat);
  return true;
}

}  // namespace quorli
