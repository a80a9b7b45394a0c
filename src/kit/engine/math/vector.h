#pragma once

// Coordinates are left-handed: X right, Y up, Z away from the viewer. The ground is the XZ plane.

#include <algorithm>
#include <cmath>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"

namespace quorli {

inline constexpr float kPi = 3.14159265358979f;

constexpr float ToRadians(float degrees) { return degrees * (kPi / 180); }
constexpr float ToDegrees(float radians) { return radians * (180 / kPi); }

// A point or a direction.
struct Vector3 {
  float x = 0;
  float y = 0;
  float z = 0;

  float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

  Vector3& operator+=(Vector3 v) { return *this = *this + v; }
  Vector3& operator-=(Vector3 v) { return *this = *this - v; }
  Vector3& operator*=(float s) { return *this = *this * s; }
  Vector3& operator/=(float s) { return *this = *this / s; }

  friend bool operator==(const Vector3&, const Vector3&) = default;
  friend Vector3 operator-(Vector3 v) { return {-v.x, -v.y, -v.z}; }
  friend Vector3 operator+(Vector3 a, Vector3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend Vector3 operator-(Vector3 a, Vector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend Vector3 operator*(Vector3 v, float s) { return {v.x * s, v.y * s, v.z * s}; }
  friend Vector3 operator*(float s, Vector3 v) { return v * s; }
  friend Vector3 operator/(Vector3 v, float s) { return {v.x / s, v.y / s, v.z / s}; }
  // Component by component.
  friend Vector3 operator*(Vector3 a, Vector3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
};

inline float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vector3 Cross(Vector3 a, Vector3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float LengthSquared(Vector3 v) { return Dot(v, v); }
inline float Length(Vector3 v) { return std::sqrt(Dot(v, v)); }
inline float Distance(Vector3 a, Vector3 b) { return Length(b - a); }

// The unit vector along v, or the fallback when v has no length.
inline Vector3 Normalize(Vector3 v, Vector3 fallback = {}) {
  const float length = Length(v);
  return length > 0 ? v / length : fallback;
}

inline Vector3 ComponentMin(Vector3 a, Vector3 b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}
inline Vector3 ComponentMax(Vector3 a, Vector3 b) {
  return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}
inline bool IsFinite(Vector3 v) {
  return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

// A homogeneous point, a plane (x, y, z the normal, w the constant) or any four numbers.
struct Vector4 {
  float x = 0;
  float y = 0;
  float z = 0;
  float w = 0;

  Vector3 xyz() const { return {x, y, z}; }

  friend bool operator==(const Vector4&, const Vector4&) = default;
  friend Vector4 operator+(Vector4 a, Vector4 b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
  }
  friend Vector4 operator-(Vector4 a, Vector4 b) { return a + b * -1; }
  friend Vector4 operator*(Vector4 v, float s) { return {v.x * s, v.y * s, v.z * s, v.w * s}; }
};

// Positive on the side that the plane's normal points to.
inline float PlaneDistance(const Vector4& plane, Vector3 point) {
  return Dot(plane.xyz(), point) + plane.w;
}

// The engine's colours are the kit's Color and PackedColor, with straight alpha.
inline Color ToColor(Vector3 rgb, float alpha = 1) { return {rgb.x, rgb.y, rgb.z, alpha}; }
inline Vector3 Rgb(const Color& color) { return {color.r, color.g, color.b}; }
inline Color operator+(Color p, Color q) { return {p.r + q.r, p.g + q.g, p.b + q.b, p.a + q.a}; }
inline Color operator-(Color p, Color q) { return {p.r - q.r, p.g - q.g, p.b - q.b, p.a - q.a}; }
inline Color operator*(Color p, Color q) { return {p.r * q.r, p.g * q.g, p.b * q.b, p.a * q.a}; }
inline Color operator*(Color c, float s) { return {c.r * s, c.g * s, c.b * s, c.a * s}; }

// Returns a at t = 0 and b at t = 1, for numbers, vectors and colours.
template <typename T>
T Lerp(const T& a, const T& b, float t) {
  return a + (b - a) * t;
}

}  // namespace quorli
