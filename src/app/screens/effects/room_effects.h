#pragma once

#include <optional>

#include "app/screens/chat/session/session_part.h"
#include "app/screens/effects/chat_effect_player.h"

namespace quorli {

// The part of a room that plays the effects which other members set off, behind the messages and
// one at a time.
class RoomEffects final : public SessionPart {
 public:
  explicit RoomEffects(ChatSessionUI& screen);

  void Reset() override { player_.reset(); }

 private:
  std::optional<ChatEffectPlayer> player_;
};

}  // namespace quorli
