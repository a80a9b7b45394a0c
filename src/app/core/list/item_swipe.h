#pragma once

#include <vector>

#include "app/core/list/list_item.h"
#include "kit/base/geometry.h"

namespace quorli {

// Pulls an item to the left, so that the buttons at its right come into the list.
class ItemSwipe {
 public:
  // `width` is how far the item can be pulled. Other open items close.
  void OnPress(ListItem& item, Point point, int width);
  // True once the item follows the finger: then nothing else does.
  bool OnMove(Point point);
  void OnRelease();
  // Opens the item, and closes the others.
  void PullOpen(ListItem& item, int width);
  // Opens the item to that offset without animation.
  void Open(ListItem& item, int x);
  // True when the item stood open, and closes now.
  bool Close(const ListItem& item);

  void Update(float seconds);
  bool IsMoving() const;
  void Clear();

 private:
  // An item that is open, opening or closing.
  struct Pulled {
    RefPtr<ListItem> item;
    float x = 0;
    float target = 0;
  };
  Pulled* Find(const ListItem& item);
  Pulled& FindOrAdd(ListItem& item);
  void CloseOthers(const ListItem& item);

  int width_ = 0;
  std::vector<Pulled> pulled_;
  RefPtr<ListItem> pressed_;
  Point press_point_;
  int press_x_ = 0;
  enum class Direction { kUndecided, kHorizontal, kVertical } direction_ = Direction::kUndecided;
};

}  // namespace quorli
