/*
 * Works out from stored fields and the clock what the user may do with classes, tickets and
 * subscriptions, and fills some fields from nodes. A ticket's end runs through several steps:
 * IsExpired asks GetValidUntil, which asks the schedule's GetValidDays, which looks up the channel
 * in the game center. Nothing here caches a result, so an answer can change as time passes
 * although no field has.
 */
#include "app/backend/records/schedule.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/record_io.h"
#include "app/backend/records/schedule_fields.h"
#include "kit/base/date_time.h"

namespace quorli {

template class Record<Material, ContentData>;
template class Record<Schedule>;
template class Record<ScheduleTicket, ImageData>;
template class Record<Subscription, ImageData>;
template class Record<Notification, ImageData>;
template class Record<SubscribeSummaryLine, PlainValue>;

// Defined here, where channel.h and chat.h are included, because copying and destroying a Schedule
// handles its references to Channel and ChatSession.
Schedule::Schedule() = default;
Schedule::Schedule(const Schedule& other) = default;
Schedule& Schedule::operator=(const Schedule& other) = default;
Schedule::~Schedule() = default;

// Counts with hours, not est_hours: a start at 10:00 and 3 hours give 10800 seconds and so 13:00.
// With 0 hours the end is the start.
std::tm Schedule::GetEndTime() const {
  constexpr int64_t kHour = 3600;
  return AddSeconds(start_time, hours * kHour);
}

// A deadline decides alone. Without one, only a free class that is still kUpcoming after its end
// is refused; live and recorded ones stay open.
bool Schedule::IsBookable() const {
  if (status == ScheduleStatus::kClosed) return false;
  if (HasDeadline()) return IsEarlier(LocalTimeNow(), book_time);
  const bool was_never_held =
      status == ScheduleStatus::kUpcoming && !IsEarlier(LocalTimeNow(), GetEndTime());
  return !IsFree() || !was_never_held;
}

bool Schedule::HasDeadline() const {
  return IsTimeSet(book_time) && (!IsFree() || IsEarlier(book_time, start_time));
}

int32_t Schedule::GetValidDays(const ScheduleTicket* ticket) const {
  const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(channel_id);
  // Free classes are open to all members, with a ticket or without.
  const bool is_open = IsFree() && !HasDeadline();
  // Managers have no limit, nor has anybody for an open class in a channel without payment. If the
  // channel is not found, the day counts below apply.
  if (channel && (channel->IsManagedByUser() || (is_open && !channel->NeedsPayment()))) return 0;
  // For a class with 30 days, a ticket with -1 gives 30, one with 7 gives 7, and one with 0 gives
  // 0, which is without end.
  return ticket && ticket->valid_days >= 0 ? ticket->valid_days : valid_days;
}

std::string Schedule::GetPlaybackUrl() const {
  if (IsLive()) return video_url;
  return status == ScheduleStatus::kRecorded ? vod_url : "";
}

std::string Schedule::GetPublishUrl() const {
  if (upload_url.empty()) return "";
  // The login goes in only when both halves are there. The result then holds the password in plain
  // text, so it falls under the same rule as the passwd field.
  const bool has_login = !account.empty() && !passwd.empty();
  return "rtmp://" + (has_login ? account + ":" + passwd + "@" : "") + upload_url + "/" +
         upload_key;
}

void Schedule::ReadLiveStream(const DocNode& node, RecordScope scope) {
  node.ReadField("play_url", video_url);
  node.ReadField("vod_url", vod_url);
  node.ReadField("stream_state", stream_state);
  // A relayed message may change what is watched, but leaves the upload address and login as they
  // were.
  if (scope.use == kRelayed) return;
  node.ReadField("upload_url", upload_url);
  node.ReadField("upload_key", upload_key);
  node.ReadField("account", account);
  node.ReadField("passwd", passwd);
}

bool ScheduleTicket::CountsFor(const Schedule& schedule) const {
  // A ticket that cost nothing counts even while kUnpaid, also for a class that has a price.
  return schedule.price < 1 || cost < 1 || status == TicketStatus::kPaid;
}

std::optional<std::tm> ScheduleTicket::GetValidUntil(const Schedule& schedule) const {
  constexpr int64_t kDay = 86400;
  const int32_t days = schedule.GetValidDays(this);
  // Days run only once there is a recording, so no ticket expires while its class is upcoming or
  // live.
  if (schedule.status != ScheduleStatus::kRecorded || days < 1) return std::nullopt;
  // The later of start and purchase counts. With 7 days and a start on 1 May, a ticket of 10 May
  // ends on 17 May, one of 20 April on 8 May.
  const bool bought_later = IsEarlier(schedule.start_time, create_time);
  return AddSeconds(bought_later ? create_time : schedule.start_time, days * kDay);
}

bool ScheduleTicket::IsExpired(const Schedule& schedule) const {
  const std::optional<std::tm> end = GetValidUntil(schedule);
  // The end itself already counts as expired.
  return end && !IsEarlier(LocalTimeNow(), *end);
}

bool Subscription::IsExpired() const {
  return type != SubscriptionType::kEndless && !IsEarlier(LocalTimeNow(), end_time);
}

bool Subscription::IsActive() const {
  const bool is_granted = status == SubscriptionStatus::kActive ||
                          status == SubscriptionStatus::kCancelled ||
                          status == SubscriptionStatus::kGranted;
  return is_granted && !IsExpired();
}

bool Subscription::IsRenewed() const {
  return auto_renewal && status == SubscriptionStatus::kActive &&
         type != SubscriptionType::kEndless && !IsExpired();
}

NotificationType Notification::GetKind() const {
  const auto number = static_cast<int32_t>(type);
  // 11 to 14 become kSchedule below, so 12 does, while 15 is kContent.
  if (number == 6 || number == 15) return NotificationType::kContent;
  return number > 10 && number < 15 ? NotificationType::kSchedule : type;
}

bool Notification::IsFromPerson() const {
  // 8 has no enumerator, but is a valid value because the enum has a fixed underlying type.
  constexpr auto kLastOfPeople = NotificationType{8};
  return type <= kLastOfPeople;
}

void Notification::AfterRead(const DocNode& node) {
  // The mere presence of "image" settles it, even if its value is empty. Otherwise type picks
  // which picture to try first, so type must have been read before this runs.
  if (node.Find("image")) return;
  const DocNode* picture = node.Find(IsFromPerson() ? "sender_image" : "channel_image");
  if (!picture) picture = node.Find(IsFromPerson() ? "channel_image" : "sender_image");
  if (picture) SetImagePath(std::string(picture->value()));
}

}  // namespace quorli
