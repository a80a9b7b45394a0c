#pragma once

namespace quorli {

// One direction of kinetic scrolling: a position that follows the finger inside its range and ever
// more reluctantly beyond it. Let go, it glides on against friction, or is pulled back to the end
// that it has passed. All of it is the same at any frame rate, and however the finger's way is cut
// into moves.
class ScrollAxis {
 public:
  int min = 0;
  int max = 0;
  float bounce = 0;     // pixels that it can be pulled beyond an end
  bool elastic = true;  // without it nothing holds the finger back
  bool loops = false;   // comes in again at the other end
  float friction = 1;   // the part of the speed that is lost in a second
  float far_pull = 4;   // how much stronger it is pulled back at the bounce distance

  float position() const { return position_; }
  void SetPosition(float position) { position_ = position; }
  // Pixels a second.
  float speed() const { return speed_; }
  void Stop() { speed_ = dragged_ = 0; }
  // Pixels outside the range, negative before its start.
  float GetOvershoot() const;

  // The finger moves the position.
  void Drag(float distance);
  // Whether it has, since the last frame.
  bool IsDragged() const { return dragged_ != 0; }
  // Once a frame while the finger holds it: how fast does it go?
  void MeasureSpeed(float seconds);
  // Once a frame after that.
  void Glide(float seconds);

 private:
  float Resist(float finger) const;
  float Unresist(float position) const;
  void GlideStep(float seconds);
  void PullBack(float seconds);
  void Wrap();

  float position_ = 0;
  float speed_ = 0;
  float dragged_ = 0;
};

}  // namespace quorli
