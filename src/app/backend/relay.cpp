// What the user's doings tell the other members, through the chat server.

#include <vector>

#include "app/backend/game_center.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {

// Run every ten seconds, and whenever there is something new to do: each call takes the next step
// towards a login.
void GameCenter::ConnectMessenger() {
  using ConnectState = CBuddyChatCommunicator::ConnectState;
  using LoginState = CBuddyChatCommunicator::LoginState;
  if (!IsSignedIn()) return;
  if (messenger_->connect_state() == ConnectState::kNone) {
    messenger_->Connect(host_.chat_server);
  } else if (messenger_->connect_state() != ConnectState::kConnected) {
    messenger_->Reconnect();
  } else if (messenger_->login_state() == LoginState::kNone) {
    std::vector<std::string> ids;
    for (const RefPtr<ChatSession>& session : chat_sessions) ids.push_back(session->id);
    messenger_->Login(GetUid(), otp_, std::move(ids));
  }
}

bool GameCenter::Relay(const std::string& session_id, RelayType type, const DocNode& body) {
  return IsSignedIn() && messenger_->SendMessage(session_id, type, body.WriteXml());
}

bool GameCenter::RelayToChannel(const std::string& channel_id, RelayType type,
                                const DocNode& body) {
  const RefPtr<Channel> channel = channels.FindById(channel_id);
  const auto room = FindChannelChatSession(channel.get(), SessionType::kChannelRoom);
  return room && Relay(room->id, type, body);
}

bool GameCenter::SendChatRead(ChatSession& session, const Chat& chat) {
  if (!IsSignedIn()) return false;
  DocNode body("chatread");
  body.WriteField("session_sn", session.id);
  body.WriteField("chat_sn", chat.id);
  Relay(session.id, RelayType::kRead, body);
  session.read_pending = true;
  return session.read_countdown <= 0 && setLastReadChat(session);
}

bool GameCenter::SendLikeEmoji(const std::string& session_id, int32_t emoji_id) {
  DocNode body("like");
  body.WriteField("session_sn", session_id);
  body.WriteField("emoji_id", emoji_id);
  return Relay(session_id, RelayType::kLike, body);
}

void GameCenter::SendViewerPresence(const std::string& session_id, const std::string& schedule_id,
                                    bool watching) {
  if (!IsSignedIn()) return;
  messenger_->SendMessage(session_id, watching ? RelayType::kWatching : RelayType::kStoppedWatching,
                          schedule_id);
}

void GameCenter::RelayChat(const DocNode& node) {
  std::string session_id;
  node.ReadField("session_id", session_id);
  Chat chat;
  chat.ReadNode(node);
  DocNode body("chat");
  chat.WriteNode(body, kRelayed);
  body.WriteField("session_sn", session_id);
  Relay(session_id, RelayType::kChat, body);
}

}  // namespace quorli
