// Applies what other members have done. Nobody vouches for a body: only fields that may be relayed
// are read, and what doesn't fit the known records is ignored.

#include <string>
#include <string_view>
#include <tuple>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/host_hooks.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "platform/service.h"

namespace quorli {
namespace {

// Callers take an empty result to mean that the body names nothing: ApplyMember gives up on an
// empty target, and ApplySession doesn't ask for the list of rooms.
std::string TextOf(const DocNode& body, std::string_view key) {
  std::string text;
  body.ReadField(key, text);
  return text;
}

// The record that the body names under that key. A body can't give it the id of another one.
template <class T>
RefPtr<T> FindNamed(const GCArray<T>& list, const DocNode& body, std::string_view key) {
  const std::string id = TextOf(body, key);
  // A body without an id is fine. One that names record 5 under the key but has 7 as its id gets
  // nullptr, since reading it into record 5 could turn that record into 7.
  const DocNode* own_id = body.Find("id");
  return own_id && own_id->value() != id ? nullptr : list.FindById(id);
}

}  // namespace

void GameCenter::ApplyMessage(const BuddyChatMessage& message) {
  // These two carry a bare schedule id instead of XML, as SendViewerPresence sends it, so they
  // have to be handled before ReadXml. The count travels beside the body, in second_number.
  if (message.type == RelayType::kWatching || message.type == RelayType::kStoppedWatching) {
    return ApplyViewerCount(message.body, message.second_number);
  }
  DocNode body;
  body.ReadXml(message.body);
  switch (message.type) {
    case RelayType::kSession:
      return ApplySession(body);
    case RelayType::kChat:
      return ApplyChat(body, message.sender);
    case RelayType::kNotification:
      // The body isn't used: the relay only makes the list due, and the notifications themselves
      // come from the server.
      notifications.MakeDue();
      return;
    case RelayType::kChatRemoved:
      return ApplyChatRemoved(body);
    case RelayType::kSchedule:
      return ApplySchedule(body);
    case RelayType::kLiveStream:
      return ApplyLiveStream(body);
    case RelayType::kChannel:
      return ApplyChannel(body);
    case RelayType::kMember:
      return ApplyMember(body);
    case RelayType::kAudioRoom:
      return ApplyAudioRoom(body);
    case RelayType::kRead:
      return ApplyRead(body, message.sender);
    case RelayType::kLike:
      // Likes of blocked members are dropped here because ApplyLike isn't told the sender.
      // ApplyChatEffect gets the sender and does the same check itself.
      if (!blocked_users.FindById(message.sender)) ApplyLike(body);
      return;
    case RelayType::kMuted:
      return ApplyMuted(body);
    case RelayType::kChatEffect:
      return ApplyChatEffect(body, message.sender);
    case RelayType::kShared:
      return ApplyShared(body);
    case RelayType::kPosts:
      return ApplyPosts(body);
    case RelayType::kTopics:
      return ApplyTopics(body);
    default:
      return;
  }
}

// Updates a known room in place. An unknown one isn't built from the body; its id only makes the
// list of rooms due, so that the server supplies it.
void GameCenter::ApplySession(const DocNode& body) {
  notifications.MakeDue();
  const std::string id = TextOf(body, "id");
  const RefPtr<ChatSession> known = chat_sessions.FindById(id);
  if (!known && !id.empty()) chat_sessions.MakeDue();
  if (!known) return;
  // What was said last looks different to everybody, since people block each other.
  const auto last_chat =
      std::tuple(known->last_chat_text, known->last_chat_seq, known->last_chat_time);
  // Remembered before ReadNode can overwrite it. A room that becomes deserted, or stops being so,
  // makes the whole list due.
  const bool was_deserted = known->is_deserted;
  known->ReadNode(body, kRelayed);
  if (known->is_deserted != was_deserted) chat_sessions.MakeDue();
  // Undoes what ReadNode may have done to these three. It works because last_chat holds copies:
  // std::tuple deduces plain values from its arguments, whereas std::tie makes references to write
  // through.
  std::tie(known->last_chat_text, known->last_chat_seq, known->last_chat_time) = last_chat;
}

// Adds a new chat or updates a known one. The body is first read into a separate Chat, so that
// nothing in the session changes until the id and the sender have been checked.
void GameCenter::ApplyChat(const DocNode& body, const std::string& sender) {
  const RefPtr<ChatSession> session = chat_sessions.FindById(TextOf(body, "session_sn"));
  // Without the room there is nowhere to put the chat, nor can it be told whether it mentions the
  // user, so both lists are asked for again.
  if (!session) {
    notifications.MakeDue();
    chat_sessions.MakeDue();
    return;
  }
  const auto chat = MakeRef<Chat>(session->channel_id);
  chat->ReadNode(body, kRelayed);
  const RefPtr<Chat> known = session->FindChat(chat->id);
  if (chat->id.empty()) return;
  // Two conditions: the body must name the member who relayed it, and a chat that is already known
  // must be by that same member. If u1 relays a body with the id of a chat by u2, the second one
  // stops it, even though the body names u1.
  if (chat->sender->uid != sender || (known && known->sender->uid != sender)) {
    // What somebody says in another's name can't be checked here. The server knows.
    chat_sessions.MakeDue();
    return;
  }
  // After a lost line a message is told again, and what was removed meanwhile stays so.
  if (known && known->hidden) return;
  if (IsMentioned(*chat)) notifications.MakeDue();
  if (known) {
    // Changed in place, so whoever holds this Chat sees the new text. Its blocked flag and the
    // room's is_hidden stay as they were.
    known->ReadNode(body, kRelayed);
  } else {
    chat->blocked = IsBlocked(*chat);
    // A new chat brings a hidden owner room back into view, but not one from a blocked member.
    // That is why blocked is worked out first.
    if (session->type == SessionType::kOwnerRoom && !chat->blocked) session->is_hidden = false;
    session->AddChat(chat);
  }
  // A relay can't rename anybody: if the sender's name or picture is new, the server is asked.
  const DocNode* const person = body.Find("sender");
  // Compares the raw body with what the sender's record holds after ReadNode. A difference means
  // that the body has a name or picture which wasn't taken over.
  if (person && (TextOf(*person, "name") != chat->sender->name ||
                 TextOf(*person, "thumbnail") != chat->sender->thumbnail)) {
    // One chat, beginning at this id, is enough to get its sender from the server.
    getChatList(*this, *session, {.page = {.max_count = 1, .first_id = chat->id}});
  }
  PostServiceEvent(UIEventId::kChatListChanged, 1, session);
  if (session->type == SessionType::kScheduleRoom) {
    // ApplyLike posts the same event with an emoji id in this place, so kNewLiveChat must differ
    // from the emoji ids for listeners to tell them apart.
    PostServiceEvent(UIEventId::kLiveRoomUpdated, kNewLiveChat, session);
  }
}

// A chat concerns the user if it answers one of theirs or links to their uid or to "all". The
// closing quote is part of the searched text, so uid 42 isn't found in a link to 421.
bool GameCenter::IsMentioned(const Chat& chat) const {
  const auto names = [&](const std::string& uid) {
    return chat.text.find("<a href=\"@" + uid + "\"") != std::string::npos;
  };
  const bool is_answered = chat.reply_chat && chat.reply_chat->sender->uid == GetUid();
  return is_answered || names(GetUid()) || names("all");  // everybody
}

// A removed chat can show up in three places: the room's chats, the notifications about it and the
// room's shared chats. Each is cleared separately, and its event is posted only if something was
// removed there.
void GameCenter::ApplyChatRemoved(const DocNode& body) {
  const RefPtr<ChatSession> session = chat_sessions.FindById(TextOf(body, "session_sn"));
  if (!session) return;
  const std::string id = TextOf(body, "chat_sn");
  chat_sessions.MarkChanged();
  if (session->RemoveChat(id, body)) {
    PostServiceEvent(UIEventId::kChatListChanged, kChatRemoved, session);
  } else {
    chat_sessions.MakeDue();  // it may be what the list of rooms shows
  }
  const auto is_about_it = [&](const Notification& notice) { return notice.content_id == id; };
  if (notifications.RemoveIf(is_about_it) > 0) {
    PostServiceEvent(UIEventId::kNotificationListAnswered, 1);
  }
  if (session->shared_chats.RemoveById(id)) {
    PostServiceEvent(UIEventId::kSharedChatListChanged, 1, session);
  }
}

// A known class is updated in place; one that isn't known is added, provided the body gives it an
// id.
void GameCenter::ApplySchedule(const DocNode& body) {
  notifications.MakeDue();
  schedules.MarkChanged();
  if (const RefPtr<Schedule> known = FindNamed(schedules, body, "schedule_sn")) {
    // Kept to compare with after ReadNode, so that a relay about, say, a new name isn't announced
    // as a change of status.
    const ScheduleStatus status = known->status;
    known->ReadNode(body, kRelayed);
    RefreshScheduleReminders();
    AppReportSchedule(*known);
    if (known->status != status) TellScheduleStatus(known);
    return;
  }
  const auto schedule = MakeRef<Schedule>();
  schedule->ReadNode(body, kRelayed);
  if (schedule->id.empty()) return;
  schedules.Add(schedule);
  // A live class has a chat room that may not be in the list of rooms yet.
  if (schedule->IsLive()) chat_sessions.MakeDue();
  // Sorting and linking come before the event, so that its listeners find the new class in its
  // final place.
  SortAndLinkSchedules();
  RefreshScheduleReminders();
  PostServiceEvent(UIEventId::kScheduleListChanged, 1);
}

void GameCenter::ApplyLiveStream(const DocNode& body) {
  const RefPtr<Schedule> schedule = FindNamed(schedules, body, "schedule_sn");
  if (!schedule) return;
  schedule->ReadLiveStream(body, kRelayed);
  schedules.MarkChanged();
  PostServiceEvent(UIEventId::kLiveStreamChanged, kRelayedChange, schedule);
  AppReportSchedule(*schedule);
}

// The message body as a whole is the schedule id here. The count replaces the old one instead of
// being added to it, so a repeated message does no harm.
void GameCenter::ApplyViewerCount(const std::string& schedule_id, int32_t count) {
  const RefPtr<Schedule> schedule = schedules.FindById(schedule_id);
  if (!schedule) return;
  schedule->viewer_count = count;
  PostServiceEvent(UIEventId::kViewerCountChanged, count, schedule);
  AppReportViewerCount(*schedule);
}

void GameCenter::ApplyChannel(const DocNode& body) {
  const RefPtr<Channel> channel = FindNamed(channels, body, "channel_sn");
  if (!channel) return;
  channel->ReadNode(body, kRelayed);
  channels.MarkChanged();
  PostServiceEvent(UIEventId::kChannelListChanged, 1, true);
}

// Concerns this user if they are the target, or if the channel gets a new owner, which matters to
// each member. Other changes to other members are ignored.
void GameCenter::ApplyMember(const DocNode& body) {
  const std::string target = TextOf(body, "target_uid");
  const bool is_user = target == GetUid();
  MemberAction method{};
  body.ReadField("method", method);
  const bool has_new_owner = method == MemberAction::kMakeOwner;
  if (target.empty() || (!is_user && !has_new_owner)) return;
  // The relay has neither the new owner's name nor what only managers see, like the password.
  channels.MakeDue();
  const RefPtr<Channel> channel = channels.FindById(TextOf(body, "channel_sn"));
  if (!channel) return;
  // Taken before the fields change and compared afterwards. If a relay changes nothing, no notice
  // is shown twice; the list has been made due by then in any case.
  const Standing standing = channel->GetStanding();
  if (has_new_owner) channel->creator = target;
  if (is_user) {
    body.ReadField("is_muted", channel->is_muted);
    body.ReadField("is_proxy", channel->is_proxy);
    body.ReadField("grant_status", channel->grant_status);
  }
  if (channel->GetStanding() == standing) return;  // relays are repeated
  if (is_user) ApplyStanding(*channel, body);
  PostServiceEvent(UIEventId::kChannelListChanged, 1, true);
}

// Tells the user what they are in the channel from now on.
void GameCenter::ApplyStanding(Channel& channel, const DocNode& body) {
  if (const DocNode* const notice = body.Find("notif")) {
    PostServiceEvent(UIEventId::kNoticeRequested, 0,
                     TextOf(*notice, "name") + TextOf(*notice, "text"));
  }
  // Only removal goes further. The channel has to leave the list before PurgeOrphanPosts, as its
  // posts aren't orphans until then. The caller's RefPtr keeps the channel alive meanwhile.
  if (channel.grant_status != GrantStatus::kRemoved) return;
  channels.RemoveById(channel.id);
  PurgeOrphanPosts();
}

void GameCenter::ApplyAudioRoom(const DocNode& body) {
  const RefPtr<Schedule> schedule = FindNamed(schedules, body, "schedule_sn");
  if (!schedule) return;
  // A body without a room id empties the field, so the class then has no audio room.
  schedule->audio_room_id = TextOf(body, "audio_room_id");
  schedule->ReadLiveStream(body, kRelayed);
  schedules.MarkChanged();
  PostServiceEvent(UIEventId::kScheduleAudioRoomChanged, kRelayedChange, schedule);
}

void GameCenter::ApplyRead(const DocNode& body, const std::string& reader) {
  const RefPtr<ChatSession> session = chat_sessions.FindById(TextOf(body, "session_sn"));
  if (!session) return;
  const std::string id = TextOf(body, "chat_sn");
  session->SetUserLastChat(reader, id);
  // Everybody's reading position is kept, but only the user's own reading, for instance on another
  // device, moves the read mark of the room.
  if (reader != GetUid()) return;
  int32_t seq = 0;
  body.ReadField("seq", seq);
  session->TakeReadMark(id, seq);
  PostServiceEvent(UIEventId::kChatListChanged, 1, session);
}

void GameCenter::ApplyLike(const DocNode& body) {
  const RefPtr<ChatSession> session = chat_sessions.FindById(TextOf(body, "session_sn"));
  int32_t emoji_id = 0;
  body.ReadField("emoji_id", emoji_id);
  if (session) PostServiceEvent(UIEventId::kLiveRoomUpdated, emoji_id, session);
}

void GameCenter::ApplyMuted(const DocNode& body) {
  const RefPtr<ChatSession> session = chat_sessions.FindById(TextOf(body, "session_sn"));
  if (!session) return;
  body.ReadField("muted", session->is_muted);
  chat_sessions.MarkChanged();
  PostServiceEvent(UIEventId::kChatSessionMuteChanged, 1, session);
}

void GameCenter::ApplyChatEffect(const DocNode& body, const std::string& sender) {
  const RefPtr<ChatSession> session = chat_sessions.FindById(TextOf(body, "session_sn"));
  const RefPtr<ChatFxEvent> effect = chat_effects.FindById(TextOf(body, "chatfx_id"));
  // The effect must be in the fetched list, because the relay brings only its id and the event
  // needs the whole record.
  if (!session || !effect || blocked_users.FindById(sender)) return;
  PostServiceEvent(UIEventId::kChatFxStarted, 0, ChatFxStart{session, effect});
}

void GameCenter::ApplyShared(const DocNode& body) {
  const RefPtr<ChatSession> session = chat_sessions.FindById(TextOf(body, "session_sn"));
  bool is_shared = false;
  // A body that doesn't say whether the chat is shared is ignored; the initial false mustn't be
  // taken for an answer.
  if (!session || !body.ReadField("shared", is_shared)) return;
  session->SetShared(TextOf(body, "chat_sn"), is_shared);
  PostServiceEvent(UIEventId::kSharedChatListChanged, 1, session);
}

// A changed post is several calls, each of which is told. Nobody wants to see what is between them.
void GameCenter::ApplyPosts(const DocNode& body) {
  constexpr float kSecondsBetweenCalls = 1;
  // Set anew by each relay, not added up: if a post's calls are told at 0, 0.4 and 0.8 seconds,
  // the pause lasts until 1.8.
  posts.pause = kSecondsBetweenCalls;
  posts.is_outdated = true;
  const RefPtr<Channel> channel = channels.FindById(TextOf(body, "channel_sn"));
  // The channel's own list is marked besides the common one, which is outdated even if the channel
  // isn't known here.
  if (channel) channel->post_list.is_outdated = true;
}

// Only the screens know which of them the user looks at.
void GameCenter::ApplyTopics(const DocNode& body) {
  const RefPtr<Channel> channel = channels.FindById(TextOf(body, "channel_sn"));
  if (channel) PostServiceEvent(UIEventId::kTopicsChanged, 1, channel);
}

}  // namespace quorli
