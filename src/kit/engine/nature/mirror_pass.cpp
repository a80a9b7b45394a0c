/*
 * Turns the current camera into its mirror image below a water level for as long as a pass lives,
 * then puts the camera back and releases the target and the clip plane.
 */
#include "kit/engine/nature/mirror_pass.h"

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"

namespace quorli {
namespace {

bool is_running = false;

// Turning the side axis round as well keeps front faces in front, and swaps left and right.
Matrix Mirrored(const Matrix& camera, float level) {
  // A height y becomes 2 * level - y: at level 10, a camera at 25 moves to -5.
  constexpr Vector3 kFlip{1, -1, 1};
  return Matrix::FromRows(-camera.row(0) * kFlip, camera.row(1) * kFlip, camera.row(2) * kFlip,
                          camera.translation() * kFlip + Vector3{0, 2 * level, 0});
}

}  // namespace

MirrorPass::MirrorPass(DxRenderTarget& target, const MirroredWater& water) {
  if (is_running || !ViewCamera::Current() || !target_pass_.emplace(target)) return;
  is_running = true;
  camera_ = ViewCamera::Current();
  real_world_matrix_ = camera_->world_matrix();
  kept_viewport_ = std::exchange(camera_->keeps_viewport, true);
  camera_->SetWorldMatrix(Mirrored(real_world_matrix_, water.level));
  camera_->SetFocus(water.bounds, water.bumpiness);
  camera_->SetActive(true);

  DxDevice& device = GetDxDevice();
  // Keeps what lies at level - shown_depth or higher: from 8 up, for level 10 and depth 2.
  device.SetClipPlane(0, {0, 1, 0, water.shown_depth - water.level});
  device.EnableClipPlane(0, true);
  device.Clear(kClearColor | kClearDepth, PackColor(device.GetFog().color));
}

MirrorPass::~MirrorPass() {
  target_pass_.reset();
  // A refused pass has no camera and must not clear is_running, which may belong to an outer pass.
  if (!camera_) return;
  is_running = false;
  GetDxDevice().EnableClipPlane(0, false);
  camera_->keeps_viewport = kept_viewport_;
  camera_->SetWorldMatrix(real_world_matrix_);
  camera_->SetFocus({});
  camera_->SetActive(true);
}

bool MirrorPass::IsRunning() { return is_running; }

}  // namespace quorli
