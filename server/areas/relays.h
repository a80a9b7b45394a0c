#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "server/database.h"

namespace quorli {

// The types of messages that the chat server relays between members.
enum class Relay : uint8_t {
  kSession = 0,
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
};

// Whether the relay goes only to members who may read the room's chats.
bool IsAboutChats(Relay type);

struct RelayBody {
  std::string text;
  // When not everybody may see all of it: the class or post in question, a query that finds whether
  // ":uid" may see ":subject", and the text for those who may not.
  std::string subject = {};
  std::string_view audience = {};
  std::string reduced_text = {};
  // For a relay about a member: that one hears it too, also when just removed or rejected.
  std::string target_uid = {};
};

// Builds the relay for a room's members. The client only names what happened; the content comes
// from the database, so it can't be forged. Returns nothing for a request that is invalid or
// not permitted.
std::optional<RelayBody> ComposeRelay(Database& database, Relay type, const std::string& room,
                                      const std::string& sender, const std::string& body);

}  // namespace quorli
