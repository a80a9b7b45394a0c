#pragma once

// Points are row vectors, multiplied on the left: p' = p * M, so A * B applies A first. Rows 0 to 2
// are the images of the X, Y and Z axes, row 3 is the translation. A camera looks along its +Z, and
// projections map near..far to a depth of 0..1.

#include "kit/engine/math/quaternion.h"
#include "kit/engine/math/vector.h"

namespace quorli {

// The default is the identity.
struct Matrix {
  float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

  static Matrix FromRows(Vector3 x_axis, Vector3 y_axis, Vector3 z_axis, Vector3 translation);
  static Matrix Translation(Vector3 offset);
  static Matrix Scaling(Vector3 scale);
  // The axis must have unit length.
  static Matrix RotationAxis(Vector3 axis, float degrees);
  static Matrix LookAt(Vector3 eye, Vector3 target, Vector3 up);
  static Matrix Perspective(float fov_radians, float aspect, float near, float far);
  static Matrix PerspectiveOffCenter(float left, float right, float bottom, float top, float near,
                                     float far);
  static Matrix Ortho(float width, float height, float near, float far);
  static Matrix OrthoOffCenter(float left, float right, float bottom, float top, float near,
                               float far);

  // The first three elements of a row.
  Vector3 row(int r) const { return {m[r][0], m[r][1], m[r][2]}; }
  void set_row(int r, Vector3 v) {
    m[r][0] = v.x;
    m[r][1] = v.y;
    m[r][2] = v.z;
  }
  Vector4 column(int c) const { return {m[0][c], m[1][c], m[2][c], m[3][c]}; }
  Vector3 translation() const { return row(3); }
  void set_translation(Vector3 v) { set_row(3, v); }

  Matrix Multiply(const Matrix& other) const {
    Matrix product;
    for (int r = 0; r < 4; ++r) {
      for (int c = 0; c < 4; ++c) {
        product.m[r][c] = m[r][0] * other.m[0][c] + m[r][1] * other.m[1][c] +
                          m[r][2] * other.m[2][c] + m[r][3] * other.m[3][c];
      }
    }
    return product;
  }
  // Not finite for a singular matrix.
  Matrix Inverse() const;
  Matrix Transpose() const;

  // Replaces the 3 x 3 part. The quaternion may have any length.
  void SetRotation(const Quaternion& q);
  // The rotation with the scale removed.
  Quaternion GetRotation() const;

  // "Pre" acts before this matrix, in its own axes; "Post" acts after it.
  void PreScale(Vector3 scale) {
    for (int r = 0; r < 3; ++r) set_row(r, row(r) * scale[r]);
  }
  void PostScale(Vector3 scale) {
    for (int r = 0; r < 4; ++r) set_row(r, row(r) * scale);
  }
  void PreTranslate(Vector3 offset) { set_translation(TransformPoint(offset)); }
  void PostTranslate(Vector3 offset) { set_translation(translation() + offset); }

  Vector3 TransformNormal(Vector3 v) const { return row(0) * v.x + row(1) * v.y + row(2) * v.z; }
  Vector3 TransformPoint(Vector3 p) const { return TransformNormal(p) + row(3); }
  Vector4 TransformPoint4(Vector3 p) const {
    const Vector3 xyz = TransformPoint(p);
    return {xyz.x, xyz.y, xyz.z, PlaneDistance(column(3), p)};
  }

  Matrix& operator+=(const Matrix& other);
  Matrix& operator-=(const Matrix& other) { return *this += -other; }
  Matrix& operator*=(float s);
  Matrix& operator/=(float s) { return *this *= 1 / s; }
  Matrix& operator*=(const Matrix& other) { return *this = Multiply(other); }

  friend bool operator==(const Matrix&, const Matrix&) = default;
  friend Matrix operator-(Matrix a) { return a *= -1; }
  friend Matrix operator+(Matrix a, const Matrix& b) { return a += b; }
  friend Matrix operator-(Matrix a, const Matrix& b) { return a -= b; }
  friend Matrix operator*(Matrix a, float s) { return a *= s; }
  friend Matrix operator*(float s, Matrix a) { return a *= s; }
  friend Matrix operator/(Matrix a, float s) { return a /= s; }
  friend Matrix operator*(const Matrix& a, const Matrix& b) { return a.Multiply(b); }
};

inline constexpr Matrix kIdentityMatrix{};

}  // namespace quorli
