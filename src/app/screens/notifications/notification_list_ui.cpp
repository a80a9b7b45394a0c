/*
 * Lists the store's notifications, unread before read and newest first within each group, and
 * hands taps to NotificationActions. The list never keeps records of its own: calls change the
 * store, and events then have the rows filled again through IsListed. Scrolling on asks for older
 * pages until one brings nothing older.
 */
#include "app/screens/notifications/notification_list_ui.h"

#include <algorithm>

#include "app/backend/calls/notification_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/line_limit.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/notifications.h"

namespace quorli {
namespace {

constexpr int32_t kPageSize = 50;
constexpr int kMostLines = 3;

}  // namespace

NotificationRow::NotificationRow(RefPtr<Notification> notification)
    : notification(std::move(notification)) {
  // The parameter has the member's name and is empty by now, having been moved from, so `this->`
  // is needed here and below.
  record = this->notification;
  // The text is laid out as HTML, so a "<" in it would otherwise be read as the start of a tag.
  text = EscapeHtml(this->notification->text);
  left_text = this->notification->name;
  right_text = FormatDateText(this->notification->create_time, kWithWeekday);
}

int NotificationRow::Layout(KW_HTMLViewer& viewer) {
  const KW_HTMLViewer::Loan loan(viewer, document());
  viewer.SetText(text, kMostLines);
  EndWithDots(document(), kMostLines);
  return viewer.content_height();
}

void NotificationListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  picture_ = Require<KW_BitPanel>("ImagePanel");
  // Taken before any row is drawn, because DrawItem replaces the bitmap in the panel.
  community_ = picture_->glyph().bitmap;
  SetNoDataMessage("empty_notices", Text::NoNotifications, Text::NoNotificationsHint);
  AddMark("DotPanel", &NotificationRow::IsUnread);
  AddButton(kDelete, "DeleteButton", &NotificationRow::HasDelete);
  AddButton(kRedeem, "RedeemButton", &NotificationRow::HasCode);
  AddButton(kReview, "ReviewButton", &NotificationRow::HasReview);
  SetSource(
      [this] { return IsReturning() ? CallHandle() : RefreshNotifications(*GetGameCenter()); });
  WhenShown([this] {
    if (IsReturning()) return;
    GetScrollCtrl().bar()->SetValue(0);
    // A fresh visit may ask for older ones again, even if the last one had reached the end.
    asked_before_.clear();
  });
  Follow({UIEventId::kNotificationListAnswered});
  // Rows that are only read keep their place.
  Listen(UIEventId::kSetNotificationStatusAnswered, [this](const UIEvent& event) {
    const int* const status = event.Data<int>();
    if (status && *status == static_cast<int>(NotificationStatus::kRemoved)) RefreshItems();
  });
}

std::optional<PageBars> NotificationListUI::GetBars() {
  return PageBars{Text::Notifications,
                  {{OptionButton::kAction,
                    [this] { SetStatus(nullptr, NotificationStatus::kRead); }, Text::MarkAllRead}}};
}

bool NotificationListUI::RequestMore() {
  GameCenter& store = *GetGameCenter();
  // The smallest ID counts as the oldest. The projection returns a reference so that comparing
  // copies no strings.
  const auto oldest = std::ranges::min_element(
      store.notifications, {}, [](const auto& notification) -> auto& { return notification->id; });
  // It stays the same when there are no others.
  if (oldest == store.notifications.end() || (*oldest)->id == asked_before_) return false;
  const CallHandle call = getNotificationList(store, kPageSize, oldest->get());
  // Remembered only once answered, so a request that got lost can be repeated. If the oldest is
  // "120" and the answer brings nothing older, it is "120" next time too, and asking stops.
  Await(call, [this, id = (*oldest)->id](const Reply& reply) {
    if (reply.answered()) asked_before_ = id;
  });
  return bool(call);
}

// In a room the channel has to match first. An owner's room then lists only its mentions, a
// channel's room mentions and schedules, and other types of room nothing.
bool NotificationListUI::IsListed(const Notification& notification) const {
  if (!session_) return true;
  if (notification.channel_id != session_->channel_id) return false;
  if (session_->type == SessionType::kOwnerRoom) {
    return notification.type == NotificationType::kOwnerRoomMention;
  }
  return session_->type == SessionType::kChannelRoom &&
         (notification.type == NotificationType::kMention ||
          notification.GetKind() == NotificationType::kSchedule);
}

void NotificationListUI::FillItems() {
  for (const RefPtr<Notification>& notification : GetGameCenter()->notifications) {
    if (IsListed(*notification)) AddItem(notification);
  }
  SortItems([](const NotificationRow& a, const NotificationRow& b) {
    if (a.IsUnread() != b.IsUnread()) return a.IsUnread();
    // The arguments are swapped to put the later time first.
    return IsEarlier(b.notification->create_time, a.notification->create_time);
  });
}

void NotificationListUI::SetStatus(const Notification* notification, NotificationStatus status) {
  Await(setNotificationStatus(*GetGameCenter(), notification, status), [this](const Reply& reply) {
    if (!reply.ok()) ShowNotice(ExplainFailure(reply));
  });
}

// People are round, and channels square.
void NotificationListUI::DrawItem(NotificationRow& row, const ItemPainter& painter) {
  // All rows are drawn with this one panel, so its shape has to be set for each row before the
  // base class paints.
  picture_->glyph().bitmap = row.notification->IsFromPerson() ? GetDefaultAvatarLite() : community_;
  CustomListUI::DrawItem(row, painter);
}

void NotificationListUI::OnItemClick(NotificationRow& row, int part) {
  // Its own reference keeps the record valid even if the rows are filled anew by what follows.
  const RefPtr<Notification> notification = row.notification;
  if (part == kDelete) return SetStatus(notification.get(), NotificationStatus::kRemoved);
  // The redeem and review buttons come through here as well and do the same as a tap on the row.
  if (row.IsUnread()) SetStatus(notification.get(), NotificationStatus::kRead);
  actions_.Open(notification);
}

}  // namespace quorli
