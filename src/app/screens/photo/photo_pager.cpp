/*
 * Loads the current page and its neighbours into three slots, but starts the full download for the
 * middle one alone.
 */
#include "app/screens/photo/photo_pager.h"

#include <algorithm>
#include <utility>

namespace quorli {

void PhotoPager::SetPages(std::vector<MediaPaths> pages, int index) {
  pages_ = std::move(pages);
  index_ = index;
}

void PhotoPager::LoadPage(int index) {
  // Without pages the upper bound would be -1, below the lower one, which clamp doesn't allow.
  index_ = std::clamp(index, 0, std::max(count() - 1, 0));
  Reset();
  for (const int step : {-1, 0, 1}) {
    if (CanTurn(step)) slots_[1 + step].Load(pages_[index_ + step]);
  }
  current().LoadRemotePicture();
}

void PhotoPager::Reset() {
  for (PageSlot& slot : slots_) slot.Reset();
}

}  // namespace quorli
