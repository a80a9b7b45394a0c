#pragma once

#include <string>
#include <vector>

#include "app/backend/records/content.h"

namespace quorli {

// Somebody whom a text mentions as "@name".
struct Mention {
  std::string uid;
  std::string name;

  friend bool operator==(const Mention&, const Mention&) = default;
};

// What the user has begun to write in a room.
struct RoomDraft {
  std::string text = {};
  std::vector<Mention> mentions = {};
  RefPtr<ContentData> quote = {};  // the chat or post that it answers

  friend bool operator==(const RoomDraft&, const RoomDraft&) = default;
};

}  // namespace quorli
