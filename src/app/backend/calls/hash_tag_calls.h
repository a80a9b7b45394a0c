#pragma once

#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Labels of a channel, or of all for an empty id, and effects that words set off.
CallHandle getHashTagList(GameCenter& store, const std::string& channel_id);
CallHandle submitHashTag(GameCenter& store, const Channel& channel, const HashTag& tag);
CallHandle removeHashTag(GameCenter& store, const Channel& channel, const HashTag& tag);
CallHandle getChatFxEventList(GameCenter& store, bool only_when_due);

}  // namespace quorli
