#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "app/core/list/list_item.h"

namespace quorli {

// The number that an item is sorted by, kept by its record. Setting it also tells the server.
struct ItemKeys {
  std::function<float(const ListItem& item)> get;
  std::function<void(ListItem& item, float key)> set;
};

// Reorders items by dragging.
class ItemOrder {
 public:
  using Items = std::vector<RefPtr<ListItem>>;

  ItemOrder(int handle, ItemKeys keys) : handle_(handle), keys_(std::move(keys)) {}

  // The part of an item that it is dragged by.
  int handle() const { return handle_; }
  const RefPtr<ListItem>& dragged() const { return dragged_; }

  void Start(ListItem& item, int y);
  void Move(int y, Items& items);
  // Gives the item a key between those of its neighbours.
  void Drop(Items& items);
  void Cancel() { dragged_ = nullptr; }

 private:
  float GetKeyAt(size_t index, const Items& items) const;

  const int handle_;
  const ItemKeys keys_;
  RefPtr<ListItem> dragged_;
  int pointer_ = 0;
};

}  // namespace quorli
