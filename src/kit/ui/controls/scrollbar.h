#pragma once

#include <cstdint>
#include <functional>

#include "kit/base/weak_ref.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/panel.h"

namespace quorli {

class KW_ScrollArrowButton;
class KW_ScrollDragBar;

// A track with an arrow button at each end and a bar to drag between them. It is also the model of
// everything that scrolls: many lists keep a hidden one for its value alone, and UI_ScrollCtrl
// moves it.
class KW_Scrollbar : public KW_BitPanel {
 public:
  enum class Orientation { kVertical, kHorizontal };

  KW_Scrollbar();

  int value() const { return value_; }
  // Kept in the range. The callback hears of changes by the user alone.
  void SetValue(int value);
  int min() const { return min_; }
  int max() const { return max_; }
  // Without a range, when the maximum isn't above the minimum, nothing scrolls.
  void SetRange(int min, int max);
  bool HasRange() const { return min_ < max_; }
  // How much is seen at once: a press beside the drag bar or on an arrow goes that far.
  void SetPageSize(int page_size) { page_size_ = page_size; }
  int page_size() const { return page_size_; }
  Orientation orientation() const { return orientation_; }
  void SetOrientation(Orientation orientation) { orientation_ = orientation; }
  bool IsHorizontal() const { return orientation_ == Orientation::kHorizontal; }

  // The arrows go a part of a page, and the keys beside them a page or to an end. Returns false for
  // other keys, and when nothing scrolls.
  bool ScrollWithKey(KeyCode key);

  // For a scroll controller: it may pull the value out of the range, and then brings it back.
  void Pull(int value);

  // The user holds the drag bar, or presses the track.
  bool IsHeld() const;
  // The desktop's pointer is on it or close by, also while it is hidden.
  bool IsPointedAt() const;

  std::function<void()> on_scroll;

  // Somebody who scrolls a text goes on typing into it. The same holds for the parts below.
  void SetFocus() override {}
  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;
  KW_Control* HitTest(int x, int y) override;
  void Update() override;
  bool OnMouseDown(MouseButton button, int x, int y) override;

 protected:
  // The user has moved the bar.
  virtual void OnScroll();

 private:
  friend class KW_ScrollArrowButton;
  friend class KW_ScrollDragBar;
  friend class WeakRef<KW_Scrollbar>;

  int Clamp(int64_t value) const;
  void ScrollPages(int pages);
  // The part of the control between the arrows.
  Rect GetTrack() const;
  // Where the pointer takes hold of it: a thin bar reaches further than it is drawn.
  Rect GetReach() const;

  int value_ = 0;
  int max_ = 10;
  int min_ = 0;
  int page_size_ = 1;
  bool auto_drag_size_ = false;
  bool pulled_ = false;
  FileName drag_sound_;
  Orientation orientation_ = Orientation::kHorizontal;
  KW_ScrollArrowButton& minus_button_;
  KW_ScrollArrowButton& plus_button_;
  KW_ScrollDragBar& drag_bar_;
  const WeakRefSource<KW_Scrollbar> self_{this};
};

// A scroll bar that keeps to a side of the control whose content it scrolls. That control is its
// parent and sets its range.
class KW_DockedScrollbar : public KW_Scrollbar {
 public:
  KW_DockedScrollbar(const KW_Control& owner, Orientation orientation);

  void VisitProperties(PropertyVisitor& visitor) override;
  void Update() override;

 private:
  // The far side is the bottom or the right one.
  enum class Side { kFar, kNear, kNone };

  const KW_Control& owner_;
  Side side_ = Side::kFar;
};

// --- Parts of a scroll bar ---

class KW_ScrollArrowButton : public KW_BitButton {
 public:
  // One page back or forth.
  KW_ScrollArrowButton(KW_Scrollbar& bar, int direction);

  void SetFocus() override {}
  bool OnMouseDown(MouseButton button, int x, int y) override;

 private:
  KW_Scrollbar& bar_;
  const int direction_;
};

class KW_ScrollDragBar : public KW_BitPanel {
 public:
  explicit KW_ScrollDragBar(KW_Scrollbar& bar);

  void SetFocus() override {}
  KW_Control* HitTest(int x, int y) override;
  void Update() override;
  void Draw() override;
  void OnDrag(int dx, int dy) override;

 private:
  int GetShortestLength() const;
  void DrawGlyphInSlices();

  KW_Scrollbar& bar_;
};

}  // namespace quorli
