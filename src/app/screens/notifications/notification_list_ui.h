#pragma once

#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/notifications/notification_actions.h"

namespace quorli {

class NotificationRow : public ItemInfo {
 public:
  explicit NotificationRow(RefPtr<Notification> notification);

  int Layout(KW_HTMLViewer& viewer) override;
  bool IsUnread() const { return notification->status == NotificationStatus::kUnread; }
  bool HasReview() const { return notification->type == NotificationType::kJoinRequest; }
  bool HasCode() const { return notification->type == NotificationType::kRedeemCode; }
  bool HasDelete() const { return !HasReview() && !HasCode(); }

  const RefPtr<Notification> notification;
};

// The user's notifications, the unread ones first. A tap leads to what one is about.
class NotificationListUI final : public CustomListUI<NotificationRow> {
 public:
  const char* GetClassName() const override { return "NotificationListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

  // Lists only those that concern this room; null lists all.
  void SetSession(RefPtr<ChatSession> session) { session_ = std::move(session); }

 private:
  enum Part { kDelete = kFirstOwnPart, kRedeem, kReview };

  void FillItems() override;
  bool RequestMore() override;
  void DrawItem(NotificationRow& row, const ItemPainter& painter) override;
  void OnItemClick(NotificationRow& row, int part) override;
  bool IsListed(const Notification& notification) const;
  void SetStatus(const Notification* notification, NotificationStatus status);

  KW_BitPanel* picture_ = nullptr;
  Bitmap* community_ = nullptr;  // its shape, as the layout has it
  RefPtr<ChatSession> session_;
  std::string asked_before_;  // the oldest one, when older ones were asked for
  NotificationActions actions_{*this};
};

}  // namespace quorli
