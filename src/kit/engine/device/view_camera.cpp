#include "kit/engine/device/view_camera.h"

#include <algorithm>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/math/collision_triangle.h"

namespace quorli {
namespace {

ViewCamera* current_camera = nullptr;

}  // namespace

ViewCamera::ViewCamera() {
  UpdateView();
  UpdateProjection();
  UpdateFrustum();
}

ViewCamera::~ViewCamera() {
  if (current_camera == this) current_camera = nullptr;
}

ViewCamera* ViewCamera::Current() { return current_camera; }

void ViewCamera::UpdateView() {
  const Vector3 forward = Normalize(target - eye, {0, 0, 1});
  const Vector3 side = Normalize({forward.z, 0, -forward.x}, {1, 0, 0});
  SetWorldMatrix(Matrix::FromRows(side, Cross(forward, side), forward, eye));
}

void ViewCamera::SetWorldMatrix(const Matrix& world) {
  world_ = world;
  view_ = world.Inverse();
  view_projection_ = view_ * projection_;
}

Vector2<float> ViewCamera::HalfExtent() const {
  const float width = std::max(viewport.width(), 1);
  const float height = std::max(viewport.height(), 1);
  if (is_orthographic) return {width / 2, height / 2};
  const float half_height = std::tan(ToRadians(field_of_view / 2)) * near_plane;
  return {half_height * width / height, half_height};
}

void ViewCamera::UpdateProjection() {
  const Vector2<float> half = HalfExtent();
  float left = -half.x, right = half.x, bottom = -half.y, top = half.y;

  const Size screen = GetDxDevice().GetScreenSize();
  const Rect shown = viewport.Intersect({0, 0, screen.width, screen.height});
  if (!shown.IsEmpty() && !is_orthographic) {
    const float pixel = 2 * half.y / viewport.height();
    left += (shown.left - viewport.left) * pixel;
    right -= (viewport.right - shown.right) * pixel;
    top -= (shown.top - viewport.top) * pixel;
    bottom += (viewport.bottom - shown.bottom) * pixel;
  }
  const auto project = is_orthographic ? Matrix::OrthoOffCenter : Matrix::PerspectiveOffCenter;
  projection_ = project(left, right, bottom, top, near_plane, far_plane);
  view_projection_ = view_ * projection_;
}

// Follows the edges of the box, as far as they lie in front of the camera.
ViewCamera::Part ViewCamera::FindFocus() const {
  Part part{1, -1, 1, -1};
  const auto add = [&](const Vector4& point) {
    const float x = point.x / point.w, y = point.y / point.w;
    part = {std::min(part.left, x), std::max(part.right, x), std::min(part.bottom, y),
            std::max(part.top, y)};
  };
  for (int corner = 0; corner < 8; ++corner) {
    for (const int axis_bit : {1, 2, 4}) {
      if (corner & axis_bit) continue;
      Vector4 a = view_projection_.TransformPoint4(GetBoxCorner(*focus_, corner));
      Vector4 b = view_projection_.TransformPoint4(GetBoxCorner(*focus_, corner | axis_bit));
      if (a.z < 0 && b.z < 0) continue;
      const Vector4 at_near_plane = a + (b - a) * (a.z / (a.z - b.z));
      add(a.z < 0 ? at_near_plane : a);
      add(b.z < 0 ? at_near_plane : b);
    }
  }
  const float margin = 2 * focus_margin_;
  return {std::max(part.left - margin, -1.f), std::min(part.right + margin, 1.f),
          std::max(part.bottom - margin, -1.f), std::min(part.top + margin, 1.f)};
}

void ViewCamera::UpdateFrustum() {
  const Part part = focus_ ? FindFocus() : Part();
  const auto column = [&](int c) { return view_projection_.column(c); };
  frustum_ = {column(0) - column(3) * part.left,
              column(3) * part.right - column(0),
              column(3) * part.top - column(1),
              column(1) - column(3) * part.bottom,
              column(3) + column(2),
              column(3) - column(2)};
  for (Vector4& plane : frustum_) {
    if (const float length = Length(plane.xyz()); length > 0) plane = plane * (1 / length);
  }
}

void ViewCamera::SetActive(bool active) {
  current_camera = active ? this : nullptr;
  if (!active) return;
  DxDevice& device = GetDxDevice();
  if (!is_orthographic && !keeps_viewport && !device.GetViewport().IsEmpty()) {
    viewport = device.GetViewport();
  }
  UpdateProjection();
  UpdateFrustum();
  device.SetTransform(TransformKind::kView, view_);
  device.SetTransform(TransformKind::kProjection, projection_);
}

ViewCamera::Ray ViewCamera::ScreenToRay(float x, float y) const {
  const Vector2<float> half = HalfExtent();
  const Vector3 near_point{(2 * x / viewport.width() - 1) * half.x,
                           (1 - 2 * y / viewport.height()) * half.y, near_plane};
  const Vector3 far_point = is_orthographic ? Vector3{near_point.x, near_point.y, far_plane}
                                            : near_point * (far_plane / near_plane);
  return {world_.TransformPoint(near_point), world_.TransformPoint(far_point)};
}

Vector3 ViewCamera::WorldToScreen(Vector3 point) const {
  const Vector2<float> half = HalfExtent();
  Vector3 seen = view_.TransformPoint(point);
  if (!is_orthographic) seen *= near_plane / seen.z;
  return {viewport.width() * (1 + seen.x / half.x) / 2,
          viewport.height() * (1 - seen.y / half.y) / 2, GetDepth(point)};
}

float ViewCamera::GetDepth(Vector3 point) const {
  const Vector4 clip = view_projection_.TransformPoint4(point);
  return clip.z / clip.w;
}

bool ViewCamera::IsBoxVisible(const BoundingBox& box) const {
  return std::ranges::none_of(frustum_, [&](const Vector4& plane) {
    const Vector3 innermost{plane.x >= 0 ? box.max.x : box.min.x,
                            plane.y >= 0 ? box.max.y : box.min.y,
                            plane.z >= 0 ? box.max.z : box.min.z};
    return PlaneDistance(plane, innermost) < 0;
  });
}

bool ViewCamera::IsSphereVisible(Vector3 center, float radius) const {
  return std::ranges::none_of(
      frustum_, [&](const Vector4& plane) { return PlaneDistance(plane, center) < -radius; });
}

ViewCamera CameraWithinFog() {
  ViewCamera camera = *ViewCamera::Current();
  if (GetDxDevice().GetRenderState(RenderState::kFog)) {
    camera.far_plane = GetDxDevice().GetFog().end;
  }
  camera.UpdateProjection();
  camera.UpdateFrustum();
  return camera;
}

}  // namespace quorli
