/*
 * Keeps the lists of chat sessions up to date and tells the server how far the user has read.
 * Sessions that enter `chat_sessions` are joined in the messenger and have their unread chats
 * counted; public ones are only counted. Read marks are held back: others set `read_pending`, and
 * FlushReadMarks sends the mark through setLastReadChat once the session's countdown has run out.
 */
#include "app/backend/game_center.h"
#include "kit/base/date_time.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {

bool GameCenter::getChatSessionList(const Channel* channel) {
  if (!IsSignedIn()) return false;
  if (chat_sessions.pending) return true;
  const auto request = MakeRequest("getChatSessionList", kSession);
  if (channel) request->SetParam("channel_sn", channel->id);
  request->SetParam("has_hidden", hosted ? "1" : "0");
  // Checksum and signature come after the last parameter, so that they can cover all of them.
  AddChecksum(*request);
  AddSignature(*request);
  // A channel without an id counts as no channel: the answer then replaces the whole list. The
  // answer for one channel is merged, so the sessions of others stay.
  const bool is_one_channel = channel && !channel->id.empty();
  return SendOnce(chat_sessions.pending, request, false, [this, is_one_channel](Answer& answer) {
    if (answer.Succeeded()) {
      chat_sessions.MergeFromNode(answer.node, "session_list", /*keep=*/is_one_channel);
      for (const RefPtr<ChatSession>& session : chat_sessions) {
        session->RecountUnread();
        messenger_->JoinSession(session->id);
      }
    }
    PostEvent(UIEventId::kChatSessionListAnswered, answer.state);
  });
}

bool GameCenter::getPublicChatSessionList(const std::string& channel_ids,
                                          const std::string& last_read_time) {
  const auto request =
      MakeRequest("getPublicChatSessionList", kUnsigned,
                  {{"channelList", channel_ids}, {"lastReadTime", last_read_time}});
  return Send(request, false, [this](Answer& answer) {
    // An invalid answer leaves the old list standing, as it is cleared only below.
    if (!answer.is_valid) return;
    public_chat_sessions.Clear();
    public_chat_sessions.MergeFromNode(answer.node, "session_list", /*keep=*/false);
    for (const RefPtr<ChatSession>& session : public_chat_sessions) session->RecountUnread();
  });
}

// False covers several cases: not signed in, no session or no id, a request still pending, or one
// made too recently.
bool GameCenter::getLastChatList(RefPtr<ChatSession> session, bool throttled) {
  constexpr double kMinSeconds = 60;
  if (!IsSignedIn() || !session || session->id.empty() || session->last_reads.pending) return false;
  const std::tm now = LocalTimeNow();
  const bool was_asked = IsTimeSet(session->last_reads_time);
  // With `throttled`, a call 45 seconds after the last one is dropped, and one after 60 goes out.
  // A session that was never asked for has no time set and isn't held back.
  if (throttled && was_asked && SecondsBetween(now, session->last_reads_time) < kMinSeconds) {
    return false;
  }
  const auto request = MakeRequest("getLastChatList", kSigned, {{"session_sn", session->id}});
  const bool is_sent =
      SendOnce(session->last_reads.pending, request, false, [session](Answer& answer) {
        if (!answer.Succeeded()) return;
        session->last_reads.MergeFromNode(answer.node, "list", /*keep=*/true);
        session->RecountReadCounts();
      });
  // Noted only if the request went out, so a failed start doesn't hold back the next call.
  if (is_sent) session->last_reads_time = now;
  return is_sent;
}

// Returns the stored session with the node's id. If there is one already, it stays as it is and
// the rest of the node isn't used.
RefPtr<ChatSession> GameCenter::TakeSession(const DocNode& node) {
  const auto session = MakeRef<ChatSession>();
  session->ReadNode(node);
  RefPtr<ChatSession> known = chat_sessions.FindById(session->id);
  if (!known) {
    chat_sessions.Add(session);
    messenger_->JoinSession(session->id);
    known = session;
  }
  known->RecountUnread();
  return known;
}

bool GameCenter::setLastReadChat(ChatSession& session) {
  const auto request =
      MakeRequest("setLastReadChat", kSigned,
                  {{"session_sn", session.id}, {"chat_sn", session.last_read_chat}});
  // `read_pending` stays set when this fails, so FlushReadMarks tries again on its next round.
  if (!Send(request)) return false;
  session.read_countdown = 10;
  session.read_pending = false;
  return true;
}

// Takes the seconds since the last call. After a mark was sent, another one set 3 seconds later
// waits about 7 more. The countdown runs on below zero, so a mark after a long pause goes out at
// once.
void GameCenter::FlushReadMarks(float seconds) {
  for (const RefPtr<ChatSession>& session : chat_sessions) {
    session->read_countdown -= seconds;
    if (session->read_pending && session->read_countdown <= 0) setLastReadChat(*session);
  }
}

}  // namespace quorli
