/*
 * Answers questions about the records the store holds by scanning its lists anew on each call, so
 * an answer is as fresh as the lists and costs a pass over them. Where several records match, list
 * order usually decides; the choice of a channel's current schedule goes by start time instead.
 * FindChannelChatSession serves both the room of a notification and the test for sharing, and
 * MayWatch rests on the ticket lookup. Null and unknown ids are ordinary input and mostly give
 * null or false. RefreshRooms differs from the rest: it marks lists for a refresh.
 */
#include <algorithm>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "app/backend/store.h"
#include "kit/base/date_time.h"

namespace quorli {
namespace {

// The first record of the list that passes, or null.
template <class T, class Test>
RefPtr<T> FindFirst(const GCArray<T>& list, const Test& test) {
  // The test gets a reference, so the list must hold no null records. The search stops at the
  // first hit.
  const auto found = std::find_if(list.begin(), list.end(),
                                  [&](const RefPtr<T>& record) { return test(*record); });
  return found == list.end() ? nullptr : *found;
}

// Goes through the whole list, and like FindFirst needs it free of null records.
template <class T, class Test>
int Count(const GCArray<T>& list, const Test& test) {
  return static_cast<int>(std::count_if(list.begin(), list.end(),
                                        [&](const RefPtr<T>& record) { return test(*record); }));
}

}  // namespace

RefPtr<ChatSession> Store::FindChannelChatSession(const Channel* channel, SessionType type,
                                                  std::string_view member) const {
  // The member matters for owner rooms only. In a channel the user created, it picks whose room is
  // meant; elsewhere the user's own room stands in when the member has none.
  if (!channel) return nullptr;
  const auto find = [&](std::string_view creator) {
    return FindFirst(chat_sessions, [&](const ChatSession& session) {
      // The creator is compared for owner rooms alone. For another type, find gives the same room
      // whatever it is passed.
      return session.type == type && session.channel_id == channel->id &&
             (type != SessionType::kOwnerRoom || session.creator == creator);
    });
  };
  // No fallback here: if the member has no room in the user's own channel, the answer is null and
  // not somebody else's room.
  if (channel->IsCreatedByUser()) return find(member);
  // Members also have rooms with those who owned the channel before.
  const RefPtr<ChatSession> found = member.empty() ? nullptr : find(member);
  // For user "7" and member "3", a room created by "3" wins, and otherwise the one created by "7"
  // is taken.
  return found ? found : find(GetUid());
}

RefPtr<ChatSession> Store::FindScheduleChatSession(std::string_view schedule_id) const {
  return FindFirst(chat_sessions, [&](const ChatSession& session) {
    return session.type == SessionType::kScheduleRoom && session.schedule_id == schedule_id;
  });
}

RefPtr<ChatSession> Store::FindRoomOf(const Notification& notification) const {
  // A mention may name its room in redeem_code: "room 42" leads to the session with id "42", after
  // the five characters of the prefix are cut off. If that session isn't in the list the result is
  // null, without falling back to the channel's room.
  constexpr std::string_view kRoom = "room ";
  const RefPtr<Channel> channel = channels.FindById(notification.channel_id);
  const std::string_view target = notification.redeem_code;
  switch (notification.GetKind()) {
    case NotificationType::kMention:
      if (target.starts_with(kRoom)) return chat_sessions.FindById(target.substr(kRoom.size()));
      return FindChannelChatSession(channel.get(), SessionType::kChannelRoom);
    case NotificationType::kOwnerRoomChat:
    case NotificationType::kOwnerRoomMention:
      // The sender is the room's creator when the user owns the channel. If the sender created no
      // room in somebody else's channel, the user's own room is found.
      return FindChannelChatSession(channel.get(), SessionType::kOwnerRoom, notification.sender_id);
    default:
      return nullptr;
  }
}

RefPtr<ChatFxEvent> Store::FindChatFxForText(std::string_view text) const {
  // A matching effect that isn't active is passed over, so a later one with the same text can
  // still be found.
  return FindFirst(chat_effects, [&](const ChatFxEvent& effect) {
    return effect.MatchesText(text) && effect.IsActiveNow();
  });
}

bool Store::IsRoomGone(std::string_view id) const {
  const RefPtr<ChatSession> room = chat_sessions.FindById(id);
  // An unknown id proves nothing until the full list of rooms has come; before that the room
  // counts as still there.
  if (!room) return has_all_rooms;
  // Nobody writes on in a class that has ended, but what managers had sent before still arrives.
  const RefPtr<Channel> channel = channels.FindById(room->channel_id);
  return room->is_over && !(channel && channel->IsManagedByUser());
}

void Store::RefreshRooms() {
  // Both levels are marked, the list of rooms and the chats within each room, since either may be
  // out of date without the other.
  chat_sessions.MakeDue();
  for (const RefPtr<ChatSession>& room : chat_sessions) {
    room->chat_list.is_outdated = true;
    room->chat_list.MarkChanged();
  }
}

// Makes one pass with two candidates: a live schedule the user may watch beats any other. With a
// null channel every schedule is skipped and the result is null.
RefPtr<Schedule> Store::FindChannelCurrentSchedule(const Channel* channel) const {
  RefPtr<Schedule> live;
  RefPtr<Schedule> next;
  for (const RefPtr<Schedule>& schedule : schedules) {
    const bool is_over = schedule->status != ScheduleStatus::kUpcoming && !schedule->IsLive();
    if (!channel || schedule->channel_id != channel->id || is_over) continue;
    const bool may_watch = MayWatch(*schedule);
    if (schedule->IsLive() && may_watch) {
      // Among live ones the latest start wins: of 10:00 and 11:00, the one from 11:00 is kept.
      // Equal starts keep the first in the list.
      if (!live || IsEarlier(live->start_time, schedule->start_time)) live = schedule;
    } else if (may_watch || schedule->IsBookable()) {
      // Here the earliest start wins: of 15:00 and 13:00, it is 13:00. A live schedule that the
      // user may not watch but can book lands here too.
      if (!next || IsEarlier(schedule->start_time, next->start_time)) next = schedule;
    }
  }
  return live ? live : next;
}

bool Store::MayWatch(const Schedule& schedule) const {
  const RefPtr<Channel> channel = channels.FindById(schedule.channel_id);
  // Managers need no ticket. If the channel isn't in the list, only a ticket can let the user in.
  return (channel && channel->IsManagedByUser()) || FindScheduleTicket(&schedule);
}

RefPtr<ScheduleTicket> Store::FindScheduleTicket(const Schedule* schedule) const {
  if (!schedule) return nullptr;
  // A ticket with the right id that doesn't count for the schedule doesn't end the search; another
  // may.
  return FindFirst(schedule_tickets, [&](const ScheduleTicket& ticket) {
    return ticket.schedule_id == schedule->id && ticket.CountsFor(*schedule);
  });
}

int Store::CountLiveSchedules(std::string_view channel_id, bool with_media) const {
  return Count(schedules, [&](const Schedule& schedule) {
    const bool has_media = !schedule.audio_room_id.empty() || !schedule.video_url.empty();
    // Without with_media each live schedule of the channel counts; with it, only those that have
    // an audio room or a video.
    return schedule.IsLive() && schedule.channel_id == channel_id && (has_media || !with_media);
  });
}

RefPtr<Subscription> Store::FindChannelSubscription(Channel* channel) const {
  if (!channel) return nullptr;
  // An inactive subscription to the same channel is passed over, so an active one further on is
  // still found.
  return FindFirst(subscriptions, [&](const Subscription& subscription) {
    return subscription.channel_id == channel->id && subscription.IsActive();
  });
}

std::vector<RefPtr<Channel>> Store::GetManagedChannels() const {
  std::vector<RefPtr<Channel>> managed;
  for (const RefPtr<Channel>& channel : channels) {
    if (channel->IsManagedByUser()) managed.push_back(channel);
  }
  return managed;
}

std::set<std::string> Store::GetJoinedChannelIds() const {
  std::set<std::string> ids;
  for (const RefPtr<Channel>& channel : channels) {
    // Only kMember counts as joined: a channel with another grant status is left out, even if the
    // user manages it.
    if (channel->grant_status == GrantStatus::kMember) ids.insert(channel->id);
  }
  return ids;
}

bool Store::IsShareTargetChannel(const Channel* channel) const {
  // Payment is tested first, so it rules out a channel even for its managers. Muting, of the
  // channel or of its room, rules it out only for the others.
  if (!channel || channel->NeedsPayment()) return false;
  const auto room = FindChannelChatSession(channel, SessionType::kChannelRoom);
  const bool is_muted = channel->is_muted || (room && room->is_muted);
  return channel->IsManagedByUser() || !is_muted;
}

int Store::CountUnreadNotifications() const {
  return Count(notifications, [](const Notification& notification) {
    return notification.status == NotificationStatus::kUnread;
  });
}

int Store::CountUnreadItems(ItemType type) const {
  return Count(items, [=](const Item& item) { return item.type == type && !item.is_read; });
}

// The pointers lead into the store and its channels, so use them at once and don't keep them
// across a change of the channel list. FindPost searches in this order.
std::vector<PostList*> Store::GetPostLists() {
  std::vector<PostList*> lists{&posts, &post_search};
  for (const RefPtr<Channel>& channel : channels) lists.push_back(&channel->post_list);
  return lists;
}

RefPtr<Post> Store::FindPost(std::string_view id) {
  for (const PostList* list : GetPostLists()) {
    if (const RefPtr<Post> post = list->FindById(id)) return post;
  }
  return nullptr;
}

PostList* Store::GetPostListFor(std::string_view channel_id) {
  if (channel_id.empty()) return &posts;
  const RefPtr<Channel> channel = channels.FindById(channel_id);
  // The local reference ends on return, so the pointer is good only while something else, such as
  // the channel list, holds the channel.
  return channel ? &channel->post_list : nullptr;
}

std::vector<RefPtr<Post>> Store::GetPostReplies(const PostList& list, std::string_view post_id) {
  std::vector<RefPtr<Post>> replies;
  for (const RefPtr<Post>& post : list) {
    // Takes only posts whose root_id is this very id, in list order.
    if (post->root_id == post_id) replies.push_back(post);
  }
  return replies;
}

}  // namespace quorli
