#pragma once

#include <vector>

#include "app/screens/photo/page_slot.h"

namespace quorli {

// The pages of the picture viewer. Only the current one and its two neighbours hold a picture.
class PhotoPager {
 public:
  void SetPages(std::vector<MediaPaths> pages, int index);
  void LoadPage(int index);
  // Releases the pictures; the pages stay.
  void Reset();

  int index() const { return index_; }
  int count() const { return static_cast<int>(pages_.size()); }
  // A step is -1 for the previous page and 1 for the next.
  bool CanTurn(int step) const { return index_ + step >= 0 && index_ + step < count(); }
  const PageSlot& GetNeighbour(int step) const { return slots_[1 + step]; }
  PageSlot& current() { return slots_[1]; }
  const PageSlot& current() const { return slots_[1]; }

 private:
  std::vector<MediaPaths> pages_;
  int index_ = 0;
  PageSlot slots_[3];
};

}  // namespace quorli
