#pragma once

#include <optional>

#include "kit/base/geometry.h"
#include "kit/ui/layout/project.h"

namespace quorli {

// What layouts are drawn for, unless their screen says otherwise.
inline constexpr Size kDesignSize{750, 1334};

// How many window pixels a design pixel takes, the same on both axes, and the part of the window
// that has the shape of the design: as large as possible, in the middle.
float GetDesignScale(Size window, Size design = kDesignSize);
Rect GetDesignViewport(Size window, Size design = kDesignSize);

// Lets everything follow that has a size of its own: texts, lines and the program's pictures.
void SetDesignScale(float scale);

// Fits a layout that was just loaded to the window. Everything gets its place in the design's part
// of the window; what is anchored to an edge of the design moves to that edge of the window, and
// what is anchored to both grows.
void FitLayout(KW_Project& project, Size window, Size design = kDesignSize);

// The window's size has changed: controls follow their edges and keep their scale, so that nothing
// is lost that a screen has filled in or made longer.
void RefitLayout(KW_Project& project, Size from, Size to);

// Does both for one screen: fits its layout the first time, and lets it follow from then on.
class LayoutFit {
 public:
  void Apply(KW_Project& project, Size window, Size design = kDesignSize);

 private:
  std::optional<Size> window_;
};

// Makes a control higher, but not lower than the minimum. What lies behind it grows as well, and
// all that begins below it moves. Answers by how much.
int GrowControl(KW_Project& project, KW_Control& control, int change, int minimum);

// Multiplies the size of every font.
void ScaleFonts(KW_Control& control, float factor);
void ScaleFonts(KW_Project& project, float factor);

}  // namespace quorli
