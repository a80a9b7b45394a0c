// What the user's doings tell the other members, through the chat server.

#include <utility>
#include <vector>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {
namespace {

// A like or an effect is over at once. Whatever else has happened, the others have to hear some
// time.
bool IsMomentary(RelayType type) {
  return type == RelayType::kLike || type == RelayType::kChatEffect;
}

}  // namespace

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
  if (!IsSignedIn()) return false;
  std::string text = body.WriteXml();
  const bool is_sent = messenger_->SendMessage(session_id, type, text);
  if (!IsMomentary(type)) relays_.push_back({session_id, type, std::move(text)});
  return is_sent;
}

// After a login: what had to wait for it, and what was sent into a line that may have been dead.
void GameCenter::RelayAgain() {
  for (const KeptRelay& relay : relays_) {
    messenger_->SendMessage(relay.session_id, relay.type, relay.body);
  }
  for (const auto& [session_id, schedule_id] : watched_) {
    messenger_->SendMessage(session_id, RelayType::kWatching, schedule_id);
  }
}

bool GameCenter::IsInTouch() const {
  return messenger_->login_state() == CBuddyChatCommunicator::LoginState::kLoggedIn;
}

void GameCenter::ForgetOldRelays(float seconds) {
  if (!IsInTouch()) return;
  std::erase_if(relays_, [=](KeptRelay& relay) { return (relay.seconds_left -= seconds) <= 0; });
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
  body.WriteField("seq", chat.seq);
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
  watched_.erase(session_id);
  if (watching) watched_[session_id] = schedule_id;
  messenger_->SendMessage(session_id, watching ? RelayType::kWatching : RelayType::kStoppedWatching,
                          schedule_id);
}

void GameCenter::RelayChat(const std::string& session_id, const Chat& chat) {
  DocNode body("chat");
  chat.WriteNode(body, kRelayed);
  body.WriteField("session_sn", session_id);
  Relay(session_id, RelayType::kChat, body);
}

void GameCenter::RelayChat(const DocNode& node) {
  std::string session_id;
  node.ReadField("session_id", session_id);
  Chat chat;
  chat.ReadNode(node);
  RelayChat(session_id, chat);
}

// To the members of the class's channel.
void GameCenter::RelaySchedule(const Schedule& schedule, RelayType type, DocNode& body) {
  body.WriteField("schedule_sn", schedule.id);
  body.WriteField("channel_sn", schedule.channel_id);
  RelayToChannel(schedule.channel_id, type, body);
}

}  // namespace quorli
