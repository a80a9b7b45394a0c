#pragma once

#include <cmath>

#include "kit/engine/math/vector.h"

namespace quorli {

// A rotation. The default is none.
struct Quaternion {
  float x = 0;
  float y = 0;
  float z = 0;
  float w = 1;

  // The axis must have unit length.
  static Quaternion FromAxisAngle(Vector3 axis, float degrees) {
    const float half = ToRadians(degrees) / 2;
    const Vector3 v = axis * std::sin(half);
    return {v.x, v.y, v.z, std::cos(half)};
  }

  // q * v * q^-1, for a unit quaternion.
  Vector3 Rotate(Vector3 v) const {
    const Vector3 axis{x, y, z};
    const Vector3 t = Cross(axis, v) * 2;
    return v + t * w + Cross(axis, t);
  }

  friend bool operator==(const Quaternion&, const Quaternion&) = default;

  // The Hamilton product: rotates by b first, then by a. Matrices multiply the other way round.
  friend Quaternion operator*(const Quaternion& a, const Quaternion& b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w,
            a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
  }
};

inline float Dot(const Quaternion& a, const Quaternion& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

// Linear blend the short way round. The result isn't normalised: Matrix::SetRotation doesn't mind.
inline Quaternion BlendQuaternions(const Quaternion& a, const Quaternion& b, float t) {
  const float from = 1 - t;
  const float to = Dot(a, b) < 0 ? -t : t;
  return {a.x * from + b.x * to, a.y * from + b.y * to, a.z * from + b.z * to,
          a.w * from + b.w * to};
}

}  // namespace quorli
