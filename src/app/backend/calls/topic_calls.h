#pragma once

#include <cstdint>
#include <string>

#include "app/backend/calls/page.h"
#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Topics of a channel's forum, or the replies to one of them. These count as read, unless the user
// doesn't see them yet.
CallHandle getTopicList(GameCenter& store, Channel& channel, Topic* root, const Page& page,
                        bool is_seen = true);
CallHandle sendTopic(GameCenter& store, const Channel& channel, const Topic& draft);
CallHandle likeTopic(GameCenter& store, const Topic& topic, int32_t like_type);
CallHandle removeTopic(GameCenter& store, const Topic& topic);
// Into `post_likers`.
CallHandle getTopicLikerList(GameCenter& store, const Topic& topic, int32_t max_count,
                             const std::string& first_uid);

}  // namespace quorli
