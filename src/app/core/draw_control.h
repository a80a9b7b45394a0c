#pragma once

#include "kit/ui/control.h"

namespace quorli {

// Draws a hidden control of the layout away from its place, and leaves it where it is.
inline void DrawMovedBy(KW_Control& control, int dx, int dy) {
  control.MoveBy(dx, dy);
  control.Draw();
  control.MoveBy(-dx, -dy);
}

}  // namespace quorli
