#include <algorithm>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getNotificationList(int32_t max_count, const Notification* first,
                                           const Notification* last) {
  return Fill(
      notifications,
      {"getNotificationList", kMembersOnly | kSession | kSignature, kNotificationListAnswered},
      {kChecksum,
       {"max_notif_count", max_count},
       ApiParam::IfAny("first_notif_sn", first ? first->id : ""),
       ApiParam::IfAny("last_notif_sn", last ? last->id : "")},
      // The newest page replaces the list: another manager may have handled a request meanwhile.
      [this, keep = first || last, is_older = last != nullptr](Answer& answer) {
        const auto known = notifications.Snapshot();
        notifications.MergeFromNode(answer.node, "list", keep);
        DropBlockedMentions();
        for (const RefPtr<ChatSession>& room : chat_sessions) room->MarkMentionsRead();
        for (const RefPtr<Notification>& notification : notifications) {
          const bool is_new = !is_older && std::ranges::find(known, notification) == known.end();
          if (is_new) RefreshSubject(*notification);
        }
      });
}

// The server tells of something once, and what it is about has changed with it.
void GameCenter::RefreshSubject(const Notification& notification) {
  if (notification.status != NotificationStatus::kUnread) return;
  const RefPtr<Channel> channel = channels.FindById(notification.channel_id);
  const bool is_in = channel && channel->grant_status == GrantStatus::kMember;
  if (!is_in) channels.MakeDue();  // perhaps the user was let in
  switch (notification.GetKind()) {
    case NotificationType::kSchedule:
      schedules.MakeDue();
      break;
    case NotificationType::kSubscription:
      subscriptions.MakeDue();
      break;
    case NotificationType::kMention:
    case NotificationType::kOwnerRoomChat:
    case NotificationType::kOwnerRoomMention:
      chat_sessions.MakeDue();
      break;
    default:
      break;
  }
}

CallHandle GameCenter::setNotificationStatus(const Notification* notification,
                                             NotificationStatus status) {
  return Ask(
      {"setNotificationStatus", kMember, kSetNotificationStatusAnswered, 0},
      {ApiParam::IfAny("notif_sn", notification ? notification->id : ""), {"status", status}},
      [=, this](Answer& answer) {
        notifications.MarkChanged();
        const std::string& id = answer.Sent("notif_sn");
        for (const RefPtr<Notification>& known : notifications) {
          if (id.empty() || known->id == id) known->status = status;
        }
        if (status == NotificationStatus::kRemoved) {
          notifications.RemoveIf([](const Notification& known) {
            return known.status == NotificationStatus::kRemoved;
          });
        }
        answer.data = static_cast<int>(status);
      });
}

}  // namespace quorli
