#pragma once

#include "kit/base/geometry.h"
#include "kit/engine/math/vector.h"
#include "kit/engine/object/key_frame_set.h"

namespace quorli {

class KW_Control;

// Two dots that circle each other, seen from the side.
class WaitingDots {
 public:
  // Both are hidden controls, which give the dots their look and size.
  WaitingDots(KW_Control& first, KW_Control& second);

  void Start();
  void Stop() { is_running_ = false; }
  void Update(float seconds);
  void Draw(Point center) const;

 private:
  void DrawDot(KW_Control& dot, float time, Point center) const;

  KW_Control& first_;
  KW_Control& second_;
  KeyFrameSet<Vector2<float>> orbit_;  // scale, and offset in widths of a dot
  float clock_ = 0;
  bool is_running_ = false;
};

}  // namespace quorli
