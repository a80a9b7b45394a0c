#pragma once

#include <vector>

#include "app/backend/records/chat.h"
#include "app/core/list/sideways_strip.h"
#include "app/screens/chat/session/session_part.h"
#include "platform/image_file_dialog.h"

namespace quorli {

// The pictures that members have put above a room for all to see. Only channels that the hosting
// program names have one.
class ShareStrip final : public SessionPart {
 public:
  explicit ShareStrip(ChatSessionUI& screen);

  void OnOpened() override;
  void Reset() override;
  void AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) override;
  void PlaceBar(Rect& area) override;

 private:
  bool IsEnabled() const;
  bool IsShown() const;
  void Rebuild();
  void FetchMore();
  void Update();

  int GetCellWidth() const;
  // Where a control of the first cell stands in that cell, in the window.
  Rect GetPlace(size_t cell, const char* control) const;
  size_t FindCell(Point point) const;
  bool MayRemove(const Chat& chat) const;
  void Draw() const;
  void OnStripTap(Point point);
  bool ShowPictureAt(Point point);
  void SendPictures(const std::vector<PickedFile>& files);

  SidewaysStrip strip_;
  std::vector<RefPtr<Chat>> shares_;  // the newest first
  bool may_have_more_ = false;
  bool is_fetching_ = false;
};

}  // namespace quorli
