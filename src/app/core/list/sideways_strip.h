#pragma once

#include <functional>
#include <optional>
#include <vector>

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

  // Lets the keys choose among these places of the content, and tap them. The panel's layout makes
  // it a tab stop.
  void SetCells(std::vector<Rect> cells);
  // For the end of the owner's drawing.
  void DrawChosen() const;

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
  bool ChooseByKey(KeyCode key);

  KW_Control& panel_;
  KW_Scrollbar bar_;
  UI_ScrollCtrl scroll_;
  int wheel_step_ = 0;
  std::vector<Rect> cells_;
  std::optional<size_t> chosen_;  // with the keys
};

}  // namespace quorli
