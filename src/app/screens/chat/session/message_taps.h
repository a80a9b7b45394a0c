#pragma once

#include "app/screens/chat/session/session_part.h"

namespace quorli {

// Plays voices and films, unfolds long texts and opens web links.
class MessageTaps final : public SessionPart {
 public:
  explicit MessageTaps(ChatSessionUI& screen);

  void Reset() override;
  bool OnTap(const MessageHit& hit) override;
  bool OnLink(MessageItem& item, const std::string& link) override;

 private:
  void PlayOrStop(const MessageItem& voice);

  std::string played_voice_;  // its address
};

}  // namespace quorli
