#pragma once

#include <optional>
#include <string>
#include <utility>

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class EditPhotoUI;

// Makes a picture of a message as the list shows it, which the user crops and sends, copies or
// saves.
class MessageSnapshot final : public SessionPart {
 public:
  explicit MessageSnapshot(ChatSessionUI& screen);

  void Reset() override;
  void AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) override;

 private:
  void Take(const MessageItem& item);
  void OnWritten(const UIEvent& event);
  void Offer(const std::string& file);

  LazyScreen<EditPhotoUI> editor_;
  // While the picture is awaited: the first and the last row of pixels that show the message.
  std::optional<std::pair<int, int>> rows_;
};

}  // namespace quorli
