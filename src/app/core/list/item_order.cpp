#include "app/core/list/item_order.h"

#include <algorithm>
#include <cstdio>
#include <string>

namespace quorli {
namespace {

// The server takes a key with six places after the point.
bool AreSameKeys(float a, float b) {
  const auto text = [](float key) {
    char buffer[64];
    std::snprintf(buffer, sizeof buffer, "%f", key);
    return std::string(buffer);
  };
  return text(a) == text(b);
}

void Stack(ItemOrder::Items& items, const ListItem* except) {
  int y = 0;
  for (const auto& item : items) {
    if (item.get() != except) item->y = y;
    if (item->visible) y += item->height;
  }
}

}  // namespace

void ItemOrder::Start(ListItem& item, int y) {
  dragged_.Assign(&item);
  pointer_ = y;
}

void ItemOrder::Move(int y, Items& items) {
  dragged_->y += y - pointer_;
  pointer_ = y;
  std::erase(items, dragged_);
  Stack(items, nullptr);
  // It comes after those whose middle lies above it.
  const auto place = std::ranges::find_if(
      items, [&](const auto& item) { return item->y + item->height / 2 >= dragged_->y; });
  items.insert(place, dragged_);
  Stack(items, dragged_.get());
}

void ItemOrder::Drop(Items& items) {
  const RefPtr<ListItem> item = std::exchange(dragged_, nullptr);
  Stack(items, nullptr);
  const size_t index = std::ranges::find(items, item) - items.begin();
  if (index == items.size()) return;
  float key = GetKeyAt(index, items);
  if (index > 0 && AreSameKeys(key, keys_.get(*items[index - 1]))) {
    key = keys_.get(*items[index - 1]) + 1;
  }
  if (key == keys_.get(*item)) return;
  keys_.set(*item, key);
  // Between two keys there is not always room for a third one. Then those that follow move up.
  for (size_t i = index + 1; i < items.size(); ++i) {
    const float before = keys_.get(*items[i - 1]);
    const float after = keys_.get(*items[i]);
    if (after > before && !AreSameKeys(after, before)) return;
    keys_.set(*items[i], before + 1);
  }
}

float ItemOrder::GetKeyAt(size_t index, const Items& items) const {
  const bool has_next = index + 1 < items.size();
  if (index == 0) return has_next ? keys_.get(*items[1]) - 1 : keys_.get(*items[0]);
  const float before = keys_.get(*items[index - 1]);
  return has_next ? (before + keys_.get(*items[index + 1])) * 0.5f : before + 1;
}

}  // namespace quorli
