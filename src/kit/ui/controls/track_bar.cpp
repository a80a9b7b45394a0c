/*
 * Lets the user set a number by dragging a thumb along a bar or by pressing beside it. Both ways
 * go through ChangeValue, which limits the number and reports real changes, while SetValue limits
 * it silently. The thumb is a child that reads the bar's private state: at rest it places itself
 * by the value, and during a drag its middle determines the value.
 */
#include "kit/ui/controls/track_bar.h"

#include <algorithm>

namespace quorli {

KW_Trackbar::KW_Trackbar()
    : thumb_(static_cast<KW_TrackbarThumb&>(AddChild(std::make_unique<KW_TrackbarThumb>(*this)))) {}

// If the maximum is below the minimum, the minimum wins, as it is applied last.
void KW_Trackbar::SetValue(int value) { value_ = std::max(min_, std::min(max_, value)); }

void KW_Trackbar::SetRange(int min, int max) {
  min_ = min;
  max_ = max;
  SetValue(value_);
}

void KW_Trackbar::VisitProperties(PropertyVisitor& visitor) {
  KW_BitPanel::VisitProperties(visitor);
  visitor.Visit("Position", value_);
  visitor.Visit("Max", max_);
  visitor.Visit("Min", min_);
  visitor.Visit("PageSize", page_size_);
  visitor.VisitChoice("Orientation", orientation_, {"VERTICAL", "HORIZONTAL"});
  // Comes after the bar's own properties, so that the prefix applies to the thumb's alone.
  const PropertyVisitor::Prefix prefix(visitor, "Tick.");
  thumb_.VisitProperties(visitor);
}

void KW_Trackbar::ChangeValue(int64_t value) {
  const int64_t limited = std::max<int64_t>(min_, std::min<int64_t>(max_, value));
  // A drag that stays on the same value, or goes on past an end, doesn't call the callback again.
  if (limited == value_) return;
  value_ = static_cast<int>(limited);
  if (on_change) on_change();
}

bool KW_Trackbar::OnMouseDown(MouseButton button, int x, int y) {
  if (button == MouseButton::kLeft) {
    // Both sides are relative to the bar. A press level with the thumb's near edge already counts
    // as beyond it.
    const bool beyond = IsHorizontal() ? x >= thumb_.left() - left() : y >= thumb_.top() - top();
    ChangeValue(int64_t{value_} + (beyond ? page_size_ : -int64_t{page_size_}));
  }
  return KW_BitPanel::OnMouseDown(button, x, y);
}

// --- KW_TrackbarThumb ---

KW_TrackbarThumb::KW_TrackbarThumb(KW_Trackbar& bar) : bar_(bar) {
  SetSize(16, 15);
  SetBevelStyle(BevelStyle::kRaised);
  SetDraggable(true);
}

bool KW_TrackbarThumb::OnMouseMove(int x, int y) {
  const bool horizontal = bar_.IsHorizontal();
  const int length = horizontal ? bar_.width() : bar_.height();
  if (dragging() && bar_.min_ < bar_.max_ && length > 0) {
    // The desktop moves the thumb before it passes the move on, so the new place can be read here.
    // With a middle of 50 on a length of 200, a range from 0 to 10 gives 2. A thumb pulled past an
    // end gives a number out of range, which ChangeValue limits.
    const int middle =
        horizontal ? left() + width() / 2 - bar_.left() : top() + height() / 2 - bar_.top();
    const int64_t range = int64_t{bar_.max_} - bar_.min_;
    bar_.ChangeValue(bar_.min_ + range * middle / length);
  }
  return KW_BitPanel::OnMouseMove(x, y);
}

// The thumb's middle stays on the bar, even while the pointer drags it elsewhere.
void KW_TrackbarThumb::Update() {
  const bool horizontal = bar_.IsHorizontal();
  // A negative length would leave the clamp below with its limits the wrong way round.
  const int length = std::max(horizontal ? bar_.width() : bar_.height(), 0);
  int middle = horizontal ? left() + width() / 2 - bar_.left() : top() + height() / 2 - bar_.top();
  if (!dragging() && bar_.max_ > bar_.min_) {
    const int64_t range = int64_t{bar_.max_} - bar_.min_;
    // The value 3 in a range from 0 to 10 puts the middle at 60 on a length of 200.
    middle = static_cast<int>((int64_t{bar_.value_} - bar_.min_) * length / range);
  }
  middle = std::clamp(middle, 0, length);
  if (horizontal) {
    SetPosition(bar_.left() + middle - width() / 2, bar_.top() + (bar_.height() - height()) / 2);
  } else {
    SetPosition(bar_.left() + (bar_.width() - width()) / 2, bar_.top() + middle - height() / 2);
  }
  KW_BitPanel::Update();
}

}  // namespace quorli
