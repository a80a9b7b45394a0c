#pragma once

#include <optional>
#include <string>

#include "app/screens/chat/session/session_part.h"

namespace quorli {

// The message that the managers have pinned, above the list.
class PinnedBar final : public SessionPart {
 public:
  explicit PinnedBar(ChatSessionUI& screen);

  // An empty record pins none.
  void Pin(const MessageRecord& record);

  void AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) override;
  void PlaceBar(Rect& area) override;
  void OnOpened() override { asked_id_.clear(); }

 private:
  void Update();
  void FetchWords();

  std::string shown_id_;
  std::string asked_id_;  // a message that isn't loaded, and was asked for
  MessageRecord shown_;   // once it is known and may be read
  std::optional<std::string> shown_markup_;
};

}  // namespace quorli
