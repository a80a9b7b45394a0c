#pragma once

#include <array>
#include <optional>

#include "kit/engine/math/bounds.h"
#include "kit/engine/math/matrix.h"

namespace quorli {

// Turns eye, target and lens into the matrices that the device draws with, and tells what is in
// view. Change the fields, then call the Update that depends on them.
class ViewCamera {
 public:
  struct Ray {
    Vector3 near_point;
    Vector3 far_point;
  };

  ViewCamera();
  ViewCamera(const ViewCamera&) = default;
  ViewCamera& operator=(const ViewCamera&) = default;
  virtual ~ViewCamera();

  // The camera whose matrices the device has, or null.
  static ViewCamera* Current();

  // From eye and target.
  void UpdateView();
  // Rows: side, up, forward, position. Eye and target stay as they are.
  void SetWorldMatrix(const Matrix& world);
  // From lens and viewport. A viewport that reaches past the screen shows an undistorted part.
  void UpdateProjection();
  void UpdateFrustum();
  // With a focus, only what may be seen over or under that box counts as visible. The margin is a
  // share of the picture. The next UpdateFrustum applies it.
  void SetFocus(std::optional<BoundingBox> box, float margin = 0) {
    focus_ = box;
    focus_margin_ = margin;
  }
  // Becomes the current camera, takes the device's viewport and gives it view and projection. With
  // false there is no current camera.
  void SetActive(bool active);

  // Pixels count from the viewport's top left. The z of a screen point is its depth.
  Ray ScreenToRay(float x, float y) const;
  Vector3 WorldToScreen(Vector3 point) const;
  // From 0 at the near plane to 1 at the far one.
  float GetDepth(Vector3 point) const;
  bool IsBoxVisible(const BoundingBox& box) const;
  bool IsSphereVisible(Vector3 center, float radius) const;

  const Matrix& world_matrix() const { return world_; }
  const Matrix& view_matrix() const { return view_; }
  const Matrix& projection_matrix() const { return projection_; }
  const Matrix& view_projection_matrix() const { return view_projection_; }

  Vector3 eye;
  Vector3 target{0, 0, 1};
  float near_plane = 10;
  float far_plane = 10000;
  float field_of_view = 53;  // Vertical, in degrees.
  Rect viewport{0, 0, 800, 600};
  // Shows as many units as its viewport has pixels, and keeps that viewport when activated.
  bool is_orthographic = false;
  // Keeps its viewport when activated, so that a texture of any shape gets the window's picture.
  bool keeps_viewport = false;

 private:
  // Part of the picture, which goes from -1 to 1 each way.
  struct Part {
    float left = -1, right = 1, bottom = -1, top = 1;
  };
  Part FindFocus() const;
  // Half the width and height of what the whole viewport shows at the near plane.
  Vector2<float> HalfExtent() const;

  Matrix world_;
  Matrix view_;
  Matrix projection_;
  Matrix view_projection_;
  std::array<Vector4, 6> frustum_;
  std::optional<BoundingBox> focus_;
  float focus_margin_ = 0;
};

// A copy of the current camera, of which there must be one, that sees no further than the fog lets
// it.
ViewCamera CameraWithinFog();

}  // namespace quorli
