#pragma once

#include <string>
#include <vector>

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/messages/message_record.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class EditPhotoUI;

// Shows the list's pictures and films in the photo editor.
class PictureViewer final : public SessionPart {
 public:
  explicit PictureViewer(ChatSessionUI& screen);

  void ShowFile(const std::string& file, const std::string& title);

  bool OnTap(const MessageHit& hit) override;

 private:
  std::vector<MessageRecord> FindPages() const;
  void ShowPages(const MessageRecord& current);
  void GoOnBeforeFirstPage();
  void DropRemoved();

  LazyScreen<EditPhotoUI> editor_;
  std::vector<MessageRecord> shown_;  // whose pictures are being looked at
  const void* oldest_ = nullptr;      // message in the list; only compared
  int pages_without_any_ = 0;         // fetched one after the other
};

}  // namespace quorli
