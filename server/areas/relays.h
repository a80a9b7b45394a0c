#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "server/database.h"

namespace quorli {

// What members tell each other through the chat server, so that everybody sees it at once.
enum class Relay : uint8_t {
  kSession = 0,
  kChat = 1,
  kNotification = 2,  // only the server says this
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

// Whether only those may hear it who may also read what is said in the room.
bool IsAboutChats(Relay type);

// What the members of a room are told. A client only says what has happened: the words that others
// get come from the server's own data, so nobody can put any into another's mouth, or pass on what
// didn't happen. Nothing for what makes no sense, or is not the sender's to say.
std::optional<std::string> ComposeRelay(Database& database, Relay type, const std::string& room,
                                        const std::string& sender, const std::string& body);

}  // namespace quorli
