#pragma once

#include <cstdint>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Fetches the notifications before `last`, or the newest.
CallHandle getNotificationList(GameCenter& store, int32_t max_count, const Notification* last);
// Fetches those that are known anew: the server replaces some, and takes back others.
CallHandle RefreshNotifications(GameCenter& store);
// Null changes all notifications.
CallHandle setNotificationStatus(GameCenter& store, const Notification* notification,
                                 NotificationStatus status);
// Whoever has seen a post, or where they are named or quoted, needs no notification of it.
void MarkSeenNotifications(GameCenter& store);

}  // namespace quorli
