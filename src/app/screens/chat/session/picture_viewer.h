#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/messages/message_record.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class EditPhotoUI;

// Shows the list's pictures and films in the photo editor, and crops snapshots of the list there.
class PictureViewer final : public SessionPart {
 public:
  explicit PictureViewer(ChatSessionUI& screen);

  void ShowFile(const std::string& file, const std::string& title);

  void Reset() override;
  bool OnTap(const MessageHit& hit) override;
  void AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) override;

 private:
  std::vector<MessageRecord> FindPages() const;
  void ShowPages(const MessageRecord& current);
  void GoOnBeforeFirstPage();
  void DropRemoved();
  void TakeSnapshot(const MessageItem& item);
  void OnSnapshotWritten(const UIEvent& event);
  void OfferSnapshot(const std::string& file);

  LazyScreen<EditPhotoUI> editor_;
  std::vector<MessageRecord> shown_;  // whose pictures are being looked at
  const void* oldest_ = nullptr;      // message in the list; only compared
  int pages_without_any_ = 0;         // fetched one after the other
  // While a snapshot is awaited: the first and the last row of pixels that show its message.
  std::optional<std::pair<int, int>> snapshot_rows_;
};

}  // namespace quorli
