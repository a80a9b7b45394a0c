#pragma once

#include "kit/base/geometry.h"
#include "kit/ui/motion/scroll_axis.h"

namespace quorli {

// Pans on two axes, with the motion of scrolled lists. The content rectangle moves inside the view
// rectangle, against the finger: for a picture larger than the window, the view is the picture and
// the content the part of it that the window shows.
class UI_ScrollViewCtrl {
 public:
  // Both stop the motion.
  void SetViewRect(const Rect& view);
  void SetContentRect(const Rect& content);
  const Rect& view_rect() const { return view_; }
  const Rect& content_rect() const { return content_; }
  // Whether the content is at least as large as the view.
  bool CoversView() const;
  // Puts the content elsewhere, outside the view too; from there it comes back by itself.
  void MoveContent(int dx, int dy);

  void SetFriction(float friction);
  void SetBounce(int x, int y);
  // An axis that isn't elastic lets the finger pull it as far as it likes.
  void SetElastic(bool x, bool y);

  void TouchDown(int x, int y);
  // A drag keeps to the axis on which it begins.
  void TouchMove(int x, int y);
  void TouchUp(int x, int y);
  void Update(float seconds);

  // Pixels since the press.
  int travelled() const { return travelled_; }
  // How far the content lies beyond the view, negative at the left and the top.
  Point GetOvershoot() const;
  // Pulled so far that the owner turns the page or closes the picture.
  bool IsPulledFarX() const { return IsPulledFar(x_); }
  bool IsPulledFarY() const { return IsPulledFar(y_); }

 private:
  enum class Direction { kUndecided, kX, kY };

  static bool IsPulledFar(const ScrollAxis& axis);
  void Reset();
  void PlaceContent();

  Rect view_;
  Rect content_;
  ScrollAxis x_;
  ScrollAxis y_;
  bool pressed_ = false;
  Direction direction_ = Direction::kUndecided;
  Point press_point_;
  Point pointer_;
  int travelled_ = 0;
};

}  // namespace quorli
