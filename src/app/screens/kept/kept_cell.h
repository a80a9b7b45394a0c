#pragma once

#include <string>
#include <vector>

#include "app/core/list/item_info.h"
#include "app/screens/kept/kept_entry.h"
#include "app/screens/stickers/picture_animation.h"

namespace quorli {

// An entry as a card of the list, or as a square of its grid.
class KeptCell : public ItemInfo {
 public:
  explicit KeptCell(KeptEntry entry) { SetEntry(std::move(entry)); }

  // Keeps the laid-out text unless that has changed.
  void SetEntry(KeptEntry entry);
  const KeptEntry& entry() const { return entry_; }
  // The entries whose pictures or symbols it shows below the text, its own first.
  std::vector<const KeptEntry*> GetTiles() const;
  // The message or part that isn't sent yet, preferring one that has failed. Null when all are
  // sent.
  RefPtr<OutgoingMessage> GetUnsent() const;
  bool HasUnlockButton() const;

  bool LoadPicture() override;
  const RefCountable* GetRecord() const override { return entry_.record.get(); }
  // Returns the height of the text, which is laid out only when it or the width is new.
  int Layout(KW_HTMLViewer& viewer) override;
  // Shows a long text whole.
  void Expand();

  std::string time_text;
  PictureAnimation animation{/*plays=*/3};
  bool is_selected = false;

 private:
  std::string BuildMarkup() const;

  KeptEntry entry_;
  std::string markup_;
  bool is_expanded_ = false;
  int laid_out_width_ = 0;
  int text_height_ = 0;
};

}  // namespace quorli
