#pragma once

#include "kit/base/geometry.h"

namespace quorli {

class UI;

// The frame around the pages of a signed-in user. Screens reach it through these functions; while
// it isn't there, they are shown alone and have the window to themselves.
class MainFrameUI {
 public:
  // Null while there is none.
  static UI* Get();
  // The part of the window between its bars.
  static Rect GetPageRect();
  static void ShowSelectedPage();
};

}  // namespace quorli
