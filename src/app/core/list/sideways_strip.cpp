#include "app/core/list/sideways_strip.h"

#include "app/core/redraw.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {

SidewaysStrip::SidewaysStrip(CustomUI& screen, KW_Control& panel) : panel_(panel) {
  bar_.SetOrientation(KW_Scrollbar::Orientation::kHorizontal);
  scroll_.SetFriction(2);
  SetContentWidth(0);
  panel.on_mouse_down = [this](MouseButton, int x, int y) {
    scroll_.TouchDown(x, y);
    return true;
  };
  panel.on_mouse_move = [this](int x, int y) {
    scroll_.TouchMove(x, y);
    return scroll_.IsPressed();
  };
  panel.on_mouse_up = [this](MouseButton, int x, int y) {
    if (!scroll_.IsPressed()) return;
    scroll_.TouchUp(x, y);
    if (scroll_.travelled() <= TapSlop() && on_tap) on_tap({x + offset(), y});
  };
  screen.Handle(UIEventId::kWheelTurned, [this](const UIEvent& event) {
    const Point* const pointer = event.Data<Point>();
    return pointer && panel_.visible() && panel_.bounds().Contains(*pointer) &&
           OnWheel(static_cast<int>(event.value));
  });
  screen.EachFrame([this](float seconds) {
    scroll_.Update(seconds);
    if (scroll_.IsMoving()) AppRequestRedraw();
  });
}

void SidewaysStrip::SetContentWidth(int width) {
  bar_.SetRange(0, std::max(width - panel_.width(), 0));
  scroll_.Attach(&bar_);
}

Rect SidewaysStrip::ToWindow(const Rect& place) const {
  return place.MovedBy(panel_.left() - offset(), panel_.top());
}

bool SidewaysStrip::OnWheel(int delta) {
  constexpr int kNotch = 120;
  if (!bar_.HasRange()) return false;
  scroll_.ScrollBy(-delta * (wheel_step_ > 0 ? wheel_step_ : panel_.width() / 3) / kNotch);
  return true;
}

}  // namespace quorli
