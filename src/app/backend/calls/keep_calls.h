#pragma once

#include <cstdint>
#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// What the user keeps, and what there is to read, hear and watch.
CallHandle getKeepList(GameCenter& store, int32_t max_count, const std::string& last_id);
// `is_chat` tells a chat from a post.
CallHandle addKeep(GameCenter& store, const std::string& target_id, bool is_chat,
                   bool with_replies);
CallHandle removeKeep(GameCenter& store, const std::string& keep_id);
CallHandle queryMultiMediaList(GameCenter& store, const std::string& category, int32_t page,
                               int32_t page_size);

}  // namespace quorli
