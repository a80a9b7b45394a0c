#pragma once

#include <vector>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"

namespace quorli {

// The buttons of a room's or a board's function menu. Each value is also a bit of the store's
// feature mask.
enum class ChannelFunction {
  kPosts = 0,
  kBookmarks = 1,
  kSchedules = 2,
  kShare = 4,
  kPictures = 10,
  kFiles = 11,
  kWatch = 12,
  kStopStream = 13,
  kStartStream = 14,
  kEndClass = 15,
  kMaterials = 16,
  kMute = 17,
  kQuizRanks = 18,
  kVotes = 19,
  kTopics = 20,
  kStudyCards = 21,
  kStartClass = 22,
};

// Returns those that the user may use there, in the menu's order. Both may be null.
std::vector<ChannelFunction> GetChannelFunctions(const Channel* channel,
                                                 const ChatSession* session);

}  // namespace quorli
