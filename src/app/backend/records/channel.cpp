#include "app/backend/records/channel.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel_fields.h"
#include "app/backend/records/post.h"
#include "app/backend/records/record_io.h"

namespace quorli {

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
  return price > 0 && !is_unlock && !bypass_pay && !IsManagedByUser();
}

std::string Channel::GetLastPostId() const {
  return post_list.empty() ? "" : post_list.At(post_list.size() - 1)->id;
}

}  // namespace quorli
