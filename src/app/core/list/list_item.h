#pragma once

#include "kit/base/ref_countable.h"

namespace quorli {

class Bitmap;

// What of an item was pressed. Screens number the buttons of their own from kFirstOwnPart on.
enum ItemPart : int { kNoPart, kWholeItem, kRightButton, kFirstOwnPart };

// A row or a tile of a list.
class ListItem : public RefCountable {
 public:
  // Goes on with loading its picture. True while a download runs: the items after it wait.
  virtual bool LoadPicture() { return false; }
  // Null until it is there.
  virtual Bitmap* GetPicture() const { return nullptr; }

  // By which it is known again when the list has been filled anew; then it stays where it was in
  // sight, and as far open.
  virtual const RefCountable* GetRecord() const { return nullptr; }

  // What a search leaves out takes no room.
  bool visible = true;

  // Sets it apart from the one above, in lists with one column.
  int space_above = 0;

  // The list gives it its place, measured from the first item's.
  int x = 0;
  int y = 0;
  int height = 0;
};

}  // namespace quorli
