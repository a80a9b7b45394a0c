#pragma once

#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Channels: the user's own, or a search. A serial is what a link or a scanned code names.
CallHandle searchChannels(GameCenter& store, const std::string& filter, bool is_serial,
                          bool has_joined);
CallHandle getChannelRankList(GameCenter& store, bool only_when_due);
CallHandle joinChannel(GameCenter& store, const std::string& channel_id, const std::string& answer,
                       const std::string& image_url);
CallHandle leaveChannel(GameCenter& store, const Channel& channel);
CallHandle pinChannel(GameCenter& store, const Channel& channel, bool pinned);
CallHandle setChannelNotifStatus(GameCenter& store, const Channel& channel, bool on);
// Sets the user's nickname and avatar in that channel.
CallHandle setChannelPersonalInfo(GameCenter& store, const std::string& channel_id,
                                  const std::string& nickname, const std::string& avatar_url);
// A draft without an id makes a new channel.
CallHandle submitChannel(GameCenter& store, const Channel& draft);
CallHandle getExAppInfo(GameCenter& store);
CallHandle getExSubscriptionProducts(GameCenter& store, Channel& channel);

}  // namespace quorli
