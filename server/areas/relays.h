#pragma once

#include <optional>
#include <string>

#include "messenger/relay_type.h"
#include "server/database.h"

namespace quorli {

// Whether the relay goes only to members who may read the room's chats.
bool IsAboutChats(RelayType type);

// Whether a client may send the relay. Those who may not speak in the room can still read, come and
// go there, and take back what they have said. Of new chats the server has told already.
bool MayRelay(Database& database, RelayType type, const std::string& room, const std::string& uid);

struct RelayBody {
  std::string text;
  // Of a class, whose address only those see who may attend it: which one, and the others' text.
  std::string schedule = {};
  std::string reduced_text = {};
  // Who says it; empty when it is the community's business.
  std::string speaker = {};
  // When it is for one person only, who may have been removed from the room.
  std::string target_uid = {};
  // The session whose client knows it: it has made the call.
  std::string known_to = {};
};

// Builds the relay for a room's members. The client only names what happened; the content comes
// from the database, so it can't be forged. Returns nothing for a request that is invalid or
// not permitted.
std::optional<RelayBody> ComposeRelay(Database& database, RelayType type, const std::string& room,
                                      const std::string& sender, const std::string& body);

}  // namespace quorli
