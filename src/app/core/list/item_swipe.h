#pragma once

#include <vector>

#include "app/core/list/list_item.h"
#include "kit/base/geometry.h"

namespace quorli {

// Pulls an item to the left, so that the buttons at its right come into the list.
class ItemSwipe {
 public:
  // It can be pulled that far. Others that stand open close.
  void OnPress(ListItem& item, Point point, int width);
  // True once the item follows the finger: then nothing else does.
  bool OnMove(Point point);
  void OnRelease();
  // At once, as far as another item stood open.
  void Open(ListItem& item, int x);
  // True when the item stood open, and closes now.
  bool Close(const ListItem& item);

  void Update(float seconds);
  bool IsMoving() const;
  void Clear();

 private:
  // An item that stands open, or is on its way.
  struct Pulled {
    RefPtr<ListItem> item;
    float x = 0;
    float target = 0;
  };
  Pulled* Find(const ListItem& item);

  int width_ = 0;
  std::vector<Pulled> pulled_;
  RefPtr<ListItem> pressed_;
  Point press_point_;
  int press_x_ = 0;
  enum class Way { kUndecided, kAcross, kAlong } way_ = Way::kUndecided;
};

}  // namespace quorli
