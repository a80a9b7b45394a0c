#include "app/backend/game_center.h"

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
      [this, keep = first || last](Answer& answer) {
        notifications.MergeFromNode(answer.node, "list", keep);
      });
}

CallHandle GameCenter::setNotificationStatus(const Notification* notification,
                                             NotificationStatus status) {
  return Ask(
      {"setNotificationStatus", kMember, kSetNotificationStatusAnswered, 0},
      {ApiParam::IfAny("notif_sn", notification ? notification->id : ""), {"status", status}},
      [=, this](Answer& answer) {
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
