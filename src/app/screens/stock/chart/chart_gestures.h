#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "app/stock/chart/chart_viewport.h"
#include "kit/base/geometry.h"
#include "kit/base/key_code.h"

namespace quorli {

class CustomUI;
class KW_Button;
class KW_Control;

// The pointer on a chart. A drag pans it; the wheel and a pinch zoom it. A double click, a right
// click and the screen's "LockButton" turn the cross-hair on and off, which then follows the
// pointer, and the arrow keys while that button has the focus.
class ChartGestures {
 public:
  // For BindControls. The other panels have the chart's columns. Without a viewport there is only
  // the cross-hair.
  ChartGestures(CustomUI& screen, KW_Control& chart, ChartViewport* viewport);
  ChartGestures(const ChartGestures&) = delete;

  // A panel that scrolls keeps the wheel, and drags up or down, for itself.
  enum class Panel { kFixed, kScrolling };
  void AddPanel(KW_Control& panel, Panel kind = Panel::kFixed);

  // Where the cross-hair is now, from the chart's left edge; nothing when it has been turned off.
  std::function<void(std::optional<float> x)> on_cross_changed;
  void HideCross() { SetCross(std::nullopt); }

 private:
  enum class Drag { kNone, kUndecided, kPan, kPinch };

  bool IsOnPanel(Point point) const;
  float ToChart(int x) const;
  void SetCross(std::optional<float> x);
  void ToggleCross(int x);
  // By a row. Returns whether the key did.
  bool MoveCross(KeyCode key);
  void OnPress(size_t pointer, Point point);
  bool OnMove(size_t pointer, Point point);
  void EndDrag();
  bool OnWheel(Point point, int delta);
  float GetFingerDistance() const;

  CustomUI& screen_;
  KW_Control& chart_;
  KW_Button& lock_button_;
  ChartViewport* const viewport_;
  std::vector<const KW_Control*> panels_;
  std::vector<const KW_Control*> scrolling_panels_;
  std::optional<float> cross_x_;
  Drag drag_ = Drag::kNone;
  std::array<Point, 2> pointers_;
};

}  // namespace quorli
