#pragma once

#include <cmath>
#include <optional>

#include "kit/base/geometry.h"

namespace quorli {

// Follows two pointers, and tells how their distance changes.
class Pinch {
 public:
  void SetPointer(int pointer, Point point) { points_[pointer] = point; }
  void RemovePointer(int pointer) { points_[pointer].reset(); }
  bool IsDown(int pointer) const { return points_[pointer].has_value(); }
  bool IsActive() const { return IsDown(0) && IsDown(1); }

  // These two only while it is active.
  Point GetCenter() const {
    const Point sum = *points_[0] + *points_[1];
    return {sum.x / 2, sum.y / 2};
  }
  // Returns the factor by which the distance has grown.
  float Move(int pointer, Point point) {
    const float before = GetDistance();
    SetPointer(pointer, point);
    return before > 0 && GetDistance() > 0 ? GetDistance() / before : 1;
  }

 private:
  float GetDistance() const {
    const Point way = *points_[1] - *points_[0];
    return static_cast<float>(std::hypot(way.x, way.y));
  }

  std::optional<Point> points_[2];
};

}  // namespace quorli
