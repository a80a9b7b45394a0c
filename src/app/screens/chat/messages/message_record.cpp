/*
 * Finds the channel by its id and compares its creator with the message's author; an unknown
 * channel gives false.
 */
#include "app/screens/chat/messages/message_record.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"

namespace quorli {

bool MessageRecord::IsByOwnerOf(const std::string& channel) const {
  const RefPtr<Channel> found = GetGameCenter()->channels.FindById(channel);
  return found && found->creator == author().uid;
}

}  // namespace quorli
