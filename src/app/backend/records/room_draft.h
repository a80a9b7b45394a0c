#pragma once

#include <string>
#include <vector>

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

  friend bool operator==(const RoomDraft&, const RoomDraft&) = default;
};

}  // namespace quorli
