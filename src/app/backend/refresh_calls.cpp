// The lists that the store keeps fresh by itself; see RefreshDueList.

#include "app/backend/game_center.h"
#include "kit/base/date_time.h"

namespace quorli {
namespace {

// The arguments of IsEarlier are swapped to get a descending order: with a at 12:00 and b at
// 10:00, b is earlier, so a goes first. The member pointer lets lists with differently named times
// share this.
template <class T>
void SortLatestFirst(GCArray<T>& list, std::tm T::*time) {
  list.Sort([time](const T& a, const T& b) { return IsEarlier(b.*time, a.*time); });
}

// Applies only to calls made with only_when_due: at a countdown of 120 such a call is refused,
// while one without it goes through. A pending list isn't refused here, whatever its countdown, so
// the caller goes on to FetchList.
template <class T>
bool IsRefused(const GCArray<T>& list, bool only_when_due) {
  return only_when_due && !list.pending && list.countdown > 0;
}

}  // namespace

bool GameCenter::getSubscribeList(bool only_when_due) {
  if (!IsSignedIn() || IsRefused(subscriptions, only_when_due)) return false;
  return FetchList(
      subscriptions,
      {.name = "getSubscribeList", .event = UIEventId::kSubscribeListAnswered, .seconds = 300},
      [this] { SortLatestFirst(subscriptions, &Subscription::start_time); });
}

bool GameCenter::getScheduleTicketList(bool only_when_due) {
  if (!IsSignedIn() || IsRefused(schedule_tickets, only_when_due)) return false;
  return FetchList(schedule_tickets,
                   {.name = "getScheduleTicketList",
                    .event = UIEventId::kScheduleTicketListAnswered,
                    .seconds = 310},
                   [this] {
                     SortLatestFirst(schedule_tickets, &ScheduleTicket::create_time);
                     // Reminders are rebuilt once the new tickets are in place, since they leave
                     // out schedules for which MayWatch says no.
                     RefreshScheduleReminders();
                   });
}

bool GameCenter::getPoolList(bool only_when_due) {
  if (!IsSignedIn() || IsRefused(pools, only_when_due)) return false;
  return FetchList(
      pools,
      {.name = "getPoolList",
       .event = UIEventId::kPoolListAnswered,
       .signing = kUnsigned,
       .seconds = 330},
      [this] { pools.Sort([](const Pool& a, const Pool& b) { return a.seq < b.seq; }); });
}

bool GameCenter::getItemList(bool only_when_due) {
  if (!IsSignedIn() || IsRefused(items, only_when_due)) return false;
  return FetchList(items,
                   {.name = "getItemList", .event = UIEventId::kItemListAnswered, .seconds = 320},
                   [this] { SortLatestFirst(items, &Item::create_time); });
}

// Needs no signed-in user. A request signed with kSignature alone carries neither uid nor otp, so
// CheckAnswer has no asker to compare and a change of user doesn't void the answer.
bool GameCenter::getChatFxEventList(bool only_when_due) {
  if (IsRefused(chat_effects, only_when_due)) return false;
  return FetchList(chat_effects, {.name = "getChatFxEventList",
                                  .event = UIEventId::kChatFxEventListAnswered,
                                  .signing = kSignature,
                                  .seconds = 590});
}

bool GameCenter::getNotificationList(int32_t max_count, const Notification* first,
                                     const Notification* last) {
  if (!IsSignedIn()) return false;
  // True means that an answer is on its way, though it may be for other bounds than those given
  // now.
  if (notifications.pending) return true;
  // The checksum covers only who asks.
  const auto request = MakeRequest("getNotificationList", kSession | kChecksum);
  // Set after MakeRequest, because AddChecksum digests each value present at that moment. Passed
  // to MakeRequest as parameters, these would change the checksum. The signature is added last.
  request->SetParam("max_notif_count", std::to_string(max_count));
  if (first) request->SetParam("first_notif_sn", first->id);
  if (last) request->SetParam("last_notif_sn", last->id);
  AddSignature(*request);
  notifications.countdown = 60;
  return SendOnce(notifications.pending, request, false, [this](Answer& answer) {
    if (answer.Succeeded()) notifications.MergeFromNode(answer.node, "list", /*keep=*/true);
    // Posted after a failure too, so whoever waits for the list learns the state.
    PostEvent(UIEventId::kNotificationListAnswered, answer.state);
  });
}

}  // namespace quorli
