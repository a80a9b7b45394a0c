#pragma once

#include <cstdint>
#include <deque>
#include <string>

namespace quorli {

// The number of this program's build, by which servers tell whether it is too old.
inline constexpr int32_t kClientBuild = 199881;

// What members tell each other. Bodies are documents, but for the two about watching, which name a
// schedule.
enum class RelayType : uint8_t {
  kSession = 0,  // somebody has joined a room
  kChat = 1,
  kNotification = 2,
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
};

struct BuddyChatMessage {
  RelayType type{};
  int32_t sender_login_id = 0;
  std::string sender;  // their uid, as the server knows it
  std::string body;
  int32_t first_number = 0;
  int32_t second_number = 0;  // of the two about watching: how many watch now
};

// One login, and what has come in since.
struct CBuddyChat {
  int32_t login_id = 0;
  std::deque<BuddyChatMessage> messages;
};

}  // namespace quorli
