// What the store does by itself, frame by frame.

#include "app/backend/game_center.h"
#include "kit/base/clock.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {

void GameCenter::Update(float seconds) {
  constexpr float kMessengerSeconds = 10;
  if (save_countdown_ > 0 && (save_countdown_ -= seconds) <= 0) SaveState();
  if (!IsSignedIn()) return;
  messenger_->Poll();
  messenger_->KeepAlive();
  while (const auto message = messenger_->PopMessage()) ApplyMessage(*message);

  messenger_countdown_ -= seconds;
  if (messenger_countdown_ <= 0) {
    messenger_countdown_ = kMessengerSeconds;
    ConnectMessenger();
    CheckLiveSchedules();
  }
  is_in_background_ = true;
  RefreshDueList(seconds);
  is_in_background_ = false;
  FlushReadMarks(seconds);
}

std::string GameCenter::GetDraft(const ChatSession& session) const {
  const auto draft = drafts.find(session.id);
  return draft == drafts.end() ? session.last_editing_text : draft->second;
}

void GameCenter::KeepDraft(ChatSession& session, const std::string& text) {
  if (text == GetDraft(session)) return;
  session.last_editing_text = text;
  if (text.empty()) {
    drafts.erase(session.id);
  } else {
    drafts[session.id] = text;
  }
  SaveStateSoon();
}

void GameCenter::SaveStateSoon() {
  constexpr float kPauseSeconds = 1;
  save_countdown_ = kPauseSeconds;
}

// One list a frame at most, so that the many which are due after signing in don't come at once.
void GameCenter::RefreshDueList(float seconds) {
  const auto is_due = [seconds](auto& list) {
    list.countdown -= seconds;
    return list.countdown <= 0;
  };
  // Screens look at these three.
  for (GCArray<Channel>* list : {&channel_search, &channels, &channel_ranks}) {
    if (list->countdown >= 0) list->countdown -= seconds;
  }
  if (is_due(subscriptions)) {
    getSubscribeList(false);
  } else if (is_due(schedule_tickets)) {
    getScheduleTicketList(false);
  } else if (is_due(notifications)) {
    getNotificationList(50, FindNewestNotification().get(), nullptr);
  } else if (is_due(pools)) {
    getPoolList(false);
  } else if (is_due(items)) {
    getItemList(false);
  } else if (is_due(chat_effects)) {
    getChatFxEventList(false);
  }
}

void GameCenter::RefreshLists() {
  ForEachList([](auto& list) { list.countdown = 0; });
  messenger_countdown_ = 0;
}

void GameCenter::OnPause() {
  constexpr float kLongestWait = 10;
  paused_at_ = static_cast<uint32_t>(ClockMilliseconds());
  FlushReadMarks(kLongestWait);
}

void GameCenter::OnResume() {
  const auto now = static_cast<uint32_t>(ClockMilliseconds());
  RefreshLists();
  Update(static_cast<float>(now - paused_at_) / 1000);
  paused_at_ = now;
}

}  // namespace quorli
