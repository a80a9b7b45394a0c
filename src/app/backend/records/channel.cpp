#include "app/backend/records/channel.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel_fields.h"
#include "app/backend/records/post.h"
#include "app/backend/records/record_io.h"
#include "app/backend/records/schedule.h"
#include "kit/base/date_time.h"

namespace quorli {

namespace {

// What the server has last said counts, unless a subscription has ended since that it doesn't
// renew.
bool HasPaid(const Channel& channel) {
  const GameCenter& store = *GetGameCenter();
  bool has_ended = false;
  for (const RefPtr<Subscription>& subscription : store.subscriptions) {
    if (subscription->channel_id != channel.id) continue;
    if (subscription->IsActive()) return true;
    const bool was_paid = subscription->status != SubscriptionStatus::kUnpaid;
    const bool has_run_out = subscription->IsExpired() && !subscription->auto_renewal;
    has_ended |=
        was_paid && has_run_out && IsEarlier(store.channels.answer_time, subscription->end_time);
  }
  return channel.is_unlock && !has_ended;
}

}  // namespace

template class Record<HashTag>;
template class Record<ExAppInfo, ImageData>;
template class Record<ExAppProduct>;
template class Record<JoinSerial>;
template class Record<Channel, ImageData>;

Channel::Channel() = default;
Channel::Channel(const Channel& other) = default;
Channel& Channel::operator=(const Channel& other) = default;
Channel::~Channel() = default;

bool Channel::IsCreatedByUser() const { return creator == GetGameCenter()->GetUid(); }

bool Channel::IsManagedByUser() const { return is_proxy || IsCreatedByUser(); }

bool Channel::NeedsPayment() const {
  return price > 0 && !bypass_pay && !IsManagedByUser() && !HasPaid(*this);
}

Standing Channel::GetStanding() const {
  return {creator, is_proxy, is_muted, grant_status, NeedsPayment()};
}

}  // namespace quorli
