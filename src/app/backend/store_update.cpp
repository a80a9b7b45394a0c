// What the store does by itself, frame by frame.

#include <algorithm>
#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/purchase_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "kit/base/clock.h"
#include "messenger/buddy_chat_client.h"
#include "platform/service.h"

namespace quorli {

// Changes are sent again and the state is saved even while signed out; the steps after the sign-in
// test need a session. Messages are applied before FollowStandings, so a change of standing they
// bring is noticed in the same frame.
void GameCenter::Update(float seconds) {
  constexpr float kMessengerSeconds = 10;
  SendChangesAgain();
  // The first test makes this fire once: from 1, steps of 0.4 give 0.6, 0.2 and -0.2, which saves,
  // and then nothing happens until SaveStateSoon sets it again.
  if (save_countdown_ > 0 && (save_countdown_ -= seconds) <= 0) SaveState();
  if (!IsSignedIn()) return;
  messenger_->Poll();
  messenger_->KeepAlive();
  ForgetOldRelays(seconds);
  while (const auto message = messenger_->PopMessage()) ApplyMessage(*message);
  outbox_->Update();
  FollowStandings(seconds);

  messenger_countdown_ -= seconds;
  if (messenger_countdown_ <= 0) {
    messenger_countdown_ = kMessengerSeconds;
    ConnectMessenger();
    CheckLiveSchedules();
  }
  // Set only while RefreshDueList starts its calls, so that calls begun elsewhere in the frame
  // don't see it.
  is_in_background_ = true;
  RefreshDueList(seconds);
  is_in_background_ = false;
  FlushReadMarks(seconds);
}

RoomDraft GameCenter::GetDraft(const ChatSession& session) const {
  const auto draft = drafts.find(session.id);
  // Without a draft in memory, the text kept in the session is used.
  return draft == drafts.end() ? RoomDraft{session.last_editing_text} : draft->second;
}

void GameCenter::KeepDraft(ChatSession& session, const RoomDraft& draft) {
  // An unchanged draft must not cause a save, so callers may pass it in again and again.
  if (draft == GetDraft(session)) return;
  session.last_editing_text = draft.text;
  // An empty text drops the whole draft, with whatever else it holds.
  if (draft.text.empty()) {
    drafts.erase(session.id);
  } else {
    drafts[session.id] = draft;
  }
  SaveStateSoon();
}

void GameCenter::SaveStateSoon() {
  constexpr float kPauseSeconds = 1;
  // A countdown that is running isn't restarted. Otherwise steady typing would put off the save
  // for as long as it lasts.
  if (save_countdown_ <= 0) save_countdown_ = kPauseSeconds;
}

// One list a frame at most, so that the many which are due after signing in don't come at once.
void GameCenter::RefreshDueList(float seconds) {
  // Static because the callback below uses it by reference in std::min, captures only the list,
  // and may run after this function has returned.
  static constexpr float kSecondsBetweenTries = 5;
  static constexpr float kShortestPause = 1;
  ForEachList([=](auto& list) {
    list.countdown -= seconds;
    list.pause -= seconds;
  });
  bool has_asked = false;
  const auto refresh = [&](auto& list, const auto& ask) {
    if (has_asked || list.countdown > 0 || list.pause > 0 || list.IsPending()) return;
    // Set before asking, so a refused call also uses up the frame's turn. The pause then keeps
    // that list from blocking those after it in the next frames.
    has_asked = true;
    list.pause = kShortestPause;
    const CallHandle call = ask();
    if (!call) return;
    call.Then([&list](const Reply& reply) {
      // Only ever shortens the wait: a countdown of 30 becomes 5, and one of 2 stays. The list is
      // a member of the store, so the reference outlives this function.
      if (!reply.answered()) list.countdown = std::min(list.countdown, kSecondsBetweenTries);
    });
  };
  // The order is the priority when several lists are due: ten due lists need at least ten frames,
  // and this one goes first.
  refresh(blocked_users, [this] { return getBlockedUserList(*this); });
  refresh(chat_sessions, [this] { return getChatSessionList(*this, nullptr); });
  refresh(channels, [this] { return searchChannels(*this, "", false, /*has_joined=*/true); });
  refresh(schedules, [this] { return getScheduleList(*this, nullptr); });
  refresh(notifications, [this] { return RefreshNotifications(*this); });
  refresh(subscriptions, [this] { return getSubscribeList(*this, false); });
  refresh(schedule_tickets, [this] { return getScheduleTicketList(*this, false); });
  refresh(pools, [this] { return getPoolList(*this, false); });
  refresh(items, [this] { return getItemList(*this, false); });
  refresh(chat_effects, [this] { return getChatFxEventList(*this, false); });
}

void GameCenter::RefreshRelayed() {
  channels.MakeDue();
  schedules.MakeDue();
  notifications.MakeDue();
  // The user may have paid while the line was cut.
  subscriptions.MakeDue();
  schedule_tickets.MakeDue();
  RefreshRooms();
  for (const RefPtr<ChatSession>& session : chat_sessions) session->last_reads_time = {};
}

// The user may have joined, left or paid, somebody may have changed what they are, or their time
// may be over. Screens ask again for the lists that only they ask for, which may tell of a change
// in turn.
void GameCenter::FollowStandings(float seconds) {
  constexpr float kShortestPause = 1;
  std::map<std::string, Standing> standings;
  for (const RefPtr<Channel>& channel : channels) {
    standings.emplace(channel->id, channel->GetStanding());
  }
  // Stores the new map and compares the old one with it in one step. A channel that was added or
  // dropped counts as a change, as does a new standing.
  if (std::exchange(standings_, standings) != standings) {
    ++standing_changes_;
    schedules.MakeDue();
    RefreshRooms();
    are_screens_due_ = true;
  }
  screens_pause_ -= seconds;
  // Changes within the pause are merged but not lost: with changes at 0, 0.3 and 0.6 seconds, one
  // event goes out at 0 and one at about 1.
  if (!are_screens_due_ || screens_pause_ > 0) return;
  are_screens_due_ = false;
  screens_pause_ = kShortestPause;
  PostServiceEvent(UIEventId::kRefreshRequested);
}

void GameCenter::RefreshLists() {
  ForEachList([](auto& list) { list.MakeDue(); });
  // Lets the next signed-in Update see to the messenger and the live schedules at once, without
  // waiting out the ten seconds.
  messenger_countdown_ = 0;
}

void GameCenter::OnPause() {
  constexpr float kLongestWait = 10;
  paused_at_ = static_cast<uint32_t>(ClockMilliseconds());
  // As long as the countdown that setLastReadChat sets, so taking it off brings such a countdown
  // to zero or below and the pending marks go out now.
  FlushReadMarks(kLongestWait);
}

// Time has been counted meanwhile: the store goes on while nothing is drawn.
void GameCenter::OnResume() { Update(0); }

void GameCenter::FlushReadMarks(float seconds) {
  for (const RefPtr<ChatSession>& session : chat_sessions) {
    // Runs on below zero, so after a quiet spell a new mark goes out in the next frame, while one
    // soon after another waits.
    session->read_countdown -= seconds;
    if (session->read_pending && session->read_countdown <= 0) setLastReadChat(*session);
  }
}

bool GameCenter::setLastReadChat(ChatSession& session) {
  const CallHandle call =
      Ask({"setLastReadChat", kSigned | kOnce, {}, {}, {}, "read " + session.id},
          {{"session_sn", session.id}, {"chat_sn", session.last_read_chat}});
  // read_pending is left as it was, so a pending mark is tried again by the next FlushReadMarks.
  if (!call) return false;
  ++read_marks_in_flight_;
  // The callback holds a reference to the session, which may leave the list before the answer
  // comes. Without an answer the mark is pending again and waits for the countdown.
  call.Then([this, session = RefPtr(&session)](const Reply& reply) {
    --read_marks_in_flight_;
    if (!reply.answered()) session->read_pending = true;
  });
  session.read_countdown = 10;
  session.read_pending = false;
  return true;
}

}  // namespace quorli
