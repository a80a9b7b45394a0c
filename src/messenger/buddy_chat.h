#pragma once

#include <cstdint>
#include <deque>
#include <string>

#include "messenger/relay_type.h"

namespace quorli {

// The number of this program's build, by which servers tell whether it is too old.
inline constexpr int32_t kClientBuild = 199881;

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
