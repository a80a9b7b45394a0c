/*
 * Ties a panel's pointer, wheel and keys to a scrollbar of its own, whose value is the offset of
 * the content. Drags and the wheel go through scroll_, while the keys choose a cell and set the
 * offset directly. A tap and a click on the chosen cell both end in on_tap, with a point of the
 * content. The owner has to supply the content width, and the cells if keys are to work.
 */
#include "app/core/list/sideways_strip.h"

#include <algorithm>
#include <utility>

#include "app/core/drawing.h"
#include "app/core/redraw.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {

// The handlers hold this, so the strip has to stay where it is for as long as the panel and the
// screen may call them.
SidewaysStrip::SidewaysStrip(CustomUI& screen, KW_Control& panel) : panel_(panel) {
  bar_.SetOrientation(KW_Scrollbar::Orientation::kHorizontal);
  scroll_.SetFriction(2);
  SetContentWidth(0);
  panel.on_key_down = [this](KeyCode key) { return ChooseByKey(key); };
  // This point is in window coordinates, unlike the one that on_click passes on.
  panel.get_chosen_point = [this]() -> std::optional<Point> {
    if (!chosen_) return std::nullopt;
    const Rect cell = ToWindow(cells_[*chosen_]);
    return Point{(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2};
  };
  // A click has been told as a tap already, and took the choice away.
  panel.on_click = [this] {
    if (!chosen_ || !on_tap) return;
    const Rect& cell = cells_[*chosen_];
    on_tap({(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2});
  };
  panel.on_mouse_down = [this](MouseButton, int x, int y) {
    chosen_.reset();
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
    // A finger that strayed beyond the slop has scrolled, not tapped. With an offset of 300, a tap
    // at 20 in the panel is at 320 in the content.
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
  // The range is what doesn't fit: 900 pixels in a panel of 400 give 0 to 500. The panel's width
  // is read only now, so a resized panel needs another call.
  bar_.SetRange(0, std::max(width - panel_.width(), 0));
  scroll_.Attach(&bar_);
}

void SidewaysStrip::SetCells(std::vector<Rect> cells) {
  // The same cells may be set again without losing the choice. For others the index could mean
  // another cell, or lie beyond the end.
  if (cells != cells_) chosen_.reset();
  cells_ = std::move(cells);
}

// Up and Down stay in a column.
bool SidewaysStrip::ChooseByKey(KeyCode key) {
  const bool is_forward = key == KeyCode::kRight || key == KeyCode::kDown;
  const bool is_across = key == KeyCode::kUp || key == KeyCode::kDown;
  if (cells_.empty() || (!is_forward && key != KeyCode::kLeft && key != KeyCode::kUp)) return false;
  // Without a choice, whichever of the four keys comes first takes the first cell.
  if (!chosen_) {
    chosen_ = 0;
  } else {
    const int step = is_forward ? 1 : -1;
    const int column = cells_[*chosen_].left;
    int next = static_cast<int>(*chosen_) + step;
    // The index is signed because it may step to -1. Beyond either end the choice stays as it was,
    // though the key still counts as used.
    const auto is_cell = [&] { return next >= 0 && next < std::ssize(cells_); };
    while (is_across && is_cell() && cells_[next].left != column) next += step;
    if (is_cell()) chosen_ = next;
  }
  const Rect& cell = cells_[*chosen_];
  const int width = std::max(panel_.width(), 1);
  // A cell that is cut off brings up the whole panel width in which it begins: with a width of
  // 400, a cell at 900 sets the offset to 800.
  if (cell.left < offset() || cell.right > offset() + width) SetOffset(cell.left / width * width);
  return true;
}

void SidewaysStrip::DrawChosen() const {
  if (chosen_ && panel_.focused()) DrawFocusFrame(ToWindow(cells_[*chosen_]));
}

Rect SidewaysStrip::ToWindow(const Rect& place) const {
  return place.MovedBy(panel_.left() - offset(), panel_.top());
}

bool SidewaysStrip::OnWheel(int delta) {
  constexpr int kNotch = 120;
  if (!bar_.HasRange()) return false;
  // Multiplying first keeps parts of a notch: in a panel 300 wide a notch is 100 pixels, so a
  // delta of -60 gives 6000 / 120 = 50.
  scroll_.ScrollBy(-delta * (wheel_step_ > 0 ? wheel_step_ : panel_.width() / 3) / kNotch);
  return true;
}

}  // namespace quorli
