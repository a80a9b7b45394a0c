#pragma once

#include <functional>

#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/scroll_ctrl.h"

namespace quorli {

class CustomUI;

// A panel whose content scrolls sideways, by drag or by wheel. Its owner draws the content.
class SidewaysStrip {
 public:
  // For BindControls.
  SidewaysStrip(CustomUI& screen, KW_Control& panel);
  SidewaysStrip(const SidewaysStrip&) = delete;
  SidewaysStrip& operator=(const SidewaysStrip&) = delete;

  // A press that didn't move, in content coordinates.
  std::function<void(Point point)> on_tap;

  KW_Control& panel() const { return panel_; }
  void SetContentWidth(int width);
  // Pixels for each notch of the wheel; a third of the panel unless it is set.
  void SetWheelStep(int pixels) { wheel_step_ = pixels; }

  int offset() const { return bar_.value(); }
  int max_offset() const { return bar_.max(); }
  void SetOffset(int offset) { bar_.SetValue(offset); }
  // Converts content coordinates to window coordinates.
  Rect ToWindow(const Rect& place) const;

 private:
  bool OnWheel(int delta);

  KW_Control& panel_;
  KW_Scrollbar bar_;
  UI_ScrollCtrl scroll_;
  int wheel_step_ = 0;
};

}  // namespace quorli
