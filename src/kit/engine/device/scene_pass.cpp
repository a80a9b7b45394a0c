/*
 * Opens a 3D scene inside 2D drawing and puts the state back when the pass ends. The constructor
 * notes the outer camera and viewport before it changes either; the destructor restores them only
 * if the scene was opened.
 */
#include "kit/engine/device/scene_pass.h"

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"
#include "kit/graphics/render_device.h"

namespace quorli {

ScenePass::ScenePass(const Rect& rectangle, ViewCamera& camera)
    : camera_(camera),
      camera_viewport_(camera.viewport),
      outer_camera_(ViewCamera::Current()),
      outer_viewport_(GetDxDevice().GetViewport()) {
  RenderDevice* painter = GetRenderDevice();
  if (!painter) return;
  const Size screen = painter->GetScreenSize();
  const Rect viewport = painter->ToWindow(rectangle);
  const Rect shown = painter->ToWindow(painter->GetClipRect())
                         .Intersect(viewport)
                         .Intersect({0, 0, screen.width, screen.height});
  DxDevice& device = GetDxDevice();
  if (shown.IsEmpty() || device.IsInScene()) return;

  // Queued 2D drawing must go out first to lie beneath the scene.
  painter->Flush();
  is_open_ = device.BeginScene();
  if (!is_open_) return;
  device.SetScreenSize(screen.width, screen.height);
  device.SetViewport(viewport);
  device.SetWindowClip(shown);
  // An OpenGL clear leaves the depth untouched while depth writes are off.
  device.SetRenderState(RenderState::kDepthWrite, true);
  device.Clear(kClearDepth);
  camera.SetActive(true);
}

ScenePass::~ScenePass() {
  if (!is_open_) return;
  DxDevice& device = GetDxDevice();
  device.EndScene();
  camera_.viewport = camera_viewport_;
  device.SetWindowClip({});
  device.SetViewport(outer_viewport_.IsEmpty() ? std::nullopt : std::optional(outer_viewport_));
  if (outer_camera_) {
    outer_camera_->SetActive(true);
  } else if (ViewCamera* camera = ViewCamera::Current()) {
    // No camera was current before, so none may stay current.
    camera->SetActive(false);
  }
}

}  // namespace quorli
