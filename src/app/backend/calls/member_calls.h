#pragma once

#include <cstdint>
#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// For a channel's managers.
CallHandle handleChannelMember(GameCenter& store, const Channel& channel, const std::string& uid,
                               MemberAction action);
CallHandle handleJoinRequest(GameCenter& store, const Channel& channel, const std::string& uid,
                             bool accept, const std::string& response);
CallHandle channelBlockUser(GameCenter& store, const Channel& channel, const std::string& uid);
CallHandle channelUnblockUser(GameCenter& store, const Channel& channel, const std::string& uid);
CallHandle getChannelBlockedUserList(GameCenter& store, const Channel& channel);
CallHandle generateJoinSerials(GameCenter& store, const std::string& channel_id, int32_t amount);
CallHandle getJoinSerialList(GameCenter& store, const std::string& channel_id, int32_t max_count,
                             const std::string& last_id);

}  // namespace quorli
