#pragma once

#include "kit/ui/controls/scrollbar.h"

namespace quorli {

// The two scroll bars at the sides of a control whose content may be larger than itself.
class DockedScrollbars {
 public:
  explicit DockedScrollbars(KW_Control& owner);

  void VisitProperties(PropertyVisitor& visitor);
  // To be told whenever it may have changed, or the control's own size.
  void SetContentSize(Size size);

  // The part of the content that is seen begins here.
  Point offset() const { return {horizontal_.value(), vertical_.value()}; }
  // Scrolls as far as it takes to see that part of the content.
  void Show(const Rect& part);
  // Whether there was anything to scroll.
  bool ScrollWithWheel(int steps, int line_height);

  KW_Scrollbar& vertical() const { return vertical_; }
  KW_Scrollbar& horizontal() const { return horizontal_; }

 private:
  enum Sides : int { kVertical = 1, kHorizontal = 2 };

  void SetRange(KW_Scrollbar& bar, int content, int visible, Sides side);

  KW_Control& owner_;
  KW_Scrollbar& vertical_;
  KW_Scrollbar& horizontal_;
  bool shows_when_needed_ = true;
  int always_shown_ = 0;  // Sides
};

}  // namespace quorli
