#pragma once

#include <cstdint>

namespace quorli {

// What the chat server relays between members. Bodies are documents, but for the two about
// watching, which name a schedule.
enum class RelayType : uint8_t {
  kSession = 0,  // somebody has joined a room
  kChat = 1,
  kNotification = 2,  // sent by the server only
  kChatRemoved = 3,
  kSchedule = 4,
  kLiveStream = 5,
  kWatching = 6,
  kStoppedWatching = 7,
  kChannel = 8,
  kMember = 9,
  kAudioRoom = 10,
  kRead = 11,
  kLike = 12,
  kMuted = 13,
  kChatEffect = 14,
  kShared = 15,
  kPosts = 16,   // of a channel have changed
  kTopics = 17,  // likewise
};

}  // namespace quorli
