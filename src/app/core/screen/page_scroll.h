#pragma once

#include "kit/base/geometry.h"
#include "kit/ui/motion/scroll_ctrl.h"
#include "kit/ui/screen/ui.h"

namespace quorli {

// Applies the program's friction and bounce to a scroller.
void SetScrollFeel(UI_ScrollCtrl& ctrl);

// Moves a whole screen under the finger when it is taller than the area it is seen in. How far it
// goes and where it is are kept in a scroll bar: its value is how far the screen stands above the
// window's top.
class PageScroll {
 public:
  explicit PageScroll(UI& screen) : screen_(screen) {}

  // Without a bar the screen stays where it is. One that fits into the area rests at `top`.
  void Attach(KW_Scrollbar* bar, const Rect& area, int top);
  KW_Scrollbar* bar() const { return ctrl_.bar(); }
  bool IsAttached() const { return bar(); }

  // These return whether the page has taken it for a drag, so that nothing is clicked.
  void OnPointerDown(Point point);
  bool OnPointerMove(Point point);
  bool OnPointerUp(Point point);
  // False when there is nothing to scroll.
  bool OnWheel(int distance);

  // Moves the screen up by that many pixels, past its end if necessary.
  void MoveUp(int distance);
  void Update(float seconds);
  bool IsMoving() const { return ctrl_.IsMoving(); }

 private:
  UI& screen_;
  UI_ScrollCtrl ctrl_;
  Rect area_;
  bool pressed_ = false;
  bool dragged_ = false;
};

}  // namespace quorli
