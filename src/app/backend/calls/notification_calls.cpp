#include "app/backend/calls/notification_calls.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "platform/service.h"

namespace quorli {
namespace {

using enum UIEventId;

// What a new notification is about has changed, so the list that holds it becomes due.
void RefreshSubject(GameCenter& store, const Notification& notification) {
  if (notification.status != NotificationStatus::kUnread) return;
  const RefPtr<Channel> channel = store.channels.FindById(notification.channel_id);
  const bool is_in = channel && channel->grant_status == GrantStatus::kMember;
  if (!is_in) store.channels.MakeDue();  // perhaps the user was let in
  switch (notification.GetKind()) {
    case NotificationType::kSchedule:
      store.schedules.MakeDue();
      break;
    case NotificationType::kSubscription:
      store.subscriptions.MakeDue();
      break;
    case NotificationType::kMention:
    case NotificationType::kOwnerRoomChat:
    case NotificationType::kOwnerRoomMention:
      store.chat_sessions.MakeDue();
      break;
    default:
      break;
  }
}

// The post or the mention that it tells of. Null when that isn't loaded.
RefPtr<ContentData> FindWords(GameCenter& store, const Notification& notification) {
  if (notification.type == NotificationType::kContent) {
    return store.FindPost(notification.content_id);
  }
  const RefPtr<ChatSession> room =
      notification.IsMention() ? store.FindRoomOf(notification) : nullptr;
  return room ? room->FindChat(notification.content_id) : nullptr;
}

}  // namespace

CallHandle getNotificationList(GameCenter& store, int32_t max_count, const Notification* last) {
  return store.Fill(
      store.notifications,
      {"getNotificationList", kMembersOnly | kSession | kSignature, kNotificationListAnswered},
      {kChecksum,
       {"max_notif_count", max_count},
       ApiParam::IfAny("last_notif_sn", last ? last->id : "")},
      // The newest page replaces the list: another manager may have handled a request meanwhile.
      [&store, is_older = last != nullptr](Answer& answer) {
        const auto known = store.notifications.Snapshot();
        store.notifications.MergeFromNode(answer.node, "list", /*keep=*/is_older);
        store.DropBlockedMentions();
        MarkSeenNotifications(store);
        for (const RefPtr<Notification>& notification : store.notifications) {
          const bool is_new = !is_older && std::ranges::find(known, notification) == known.end();
          if (is_new) RefreshSubject(store, *notification);
        }
      });
}

CallHandle RefreshNotifications(GameCenter& store) {
  constexpr int32_t kFewest = 50;
  const auto known = static_cast<int32_t>(store.notifications.size());
  return getNotificationList(store, std::max(kFewest, known), nullptr);
}

CallHandle setNotificationStatus(GameCenter& store, const Notification* notification,
                                 NotificationStatus status) {
  return store.Ask(
      {"setNotificationStatus", kMember | kOnce, kSetNotificationStatusAnswered, 0},
      {ApiParam::IfAny("notif_sn", notification ? notification->id : ""), {"status", status}},
      [=, &store](Answer& answer) {
        store.notifications.MarkChanged();
        const std::string& id = answer.Sent("notif_sn");
        for (const RefPtr<Notification>& known : store.notifications) {
          if (id.empty() || known->id == id) known->status = status;
        }
        if (status == NotificationStatus::kRemoved) {
          store.notifications.RemoveIf([](const Notification& known) {
            return known.status == NotificationStatus::kRemoved;
          });
        }
        answer.data = static_cast<int>(status);
      });
}

void MarkSeenNotifications(GameCenter& store) {
  bool has_changed = false;
  for (const RefPtr<Notification>& notice : store.notifications) {
    if (notice->status != NotificationStatus::kUnread) continue;
    const RefPtr<ContentData> words = FindWords(store, *notice);
    if (!words || !words->is_seen) continue;
    notice->status = NotificationStatus::kRead;
    setNotificationStatus(store, notice.get(), NotificationStatus::kRead);
    has_changed = true;
  }
  if (has_changed) PostServiceEvent(kNotificationListAnswered, 1);
}

}  // namespace quorli
