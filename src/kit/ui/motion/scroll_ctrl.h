#pragma once

#include "kit/base/geometry.h"
#include "kit/base/weak_ref.h"
#include "kit/ui/motion/scroll_axis.h"

namespace quorli {

class KW_Scrollbar;

// Moves a scroll bar, and with it the list that follows the bar, under the finger: drag, fling, and
// the way back from beyond an end. The owner hands it the pointer and updates it once a frame.
class UI_ScrollCtrl {
 public:
  ~UI_ScrollCtrl() { LetGoOfBar(); }

  // A list attaches its bar again whenever its content has changed. The finger keeps its hold on
  // the same bar; a fling ends unless the motion is kept.
  enum class Motion { kStop, kKeep };
  void Attach(KW_Scrollbar* bar, Motion motion = Motion::kStop);
  KW_Scrollbar* bar() const { return bar_.get(); }

  void SetFriction(float friction) { axis_.friction = friction; }
  // How far the content can be pulled beyond its ends.
  void SetBounce(int pixels) { axis_.bounce = static_cast<float>(pixels); }
  // Goes on at the other end instead.
  void SetLoop(bool loop) { axis_.loops = loop; }
  // Shows the bar only while something moves.
  void SetShowBarOnTouch(bool show) { show_bar_on_touch_ = show; }
  // Locked, it takes no input, and nothing moves.
  void SetLocked(bool locked);
  bool IsLocked() const { return locked_; }

  void TouchDown(int x, int y);
  void TouchMove(int x, int y);
  void TouchUp(int x, int y);
  // Goes there by itself, at that many pixels a second, unless the user drags.
  void ScrollTo(int value, float speed);
  // For the wheel: on from where it is heading, in a moment.
  void ScrollBy(int distance);
  void Update(float seconds);

  // Pixels since the press, to be compared with the TapSlop; stays after the release. A touch that
  // stops a fling has travelled too, for it isn't meant as a tap.
  int travelled() const { return travelled_; }
  // Of a drag or a fling, in pixels a second.
  float speed() const { return axis_.speed(); }
  bool IsPressed() const { return pressed_; }
  // It glides, springs back or goes somewhere by itself.
  bool IsMoving() const;
  // By a drag, a fling, the wheel or the bar.
  bool IsMovedByUser() const;
  // The finger has pulled the content so far beyond an end that it wants more of it.
  bool IsPulled() const;

 private:
  void ReadBar();
  void WriteBar();
  void LetGoOfBar();
  void StepToTarget(float seconds);

  WeakRef<KW_Scrollbar> bar_;
  ScrollAxis axis_;
  bool show_bar_on_touch_ = false;
  bool locked_ = false;
  bool pressed_ = false;
  Point press_point_;
  Point pointer_;
  int travelled_ = 0;
  int target_ = 0;
  float target_speed_ = 0;  // 0 when there is no target
  bool is_wheels_target_ = false;
};

}  // namespace quorli
