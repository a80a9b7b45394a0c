// Rooms, what they are to the user, and how far everybody has read.

#include "app/backend/calls/chat_session_calls.h"

#include "app/backend/calls/chat_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "kit/base/date_time.h"
#include "messenger/buddy_chat_client.h"
#include "platform/service.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle getChatSessionList(GameCenter& store, const Channel* channel) {
  const std::string channel_id = channel ? channel->id : "";
  // Saved before Fill touches the list, so that a fetch for one channel can put back the time at
  // which the full list is due.
  const float seconds = store.chat_sessions.countdown;
  const CallHandle call =
      store.Fill(store.chat_sessions, {"getChatSessionList", kMember, kChatSessionListAnswered},
                 {ApiParam::IfAny("channel_sn", channel_id), {"has_hidden", store.hosted}},
                 [=, &store](Answer& answer) {
                   // A full fetch replaces the list, so rooms the user is no longer in go away.
                   // With a channel given, the answer is about that channel's rooms, and the
                   // others must be kept.
                   store.chat_sessions.MergeFromNode(answer.node, "session_list",
                                                     /*keep=*/!channel_id.empty());
                   store.has_all_rooms |= channel_id.empty();
                   // The counts are handed over apart from the merge: the node is read into a
                   // throwaway record and the listed room takes its count from there. The merge
                   // must come first, or rooms that are new to the list wouldn't be found.
                   for (const DocNode& node : answer.node.children()) {
                     ChatSession answered;
                     answered.ReadNode(node);
                     const RefPtr<ChatSession> known = store.chat_sessions.FindById(answered.id);
                     if (known) known->TakeUnreadCount(answered);
                   }
                   // The rooms are joined before the outbox sends, so that chats without an answer
                   // go out once their rooms are known.
                   for (const RefPtr<ChatSession>& session : store.chat_sessions)
                     store.JoinRoom(*session);
                   store.outbox().SendUnanswered();
                 });
  if (channel) store.chat_sessions.countdown = seconds;  // the others aren't put off by it
  return call;
}

CallHandle getPublicChatSessionList(GameCenter& store, const std::string& channel_ids,
                                    const std::string& last_read_time) {
  return store.Ask(
      {"getPublicChatSessionList", kAnyState | kInBackground},
      {{"channelList", channel_ids}, {"lastReadTime", last_read_time}}, [&store](Answer& answer) {
        store.public_chat_sessions.MergeFromNode(answer.node, "session_list", /*keep=*/false);
        for (const RefPtr<ChatSession>& session : store.public_chat_sessions) {
          // The unread counts are worked out here for the records just merged, which stand in a
          // list apart from the user's own rooms.
          session->RecountUnread();
        }
      });
}

CallHandle getLastChatList(GameCenter& store, RefPtr<ChatSession> session, bool throttled) {
  constexpr double kMinSeconds = 60;
  if (!session || session->id.empty()) return {};
  const std::tm now = LocalTimeNow();
  if (throttled && IsTimeSet(session->last_reads_time)) {
    // Less than 0 when somebody has set the clock back.
    const double seconds = SecondsBetween(now, session->last_reads_time);
    // Marks asked for 20 seconds ago are left as they are; after 60 seconds they are fetched
    // again. A negative difference passes too, as otherwise a clock set back an hour would hold up
    // fetching for an hour.
    if (seconds >= 0 && seconds < kMinSeconds) return {};
  }
  const CallHandle call =
      store.Fill(session->last_reads, {"getLastChatList", kMember | kInBackground},
                 {{"session_sn", session->id}}, [session](Answer& answer) {
                   session->last_reads.MergeFromNode(answer.node, "list", /*keep=*/true);
                   session->last_reads.SortById(/*ascending=*/true);
                   session->RecountReadCounts();
                 });
  // The time is noted when the call goes out, not when it is answered, so quick repeats are held
  // back while one is waiting. If no call was made it stays, and the next try isn't held back for
  // nothing.
  if (call) session->last_reads_time = now;
  return call;
}

CallHandle joinChat(GameCenter& store, const Channel& channel, SessionType type,
                    const std::string& peer_uid, bool busy) {
  constexpr int kAlreadyThere = 5;
  // The | binds tighter than ?:, so without the spinner both kOnce and kAwaited apply.
  const CallTraits traits = busy ? kChange : kOnce | kAwaited;
  // A peer matters just for an owner's room. For other types it is blanked, so IfAny gets an empty
  // text whatever the caller passed.
  const std::string peer = type == SessionType::kOwnerRoom ? peer_uid : "";
  return store.Ask({"joinChat", kMember | kAnyState | traits, kJoinChatAnswered},
                   {{"channel_sn", channel.id}, {"type", type}, ApiParam::IfAny("peer_uid", peer)},
                   [&store](Answer& answer) {
                     const DocNode* node = answer.node.Find("session");
                     // An answer with state 5 that has a session node is handled like a success,
                     // so joining again gives the caller the room rather than nothing.
                     if (!node || (!answer.Succeeded() && answer.state != kAlreadyThere)) return;
                     const RefPtr<ChatSession> session = store.TakeSession(*node);
                     DocNode body("session");
                     session->WriteNode(body, kRelayed);
                     store.Relay(session->id, RelayType::kSession, body);
                     answer.data = session;
                   });
}

CallHandle setChatSessionPinned(GameCenter& store, const ChatSession& session, bool pinned) {
  return store.Ask(
      {"setChatSessionPinned", kMember | kChange, kSetChatSessionPinnedAnswered, false},
      {{"session_sn", session.id}, {"enabled", pinned}}, [=, &store](Answer& answer) {
        const RefPtr<ChatSession> known = store.chat_sessions.FindById(answer.Sent("session_sn"));
        if (!known) return;
        known->is_pinned = pinned;
        store.chat_sessions.MarkChanged();
        answer.data = pinned;
      });
}

CallHandle setChatSessionHidden(GameCenter& store, const ChatSession& session, bool hidden) {
  return store.Ask(
      {"setChatSessionHidden", kMember | kChange, kSetChatSessionHiddenAnswered, false},
      {{"session_sn", session.id}, {"hidden", hidden}}, [=, &store](Answer& answer) {
        const RefPtr<ChatSession> known = store.chat_sessions.FindById(answer.Sent("session_sn"));
        if (known) known->is_hidden = hidden;
        store.chat_sessions.MarkChanged();
        answer.data = hidden;
      });
}

// For all members, who hear of it.
CallHandle setChatSessionMuted(GameCenter& store, const ChatSession& session, bool muted) {
  return store.Ask({"setChatSessionMuted", kMember | kChange},
                   {{"session_sn", session.id}, {"muted", muted}}, [=, &store](Answer& answer) {
                     const RefPtr<ChatSession> known =
                         store.chat_sessions.FindById(answer.Sent("session_sn"));
                     if (!known) return;
                     known->is_muted = muted;
                     store.chat_sessions.MarkChanged();
                     DocNode body("mute");
                     body.WriteField("session_sn", known->id);
                     body.WriteField("muted", muted);
                     store.Relay(known->id, RelayType::kMuted, body);
                     // The call itself names no event, so this is what tells the app's own
                     // listeners, after the store has the new state and with the room itself as
                     // data.
                     PostServiceEvent(kChatSessionMuteChanged, 0, known);
                   });
}

}  // namespace quorli
