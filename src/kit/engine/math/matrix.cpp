/*
 * Builds affine and projection matrices, inverts them, and turns their rotation part into
 * quaternions and back. FromRows, Translation and Scaling write into an identity matrix, so the
 * fourth column keeps 0, 0, 0, 1; RotationAxis, LookAt and OrthoOffCenter build on them. The
 * symmetric projections only work out their borders and leave the formulas to the off-centre ones.
 */
#include "kit/engine/math/matrix.h"

#include <cmath>
#include <utility>

namespace quorli {

Matrix Matrix::FromRows(Vector3 x_axis, Vector3 y_axis, Vector3 z_axis, Vector3 translation) {
  Matrix result;
  result.set_row(0, x_axis);
  result.set_row(1, y_axis);
  result.set_row(2, z_axis);
  result.set_row(3, translation);
  return result;
}

Matrix Matrix::Translation(Vector3 offset) {
  Matrix result;
  result.set_translation(offset);
  return result;
}

Matrix Matrix::Scaling(Vector3 scale) {
  Matrix result;
  result.PreScale(scale);
  return result;
}

// Each row is the turned image of one axis. About Z by 90 degrees, c is 0 and s is 1, so X goes to
// Y and Y to -X.
Matrix Matrix::RotationAxis(Vector3 a, float degrees) {
  const float c = std::cos(ToRadians(degrees));
  const float s = std::sin(ToRadians(degrees));
  const Vector3 at = a * (1 - c);
  return FromRows(at * a.x + Vector3{c, a.z * s, -a.y * s},
                  at * a.y + Vector3{-a.z * s, c, a.x * s},
                  at * a.z + Vector3{a.y * s, -a.x * s, c}, {});
}

Matrix Matrix::LookAt(Vector3 eye, Vector3 target, Vector3 up) {
  // Without a distance there is no direction to look in, and the result is the identity.
  if (!(Distance(eye, target) > 0)) return {};
  const Vector3 forward = Normalize(target - eye);
  const Vector3 right = Normalize(Cross(up, forward), {1, 0, 0});
  // Transposing inverts a rotation, which turns the camera's axes into the view's. The eye must
  // move to the origin before that rotation acts, hence PreTranslate. X stands in for right when
  // up runs along the view.
  Matrix view = FromRows(right, Cross(forward, right), forward, {}).Transpose();
  view.PreTranslate(-eye);
  return view;
}

Matrix Matrix::Perspective(float fov_radians, float aspect, float near, float far) {
  // The angle spans the full height, and aspect is width over height.
  const float top = std::tan(fov_radians / 2) * near;
  return PerspectiveOffCenter(-top * aspect, top * aspect, -top, top, near, far);
}

Matrix Matrix::PerspectiveOffCenter(float left, float right, float bottom, float top, float near,
                                    float far) {
  // The 1 in the third row copies z into w for the later division. With near 1 and far 3, depth is
  // (1.5 z - 1.5) / z: 0 at z = 1 and 1 at z = 3.
  return {
      {{2 * near / (right - left), 0, 0, 0},
       {0, 2 * near / (top - bottom), 0, 0},
       {(left + right) / (left - right), (top + bottom) / (bottom - top), far / (far - near), 1},
       {0, 0, near * far / (near - far), 0}}};
}

Matrix Matrix::Ortho(float width, float height, float near, float far) {
  return OrthoOffCenter(-width / 2, width / 2, -height / 2, height / 2, near, far);
}

Matrix Matrix::OrthoOffCenter(float left, float right, float bottom, float top, float near,
                              float far) {
  // From left 0 to right 4 the scale is 0.5 and the offset -1, so x = 0 lands on -1 and x = 4 on
  // 1.
  Matrix result = Scaling({2 / (right - left), 2 / (top - bottom), 1 / (far - near)});
  result.set_translation(
      {(left + right) / (left - right), (top + bottom) / (bottom - top), near / (near - far)});
  return result;
}

// Gauss-Jordan elimination on columns, with partial pivoting.
Matrix Matrix::Inverse() const {
  // Column steps that turn work into the identity turn the identity into the inverse, so both
  // sides get the same ones.
  Matrix work = *this;
  Matrix result;
  for (int c = 0; c < 4; ++c) {
    int best = c;
    for (int p = c + 1; p < 4; ++p) {
      if (std::abs(work.m[c][p]) > std::abs(work.m[c][best])) best = p;
    }
    // A copy, since the division below changes the element itself. It is 0 for a singular matrix.
    const float pivot = work.m[c][best];
    for (Matrix* side : {&work, &result}) {
      for (auto& row : side->m) {
        std::swap(row[c], row[best]);
        row[c] /= pivot;
      }
    }
    for (int k = 0; k < 4; ++k) {
      if (k == c) continue;
      const float factor = work.m[c][k];
      for (Matrix* side : {&work, &result}) {
        for (auto& row : side->m) row[k] -= factor * row[c];
      }
    }
  }
  return result;
}

Matrix Matrix::Transpose() const {
  Matrix result;
  for (int r = 0; r < 4; ++r) {
    for (int c = 0; c < 4; ++c) result.m[r][c] = m[c][r];
  }
  return result;
}

void Matrix::SetRotation(const Quaternion& q) {
  const float norm = Dot(q, q);
  // Dividing by the squared length makes the quaternion's own length cancel out: (0, 0, 2, 2)
  // gives s = 0.25 and a quarter turn about Z. All zeros give the identity.
  const float s = norm > 0 ? 2 / norm : 0;
  const auto [x, y, z, w] = q;
  set_row(0, {1 - s * (y * y + z * z), s * (x * y + z * w), s * (x * z - y * w)});
  set_row(1, {s * (x * y - z * w), 1 - s * (x * x + z * z), s * (y * z + x * w)});
  set_row(2, {s * (x * z + y * w), s * (y * z - x * w), 1 - s * (x * x + y * y)});
}

Quaternion Matrix::GetRotation() const {
  Vector3 r[3];
  for (int i = 0; i < 3; ++i) r[i] = row(i) / Length(row(i));

  // With 1 in the corner this is 4 w², so from 1 up w is at least a half and s below is 4 w.
  const float trace = r[0].x + r[1].y + r[2].z + m[3][3];
  if (trace >= 1) {
    const float s = 2 * std::sqrt(trace);
    return {(r[1].z - r[2].y) / s, (r[2].x - r[0].z) / s, (r[0].y - r[1].x) / s, s / 4};
  }

  // Near a half turn w is too small to divide by: start from the largest other component.
  int i = r[1].y >= r[0].x ? 1 : 0;
  if (r[2].z > r[i][i]) i = 2;
  const int j = (i + 1) % 3;
  const int k = (j + 1) % 3;
  // This is four times the chosen component. A half turn about Z picks i = 2 and s = 4, giving z =
  // 1 and w = 0. The cyclic j and k keep the signs right for each i.
  const float s = 2 * std::sqrt(r[i][i] - r[j][j] - r[k][k] + 1);
  Vector3 v;
  v[i] = s / 4;
  v[j] = (r[i][j] + r[j][i]) / s;
  v[k] = (r[i][k] + r[k][i]) / s;
  return {v.x, v.y, v.z, (r[j][k] - r[k][j]) / s};
}

Matrix& Matrix::operator+=(const Matrix& other) {
  for (int r = 0; r < 4; ++r) {
    for (int c = 0; c < 4; ++c) m[r][c] += other.m[r][c];
  }
  return *this;
}

Matrix& Matrix::operator*=(float s) {
  // Takes in the fourth column too, so unlike Scaling it also multiplies w.
  for (auto& row : m) {
    for (float& element : row) element *= s;
  }
  return *this;
}

}  // namespace quorli
