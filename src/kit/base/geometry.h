/*
 * Small value types for positions, sizes and rectangles in plain arithmetic: Rect stores its edges
 * and derives width, height and emptiness from them, unclamped.
 */
#pragma once

#include <algorithm>

namespace quorli {

template <typename T>
struct Vector2 {
  T x = 0;
  T y = 0;

  friend bool operator==(const Vector2&, const Vector2&) = default;
  friend Vector2 operator+(Vector2 a, Vector2 b) { return {a.x + b.x, a.y + b.y}; }
  friend Vector2 operator-(Vector2 a, Vector2 b) { return {a.x - b.x, a.y - b.y}; }
};

using Point = Vector2<int>;

struct Size {
  int width = 0;
  int height = 0;

  friend bool operator==(const Size&, const Size&) = default;
};

// Window pixels, x to the right and y down. The right and bottom edges lie outside.
struct Rect {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;

  static Rect At(int left, int top, int width, int height) {
    return {left, top, left + width, top + height};
  }

  int width() const { return right - left; }
  int height() const { return bottom - top; }
  bool IsEmpty() const { return right <= left || bottom <= top; }
  // At(0, 0, 10, 10) contains x = 9 but not 10, so adjoining rectangles share no pixel.
  bool Contains(Point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
  Rect MovedBy(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
  // A negative d enlarges. A large one crosses the edges, which IsEmpty() reports.
  Rect Inset(int d) const { return {left + d, top + d, right - d, bottom - d}; }

  Rect Intersect(const Rect& other) const {
    // Rectangles that don't meet give crossed edges: 0 to 10 and 20 to 30 become 20 to 10, a width
    // of -10. Test IsEmpty() before using the size.
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
  }

  friend bool operator==(const Rect&, const Rect&) = default;
};

}  // namespace quorli
