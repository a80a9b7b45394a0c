#pragma once

#include "kit/base/ref_countable.h"

namespace quorli {

class Bitmap;

// The part of an item that was pressed. Screens number the buttons of their own from kFirstOwnPart
// on.
enum ItemPart : int { kNoPart, kWholeItem, kRightButton, kFirstOwnPart };

// A row or a tile of a list.
class ListItem : public RefCountable {
 public:
  // Starts or continues loading its picture. Returns true while a download runs: the items after it
  // wait.
  virtual bool LoadPicture() { return false; }
  // Null until it is there.
  virtual Bitmap* GetPicture() const { return nullptr; }

  // Identifies the item across refills, so that it keeps its scroll position and swipe offset.
  virtual const RefCountable* GetRecord() const { return nullptr; }

  // False while a search filters it out.
  bool visible = true;

  // Extra space above the item, in lists with one column.
  int space_above = 0;

  // Set by the list, relative to the first item.
  int x = 0;
  int y = 0;
  int height = 0;
};

}  // namespace quorli
