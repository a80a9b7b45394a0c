// What other members' doings change here. Bodies come from other people: they are read by what may
// be relayed, and those that don't fit what is known here change nothing.

#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "app/backend/game_center.h"
#include "kit/base/debug_log.h"

namespace quorli {
namespace {

std::string TextOf(const DocNode& body, std::string_view key) {
  std::string text;
  body.ReadField(key, text);
  return text;
}

// The record that the body names under that key. A body can't give it the id of another one.
template <class T>
RefPtr<T> FindNamed(const GCArray<T>& list, const DocNode& body, std::string_view key) {
  const std::string id = TextOf(body, key);
  const DocNode* own_id = body.Find("id");
  return own_id && own_id->value() != id ? nullptr : list.FindById(id);
}

bool IsMentioned(GameCenter& store, const Chat& chat) {
  const std::string link = "<a href=\"@" + store.GetUid() + "\"";
  const bool is_answered = chat.reply_chat && chat.reply_chat->sender->uid == store.GetUid();
  return is_answered || chat.text.find(link) != std::string::npos;
}

void ApplySession(GameCenter& store, const DocNode& body) {
  store.notifications.countdown = 0;
  const auto session = MakeRef<ChatSession>();
  session->ReadNode(body, kRelayed);
  if (session->id.empty()) return;
  const RefPtr<ChatSession> known = store.chat_sessions.FindById(session->id);
  if (!known) {
    // Whatever was said before is not news.
    session->last_read_seq = session->last_chat_seq;
    store.chat_sessions.Add(session);
    return;
  }
  auto last_chat = std::tuple(known->last_chat_text, known->last_chat_seq, known->last_chat_time);
  known->ReadNode(body, kRelayed);
  if (session->last_chat_seq <= std::get<int32_t>(last_chat)) {
    std::tie(known->last_chat_text, known->last_chat_seq, known->last_chat_time) = last_chat;
  }
}

void ApplyChat(GameCenter& store, const DocNode& body, const std::string& sender) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(TextOf(body, "session_sn"));
  if (!session) {
    store.notifications.countdown = 0;
    return;
  }
  const auto chat = MakeRef<Chat>(session->channel_id);
  chat->ReadNode(body, kRelayed);
  const RefPtr<Chat> known = session->FindChat(chat->id);
  const bool is_own = chat->sender->uid == sender && (!known || known->sender->uid == sender);
  if (chat->id.empty() || !is_own) {
    DebugLog("A chat was dropped that %s has sent in another name", sender.c_str());
    return;
  }
  if (IsMentioned(store, *chat)) store.notifications.countdown = 1;
  if (known) {
    known->ReadNode(body, kRelayed);
  } else {
    chat->blocked = store.IsBlocked(*chat);
    session->AddChat(chat);
  }
  GameCenter::PostEvent(UIEventId::kChatListChanged, 1, session);
  if (session->type == SessionType::kScheduleRoom) {
    GameCenter::PostEvent(UIEventId::kLiveRoomUpdated, kNewLiveChat, session);
  }
}

void ApplyChatRemoved(GameCenter& store, const DocNode& body) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(TextOf(body, "session_sn"));
  if (!session) return;
  const std::string id = TextOf(body, "chat_sn");
  if (session->chat_list.RemoveById(id))
    GameCenter::PostEvent(UIEventId::kChatListChanged, 1, session);
  if (session->shared_chats.RemoveById(id)) {
    GameCenter::PostEvent(UIEventId::kSharedChatListChanged, 1, session);
  }
}

void ApplySchedule(GameCenter& store, const DocNode& body) {
  store.notifications.countdown = 0;
  if (const RefPtr<Schedule> known = FindNamed(store.schedules, body, "schedule_sn")) {
    const ScheduleStatus status = known->status;
    known->ReadNode(body, kRelayed);
    if (known->status == status) return;
    // The class's room comes with it.
    if (known->IsLive()) store.getChatSessionList(nullptr);
    if (known->status == ScheduleStatus::kRecorded) {
      GameCenter::PostEvent(UIEventId::kPlayerWindowChanged, kPlayerToBeStopped);
    }
    GameCenter::PostEvent(UIEventId::kScheduleStatusChanged, 1, known);
    return;
  }
  const auto schedule = MakeRef<Schedule>();
  schedule->ReadNode(body, kRelayed);
  if (schedule->id.empty()) return;
  store.schedules.Add(schedule);
  store.SortAndLinkSchedules();
  store.RefreshScheduleReminders();
  GameCenter::PostEvent(UIEventId::kScheduleListChanged, 1);
}

void ApplyLiveStream(GameCenter& store, const DocNode& body) {
  const RefPtr<Schedule> schedule = FindNamed(store.schedules, body, "schedule_sn");
  if (!schedule) return;
  schedule->ReadLiveStream(body, kRelayed);
  GameCenter::PostEvent(UIEventId::kLiveStreamChanged, kRelayedChange, schedule);
}

void ApplyViewerCount(GameCenter& store, const std::string& schedule_id, int32_t count) {
  const RefPtr<Schedule> schedule = store.schedules.FindById(schedule_id);
  if (!schedule) return;
  schedule->viewer_count = count;
  GameCenter::PostEvent(UIEventId::kViewerCountChanged, count, schedule);
}

void ApplyChannel(GameCenter& store, const DocNode& body) {
  const RefPtr<Channel> channel = FindNamed(store.channels, body, "channel_sn");
  if (!channel) return;
  channel->ReadNode(body, kRelayed);
  GameCenter::PostEvent(UIEventId::kChannelListChanged, 1, true);
}

void ApplyMember(GameCenter& store, const DocNode& body) {
  const RefPtr<Channel> channel = store.channels.FindById(TextOf(body, "channel_sn"));
  const std::string target = TextOf(body, "target_uid");
  if (!channel || target.empty()) return;
  MemberAction method{};
  body.ReadField("method", method);
  if (method == MemberAction::kMakeOwner) {
    channel->creator = target;
    GameCenter::PostEvent(UIEventId::kChannelListChanged, 1, true);
    store.getChatSessionList(channel.get());
  }
  if (target != store.GetUid()) return;

  const GrantStatus status = channel->grant_status;
  body.ReadField("is_muted", channel->is_muted);
  body.ReadField("is_proxy", channel->is_proxy);
  body.ReadField("grant_status", channel->grant_status);
  if (const DocNode* notice = body.Find("notif")) {
    GameCenter::PostEvent(UIEventId::kNoticeRequested, 0,
                          TextOf(*notice, "name") + TextOf(*notice, "text"));
  }
  if (channel->grant_status != status && channel->grant_status == GrantStatus::kRemoved) {
    store.channels.RemoveById(channel->id);
    store.PurgeOrphanPosts();
  }
  GameCenter::PostEvent(UIEventId::kChannelListChanged, 1, true);
}

void ApplyAudioRoom(GameCenter& store, const DocNode& body) {
  const RefPtr<Schedule> schedule = FindNamed(store.schedules, body, "schedule_sn");
  if (!schedule) return;
  schedule->audio_room_id = TextOf(body, "audio_room_id");
  schedule->ReadLiveStream(body, kRelayed);
  GameCenter::PostEvent(UIEventId::kScheduleAudioRoomChanged, kRelayedChange, schedule);
}

void ApplyRead(GameCenter& store, const DocNode& body, const std::string& reader) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(TextOf(body, "session_sn"));
  if (session) session->SetUserLastChat(reader, TextOf(body, "chat_sn"));
}

void ApplyLike(GameCenter& store, const DocNode& body) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(TextOf(body, "session_sn"));
  int32_t emoji_id = 0;
  body.ReadField("emoji_id", emoji_id);
  if (session) GameCenter::PostEvent(UIEventId::kLiveRoomUpdated, emoji_id, session);
}

void ApplyMuted(GameCenter& store, const DocNode& body) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(TextOf(body, "session_sn"));
  if (!session) return;
  body.ReadField("muted", session->is_muted);
  GameCenter::PostEvent(UIEventId::kChatSessionMuteChanged, 1, session);
}

void ApplyChatEffect(GameCenter& store, const DocNode& body) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(TextOf(body, "session_sn"));
  const RefPtr<ChatFxEvent> effect = store.chat_effects.FindById(TextOf(body, "chatfx_id"));
  if (session && effect)
    GameCenter::PostEvent(UIEventId::kChatFxStarted, 0, ChatFxStart{session, effect});
}

void ApplyShared(GameCenter& store, const DocNode& body) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(TextOf(body, "session_sn"));
  bool is_shared = false;
  if (!session || !body.ReadField("shared", is_shared)) return;
  session->SetShared(TextOf(body, "chat_sn"), is_shared);
  GameCenter::PostEvent(UIEventId::kSharedChatListChanged, 1, session);
}

}  // namespace

void GameCenter::ApplyMessage(const BuddyChatMessage& message) {
  if (message.type == RelayType::kWatching || message.type == RelayType::kStoppedWatching) {
    return ApplyViewerCount(*this, message.body, message.second_number);
  }
  DocNode body;
  body.ReadXml(message.body);
  switch (message.type) {
    case RelayType::kSession:
      return ApplySession(*this, body);
    case RelayType::kChat:
      return ApplyChat(*this, body, message.sender);
    case RelayType::kNotification:
      notifications.countdown = 0;
      return;
    case RelayType::kChatRemoved:
      return ApplyChatRemoved(*this, body);
    case RelayType::kSchedule:
      return ApplySchedule(*this, body);
    case RelayType::kLiveStream:
      return ApplyLiveStream(*this, body);
    case RelayType::kChannel:
      return ApplyChannel(*this, body);
    case RelayType::kMember:
      return ApplyMember(*this, body);
    case RelayType::kAudioRoom:
      return ApplyAudioRoom(*this, body);
    case RelayType::kRead:
      return ApplyRead(*this, body, message.sender);
    case RelayType::kLike:
      return ApplyLike(*this, body);
    case RelayType::kMuted:
      return ApplyMuted(*this, body);
    case RelayType::kChatEffect:
      return ApplyChatEffect(*this, body);
    case RelayType::kShared:
      return ApplyShared(*this, body);
    default:
      return;
  }
}

}  // namespace quorli
