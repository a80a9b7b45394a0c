/*
 * Keeps a value within a range and turns presses, keys and drags into changes of it, with two
 * arrow buttons and a drag bar as child controls. The value flows both ways: the drag bar takes
 * its place from it on each update, but while it is dragged, its place sets the value. Presses
 * that scroll and drags end in OnScroll, whereas the setters and ScrollWithKey leave the callback
 * alone. A docked bar first takes its bounds from its owner and then lays out its buttons within
 * them.
 */
#include "kit/ui/controls/scrollbar.h"

#include <algorithm>

#include "kit/graphics/bitmap.h"
#include "kit/ui/desktop.h"

namespace quorli {
namespace {

// Arrow buttons and the shortest drag bar.
constexpr Size kPartSize{16, 15};

// Hands the new part over to the bar's children and returns a reference for the member that refers
// to it. The bar is still under construction here, so a part's constructor may store the reference
// but must not rely on the other parts.
template <typename T, typename... Args>
T& AddPart(KW_Scrollbar& bar, Args... args) {
  return static_cast<T&>(bar.AddChild(std::make_unique<T>(bar, args...)));
}

}  // namespace

KW_Scrollbar::KW_Scrollbar()
    : minus_button_(AddPart<KW_ScrollArrowButton>(*this, -1)),
      plus_button_(AddPart<KW_ScrollArrowButton>(*this, 1)),
      drag_bar_(AddPart<KW_ScrollDragBar>(*this)) {}

// --- The model ---

int KW_Scrollbar::Clamp(int64_t value) const {
  // The minimum is applied last and so wins when the range is upside down: with 5 to 2, a 9
  // becomes 2 and then 5. The 64-bit argument lets callers pass sums that would overflow an int.
  return static_cast<int>(std::max<int64_t>(min_, std::min<int64_t>(max_, value)));
}

void KW_Scrollbar::SetValue(int value) {
  value_ = Clamp(value);
  pulled_ = false;
}

void KW_Scrollbar::SetRange(int min, int max) {
  min_ = min;
  max_ = max;
  // A pulled value stays out of the range even when the range changes, because whoever pulled it
  // is still to bring it back.
  if (!pulled_) value_ = Clamp(value_);
}

void KW_Scrollbar::Pull(int value) {
  value_ = value;
  // Pulling to a place inside the range counts as no pull, so the next SetRange clamps the value
  // again.
  pulled_ = value != Clamp(value);
}

// With a page of 200, the arrow keys go 20 and the page keys 180, which leaves a tenth of the old
// page in view. The callback isn't called, so the caller has to act on a result of true.
bool KW_Scrollbar::ScrollWithKey(KeyCode key) {
  if (!HasRange()) return false;
  const auto scroll_to = [this](int value) { return SetValue(value), true; };
  switch (key) {
    case KeyCode::kUp:
      return scroll_to(value_ - page_size_ / 10);
    case KeyCode::kDown:
      return scroll_to(value_ + page_size_ / 10);
    case KeyCode::kPageUp:
      return scroll_to(value_ - page_size_ * 9 / 10);
    case KeyCode::kPageDown:
      return scroll_to(value_ + page_size_ * 9 / 10);
    case KeyCode::kHome:
      return scroll_to(min_);
    case KeyCode::kEnd:
      return scroll_to(max_);
    default:
      return false;
  }
}

void KW_Scrollbar::VisitProperties(PropertyVisitor& visitor) {
  KW_BitPanel::VisitProperties(visitor);
  visitor.Visit("Position", value_);
  visitor.Visit("Max", max_);
  visitor.Visit("Min", min_);
  visitor.Visit("PageSize", page_size_);
  visitor.Visit("AutoDragSize", auto_drag_size_);
  visitor.VisitChoice("Orientation", orientation_, {"VERTICAL", "HORIZONTAL"});
  visitor.Visit("DraggedSoundName", drag_sound_);
  // The prefix lasts for one call, so each part's properties are visited under its own name and
  // don't mix with those of the bar or of the other parts.
  const auto visit_part = [&](std::string_view prefix, KW_Control& part) {
    const PropertyVisitor::Prefix scope(visitor, prefix);
    part.VisitProperties(visitor);
  };
  visit_part("MinusButton.", minus_button_);
  visit_part("PlusButton.", plus_button_);
  visit_part("DragBar.", drag_bar_);
}

void KW_Scrollbar::OnPropertiesLoaded() {
  // The position is visited before its limits, so it can be clamped only now that all three are
  // known.
  SetValue(value_);
  KW_BitPanel::OnPropertiesLoaded();
}

// --- The control ---

Rect KW_Scrollbar::GetTrack() const {
  if (IsHorizontal()) {
    return {left() + minus_button_.width(), top(), right() - plus_button_.width(), bottom()};
  }
  return {left(), top() + minus_button_.height(), right(), bottom() - plus_button_.height()};
}

Rect KW_Scrollbar::GetReach() const {
  constexpr int kLeastReach = 14;
  // A vertical bar that is 6 wide gets (14 - 6) / 2 = 4 more on both sides; one of 14 or more gets
  // nothing.
  const int more = std::max(0, kLeastReach - (IsHorizontal() ? height() : width())) / 2;
  if (IsHorizontal()) return {left(), top() - more, right(), bottom() + more};
  return {left() - more, top(), right() + more, bottom()};
}

KW_Control* KW_Scrollbar::HitTest(int x, int y) {
  if (!HasRange() || !GetReach().Contains({x, y})) return KW_BitPanel::HitTest(x, y);
  // A point beside a thin bar is moved to its nearest edge, so that the base class looks for a
  // part at the same place along the bar.
  return KW_BitPanel::HitTest(std::clamp(x, left(), right()), std::clamp(y, top(), bottom()));
}

bool KW_Scrollbar::IsHeld() const { return pressed() || drag_bar_.pressed(); }

bool KW_Scrollbar::IsPointedAt() const {
  return desktop() && enabled() && GetReach().Contains(desktop()->pointer());
}

void KW_Scrollbar::Update() {
  if (IsHorizontal()) {
    // The buttons keep their own length along the bar and take on its breadth. GetTrack relies on
    // these lengths to find what is left between them.
    minus_button_.SetBounds(Rect::At(left(), top(), minus_button_.width(), height()));
    plus_button_.SetBounds(
        Rect::At(right() - plus_button_.width(), top(), plus_button_.width(), height()));
  } else {
    minus_button_.SetBounds(Rect::At(left(), top(), width(), minus_button_.height()));
    plus_button_.SetBounds(
        Rect::At(left(), bottom() - plus_button_.height(), width(), plus_button_.height()));
  }
  KW_BitPanel::Update();
}

bool KW_Scrollbar::OnMouseDown(MouseButton button, int x, int y) {
  if (button == MouseButton::kLeft) {
    // The press is relative to this control but the drag bar's place isn't, hence the subtraction:
    // with the control at 100 and the drag bar at 140, a press at 30 goes back a page and one at
    // 60 goes forward.
    const bool is_before =
        IsHorizontal() ? x < drag_bar_.left() - left() : y < drag_bar_.top() - top();
    ScrollPages(is_before ? -1 : 1);
  }
  return KW_BitPanel::OnMouseDown(button, x, y);
}

void KW_Scrollbar::ScrollPages(int pages) {
  // The sum is made in 64 bits and then limited: from 95 in a range up to 100, a page of 10 leads
  // to 100.
  SetValue(Clamp(int64_t{value_} + int64_t{pages} * page_size_));
  OnScroll();
}

void KW_Scrollbar::OnScroll() {
  if (on_scroll) on_scroll();
}

// --- KW_DockedScrollbar ---

KW_DockedScrollbar::KW_DockedScrollbar(const KW_Control& owner, Orientation orientation)
    : owner_(owner) {
  SetOrientation(orientation);
  SetSize(16, 16);
}

void KW_DockedScrollbar::VisitProperties(PropertyVisitor& visitor) {
  // The base class has to go first, since it visits the orientation that decides which names the
  // side has.
  KW_Scrollbar::VisitProperties(visitor);
  if (IsHorizontal()) {
    visitor.VisitChoice("ParentAlign", side_, {"PA_BOTTOM", "PA_TOP", "PA_NONE"});
  } else {
    visitor.VisitChoice("ParentAlign", side_, {"PA_RIGHT", "PA_LEFT", "PA_NONE"});
  }
}

void KW_DockedScrollbar::Update() {
  if (side_ != Side::kNone) {
    // The bar lies outside its owner: beside one that reaches from 10 to 110, a bar 16 wide starts
    // at 110 on the far side and at -6 on the near one. The bounds are set before the base class
    // places the buttons by them.
    const bool is_far = side_ == Side::kFar;
    if (IsHorizontal()) {
      const int top = is_far ? owner_.bottom() : owner_.top() - height();
      SetBounds(Rect::At(owner_.left(), top, owner_.width(), height()));
    } else {
      const int left = is_far ? owner_.right() : owner_.left() - width();
      SetBounds(Rect::At(left, owner_.top(), width(), owner_.height()));
    }
  }
  KW_Scrollbar::Update();
}

// --- KW_ScrollArrowButton ---

KW_ScrollArrowButton::KW_ScrollArrowButton(KW_Scrollbar& bar, int direction)
    : bar_(bar), direction_(direction) {
  SetSize(kPartSize.width, kPartSize.height);
}

bool KW_ScrollArrowButton::OnMouseDown(MouseButton button, int x, int y) {
  // A value that is pulled beyond an end counts as being at it, so the arrow towards that end
  // doesn't interfere with the pull. The button itself still takes the press.
  const bool is_at_end = direction_ > 0 ? bar_.value() >= bar_.max() : bar_.value() <= bar_.min();
  if (button == MouseButton::kLeft && !is_at_end) bar_.ScrollPages(direction_);
  return KW_BitButton::OnMouseDown(button, x, y);
}

// --- KW_ScrollDragBar ---

KW_ScrollDragBar::KW_ScrollDragBar(KW_Scrollbar& bar) : bar_(bar) {
  SetSize(kPartSize.width, kPartSize.height);
  SetBevelStyle(BevelStyle::kRaised);
  SetDraggable(true);
}

KW_Control* KW_ScrollDragBar::HitTest(int x, int y) {
  // Without a range the drag bar isn't drawn either, so it must not catch the pointer.
  return bar_.HasRange() ? KW_BitPanel::HitTest(x, y) : nullptr;
}

// That of its picture, unless that is a plate, which has none of its own.
int KW_ScrollDragBar::GetShortestLength() const {
  const bool horizontal = bar_.IsHorizontal();
  if (!glyph().bitmap || glyph().corner > 0) return horizontal ? kPartSize.width : kPartSize.height;
  // The picture may be a part of a larger bitmap: a quarter of one that is 64 high makes 16.
  const float length = horizontal
                           ? static_cast<float>(glyph().bitmap->width()) * glyph().uv.width
                           : static_cast<float>(glyph().bitmap->height()) * glyph().uv.height;
  return static_cast<int>(length);
}

// Shows the value, unless the user is just setting it.
void KW_ScrollDragBar::Update() {
  const Rect track = bar_.GetTrack();
  const bool horizontal = bar_.IsHorizontal();
  const int64_t range = int64_t{bar_.max_} - bar_.min_;
  int length = horizontal ? width() : height();
  const int track_length = horizontal ? track.width() : track.height();
  if (bar_.auto_drag_size_) {
    // As much of the track as the page is of everything.
    const int64_t page = std::max(bar_.page_size_, 1);
    // A track of 200 with a page of 50 and a range of 150 gives 200 * 50 / 200 = 50. Without a
    // range the share is 0 and the shortest length applies.
    const int64_t share = range > 0 ? track_length * page / (range + page) : 0;
    length = std::max(static_cast<int>(share), GetShortestLength());
  }
  int offset = horizontal ? left() - track.left : top() - track.top;
  if (!dragging() && range > 0) {
    // The stored value may be pulled out of the range, but the drag bar stays on its track. With
    // 150 of free track and a range of 300, the value 120 puts it at 60.
    const int64_t value = bar_.Clamp(bar_.value_);
    offset = static_cast<int>((value - bar_.min_) * (track_length - length) / range);
  }
  SetBounds(horizontal ? Rect::At(track.left + offset, track.top, length, track.height())
                       : Rect::At(track.left, track.top + offset, track.width(), length));
  KW_BitPanel::Update();
}

void KW_ScrollDragBar::OnDrag(int dx, int dy) {
  const Rect track = bar_.GetTrack();
  const bool horizontal = bar_.IsHorizontal();
  const int room = horizontal ? track.width() - width() : track.height() - height();
  // The desktop has already moved the bar by the time this is called, so its place is read back
  // and limited to the track. If the track is shorter than the bar, room is negative and the
  // offset becomes 0.
  const int offset =
      std::max(0, std::min(room, horizontal ? left() - track.left : top() - track.top));
  SetPosition(horizontal ? track.left + offset : track.left,
              horizontal ? track.top : track.top + offset);
  if (room > 0) {
    const int64_t range = int64_t{bar_.max_} - bar_.min_;
    // The reverse of what Update does: an offset of 60 in a room of 150 gives 120 in a range from
    // 0 to 300.
    bar_.SetValue(bar_.Clamp(bar_.min_ + range * offset / room));
  }
  PlaySound(bar_.drag_sound_.path);
  bar_.OnScroll();
  KW_BitPanel::OnDrag(dx, dy);
}

void KW_ScrollDragBar::Draw() {
  if (!bar_.HasRange()) return;
  if (!glyph().bitmap) return KW_BitPanel::Draw();
  if (glyph().corner == 0) return DrawGlyphInSlices();
  canvas_.MoveTo(0, 0);
  canvas_.DrawImage(glyph());
}

// The ends keep their length, and the middle is stretched between them.
void KW_ScrollDragBar::DrawGlyphInSlices() {
  const bool horizontal = bar_.IsHorizontal();
  const int length = horizontal ? width() : height();
  const int image_length = GetShortestLength();
  if (image_length <= 0) return;
  // An image length of 16 on a bar of 40 gives ends of 4, and the 8 pixels between them are
  // stretched to 32. On a very short bar the ends shrink to half its length, so they never
  // overlap.
  const int cap = std::min(length / 2, image_length / 4);

  const auto draw = [&](int start, int slice_length, int image_start, int image_slice) {
    KW_Image slice = glyph();
    slice.stretch = true;
    float& uv_start = horizontal ? slice.uv.x : slice.uv.y;
    float& uv_length = horizontal ? slice.uv.width : slice.uv.height;
    // Has to be worked out before the length it is taken from is overwritten through the reference
    // below.
    const float pixel = uv_length / static_cast<float>(image_length);
    uv_start += pixel * static_cast<float>(image_start);
    uv_length = pixel * static_cast<float>(image_slice);
    canvas_.MoveTo(horizontal ? start : 0, horizontal ? 0 : start);
    canvas_.DrawImageSized(horizontal ? slice_length : width(),
                           horizontal ? height() : slice_length, slice);
  };
  draw(0, cap, 0, cap);
  draw(cap, length - 2 * cap, cap, image_length - 2 * cap);
  draw(length - cap, cap, image_length - cap, cap);
}

}  // namespace quorli
