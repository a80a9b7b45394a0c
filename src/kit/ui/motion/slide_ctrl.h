#pragma once

#include "kit/base/geometry.h"

namespace quorli {

class UI;

// Moves a screen from one place to another, with a speed that changes on the way.
class UI_SlideCtrl {
 public:
  explicit UI_SlideCtrl(UI& screen) : screen_(screen) {}

  // Pixels a second.
  void SetSpeed(float start, float end);
  void SetHideOnFinish(bool hide) { hide_on_finish_ = hide; }

  void Start(Point from, Point to);
  // From where the screen is.
  void SlideTo(Point to);
  // Along one axis; on the other the screen stays where it is.
  void SlideX(int from, int to);
  void SlideY(int from, int to);
  void SlideToX(int to);
  void SlideToY(int to);
  // The whole way of the last slide.
  Point GetDistance() const { return to_ - from_; }
  bool IsRunning() const { return running_; }
  bool IsHiding() const { return running_ && hide_on_finish_; }
  // Goes to the end at once.
  void Finish();
  // From 0 to 1.
  float GetProgress() const;
  void Update(float seconds);

 private:
  float GetSpeedAt(float travelled) const;

  UI& screen_;
  Point from_;
  Point to_;
  float start_speed_ = 0;
  float end_speed_ = 0;
  float distance_ = 0;
  float travelled_ = 0;
  bool hide_on_finish_ = false;
  bool running_ = false;
  bool first_frame_ = false;
};

}  // namespace quorli
