// Rooms, what they are to the user, and how far everybody has read.

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "kit/base/date_time.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getChatSessionList(const Channel* channel) {
  const std::string channel_id = channel ? channel->id : "";
  const float seconds = chat_sessions.countdown;
  const CallHandle call = Fill(
      chat_sessions, {"getChatSessionList", kMember, kChatSessionListAnswered},
      {ApiParam::IfAny("channel_sn", channel_id), {"has_hidden", hosted}},
      [=, this](Answer& answer) {
        chat_sessions.MergeFromNode(answer.node, "session_list",
                                    /*keep=*/!channel_id.empty());
        for (const DocNode& node : answer.node.children()) {
          ChatSession answered;
          answered.ReadNode(node);
          const RefPtr<ChatSession> known = chat_sessions.FindById(answered.id);
          if (known) known->TakeUnreadCount(answered);
        }
        for (const RefPtr<ChatSession>& session : chat_sessions) {
          messenger_->JoinSession(session->id);
          // Perhaps only the answer to a message was lost.
          const auto unsent = outbox_->GetMessages(OutboxAddress::Of(*session));
          const std::string last = session->GetChatIdBeforeGap();
          if (std::ranges::none_of(unsent, &OutgoingMessage::HasFailed)) continue;
          getChatList(*session, {last.empty() ? Page() : Page{.max_count = 0, .first_id = last}});
        }
      });
  if (channel) chat_sessions.countdown = seconds;  // the others aren't put off by it
  return call;
}

CallHandle GameCenter::getPublicChatSessionList(const std::string& channel_ids,
                                                const std::string& last_read_time) {
  return Ask({"getPublicChatSessionList", kAnyState | kInBackground},
             {{"channelList", channel_ids}, {"lastReadTime", last_read_time}},
             [this](Answer& answer) {
               public_chat_sessions.MergeFromNode(answer.node, "session_list", /*keep=*/false);
               for (const RefPtr<ChatSession>& session : public_chat_sessions) {
                 session->RecountUnread();
               }
             });
}

CallHandle GameCenter::getLastChatList(RefPtr<ChatSession> session, bool throttled) {
  constexpr double kMinSeconds = 60;
  if (!session || session->id.empty()) return {};
  const std::tm now = LocalTimeNow();
  if (throttled && IsTimeSet(session->last_reads_time)) {
    // Less than 0 when somebody has set the clock back.
    const double seconds = SecondsBetween(now, session->last_reads_time);
    if (seconds >= 0 && seconds < kMinSeconds) return {};
  }
  const CallHandle call =
      Fill(session->last_reads, {"getLastChatList", kMember | kInBackground},
           {{"session_sn", session->id}}, [session](Answer& answer) {
             session->last_reads.MergeFromNode(answer.node, "list", /*keep=*/true);
             session->RecountReadCounts();
           });
  if (call) session->last_reads_time = now;
  return call;
}

CallHandle GameCenter::joinChat(const Channel& channel, SessionType type,
                                const std::string& peer_uid) {
  constexpr int kAlreadyThere = 5;
  const std::string peer = type == SessionType::kOwnerRoom ? peer_uid : "";
  return Ask({"joinChat", kMember | kAnyState, kJoinChatAnswered},
             {{"channel_sn", channel.id}, {"type", type}, ApiParam::IfAny("peer_uid", peer)},
             [this](Answer& answer) {
               const DocNode* node = answer.node.Find("session");
               if (!node || (!answer.Succeeded() && answer.state != kAlreadyThere)) return;
               const RefPtr<ChatSession> session = TakeSession(*node);
               DocNode body("session");
               session->WriteNode(body, kRelayed);
               Relay(session->id, RelayType::kSession, body);
               answer.data = session;
             });
}

// Returns the room that an answer brings, known or new, and joins it on the chat server.
RefPtr<ChatSession> GameCenter::TakeSession(const DocNode& node) {
  const auto session = MakeRef<ChatSession>();
  session->ReadNode(node);
  RefPtr<ChatSession> known = chat_sessions.FindById(session->id);
  if (!known) {
    chat_sessions.Add(session);
    chat_sessions.MarkChanged();
    known = session;
  }
  messenger_->JoinSession(known->id);
  known->TakeUnreadCount(*session);
  return known;
}

CallHandle GameCenter::setChatSessionPinned(const ChatSession& session, bool pinned) {
  return Ask({"setChatSessionPinned", kMember | kBusy, kSetChatSessionPinnedAnswered, false},
             {{"session_sn", session.id}, {"enabled", pinned}}, [=, this](Answer& answer) {
               const RefPtr<ChatSession> known = chat_sessions.FindById(answer.Sent("session_sn"));
               if (!known) return;
               known->is_pinned = pinned;
               chat_sessions.MarkChanged();
               answer.data = pinned;
             });
}

CallHandle GameCenter::setChatSessionHidden(const ChatSession& session, bool hidden) {
  return Ask({"setChatSessionHidden", kMember | kBusy, kSetChatSessionHiddenAnswered, false},
             {{"session_sn", session.id}, {"hidden", hidden}}, [=, this](Answer& answer) {
               const RefPtr<ChatSession> known = chat_sessions.FindById(answer.Sent("session_sn"));
               if (known) known->is_hidden = hidden;
               chat_sessions.MarkChanged();
               answer.data = hidden;
             });
}

// For all members, who hear of it.
CallHandle GameCenter::setChatSessionMuted(const ChatSession& session, bool muted) {
  return Ask({"setChatSessionMuted", kMember | kBusy},
             {{"session_sn", session.id}, {"muted", muted}}, [=, this](Answer& answer) {
               const RefPtr<ChatSession> known = chat_sessions.FindById(answer.Sent("session_sn"));
               if (!known) return;
               known->is_muted = muted;
               chat_sessions.MarkChanged();
               DocNode body("mute");
               body.WriteField("session_sn", known->id);
               body.WriteField("muted", muted);
               Relay(known->id, RelayType::kMuted, body);
               PostEvent(kChatSessionMuteChanged, 0, known);
             });
}

bool GameCenter::setLastReadChat(ChatSession& session) {
  const CallHandle call = Ask({"setLastReadChat", kSigned},
                              {{"session_sn", session.id}, {"chat_sn", session.last_read_chat}});
  if (!call) return false;
  ++read_marks_in_flight_;
  call.Then([this, session = RefPtr(&session)](const Reply& reply) {
    --read_marks_in_flight_;
    if (!reply.answered()) session->read_pending = true;
  });
  session.read_countdown = 10;
  session.read_pending = false;
  return true;
}

void GameCenter::FlushReadMarks(float seconds) {
  for (const RefPtr<ChatSession>& session : chat_sessions) {
    session->read_countdown -= seconds;
    if (session->read_pending && session->read_countdown <= 0) setLastReadChat(*session);
  }
}

}  // namespace quorli
