#pragma once

#include "kit/ui/control.h"

namespace quorli {

// Draws a hidden control of the layout away from its place, and leaves it where it is.
inline void DrawMovedBy(KW_Control& control, int dx, int dy) {
  control.MoveBy(dx, dy);
  control.Draw();
  control.MoveBy(-dx, -dy);
}

// The same with its upper left corner at a point.
inline void DrawAt(KW_Control& control, int left, int top) {
  DrawMovedBy(control, left - control.left(), top - control.top());
}

// The same for another place and size.
inline void DrawIn(KW_Control& control, const Rect& place) {
  const Rect bounds = control.bounds();
  control.SetBounds(place);
  control.Draw();
  control.SetBounds(bounds);
}

}  // namespace quorli
