#pragma once

#include <memory>
#include <string>

#include "app/backend/outbox.h"

namespace quorli {

class ChatSessionUI;

// The message of something that the user makes for a room or a board, like a vote. Nobody finds it
// without that, so the message also follows when the answer to the call comes late.
class Announcement {
 public:
  // Before the user leaves the screen to make it.
  explicit Announcement(ChatSessionUI& screen);

  // One of these sends it. The first is for when the user is back from making it, the other for
  // when it turns out to be made; they may be anywhere by then.
  void Share(const std::string& markup) const;
  void SendAfterDoubt(const std::string& markup) const;

 private:
  ChatSessionUI& screen_;
  const OutboxAddress place_;
  const std::shared_ptr<bool> is_sent_ = std::make_shared<bool>(false);
};

}  // namespace quorli
