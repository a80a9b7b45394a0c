/*
 * Creates a texture with an optional depth surface and redirects the device into it. Begin saves
 * the device's target, depth surface and viewport, and End puts them back. As Begin refuses to run
 * inside a scene, RenderTargetPass closes the outer scene first and reopens it afterwards.
 */
#include "kit/engine/device/dx_render_target.h"

#include "kit/base/debug_log.h"
#include "kit/engine/device/dx_device.h"

namespace quorli {

bool DxRenderTarget::Create(int width, int height, TextureFormat color_format,
                            DepthFormat depth_format) {
  if (width == 0 || height == 0 || color_format == TextureFormat::kNone) return false;
  // The old picture is gone even if the rest fails, but the old size and formats stay until both
  // surfaces exist.
  Invalidate();
  DxDevice& device = GetDxDevice();
  RefPtr<DxTexture> texture = device.CreateTexture();
  if (!texture->Create(width, height, 1, color_format, TextureUsage::kRenderTarget)) {
    DebugLog("DxRenderTarget: Failed to create render texture!");
    return false;
  }
  if (depth_format != DepthFormat::kNone) {
    RefPtr<DxDepthSurface> depth = device.CreateDepthSurface();
    if (!depth->Create(width, height, depth_format)) {
      DebugLog("DxRenderTarget: Failed to create depth surface!");
      return false;
    }
    // Kept only once it has storage. The texture is still a local here, so a failure above leaves
    // the target empty rather than half made.
    depth_surface_ = std::move(depth);
  }
  texture_ = std::move(texture);
  color_surface_ = texture_->GetSurfaceLevel(0);
  size_ = {width, height};
  color_format_ = color_format;
  depth_format_ = depth_format;
  SetRestorable(true);
  return true;
}

bool DxRenderTarget::CreateDefault(int width, int height) {
  const auto [color_format, depth_format] = GetDxDevice().GetRenderTargetFormats();
  return Create(width, height, color_format, depth_format);
}

void DxRenderTarget::Invalidate() {
  // Unbinds the surfaces from the device before they are dropped.
  End();
  is_blank_ = true;
  color_surface_ = nullptr;
  depth_surface_ = nullptr;
  texture_ = nullptr;
}

void DxRenderTarget::Restore() { Create(size_.width, size_.height, color_format_, depth_format_); }

bool DxRenderTarget::Begin(std::optional<Rect> viewport) {
  DxDevice& device = GetDxDevice();
  if (outer_ || device.IsInScene() || !color_surface_) return false;
  // The references keep the outer surfaces alive until End, since the device lets go of them
  // below.
  outer_ = {RefPtr(device.GetRenderTarget()), RefPtr(device.GetDepthStencilSurface()),
            device.GetViewport()};
  is_blank_ = false;
  device.SetRenderTarget(color_surface_.get());
  device.SetDepthStencilSurface(depth_surface_.get());
  device.SetViewport(viewport.value_or(Rect{0, 0, size_.width, size_.height}));
  return true;
}

void DxRenderTarget::End() {
  if (!outer_) return;
  DxDevice& device = GetDxDevice();
  device.SetRenderTarget(outer_->target.get());
  device.SetDepthStencilSurface(outer_->depth.get());
  device.SetViewport(outer_->viewport);
  outer_.reset();
}

size_t DxRenderTarget::GetMemorySize() const {
  // Four bytes per pixel for each surface present: 256 by 128 with depth is 4 * 256 * 128 * 2 =
  // 262144. It is 0 after Invalidate. The size_t comes first to widen the product.
  return size_t{4} * size_.width * size_.height * (color_surface_.IsSet() + depth_surface_.IsSet());
}

RenderTargetPass::RenderTargetPass(DxRenderTarget& target)
    : was_in_scene_(GetDxDevice().IsInScene()),
      view_(GetDxDevice().GetTransform(TransformKind::kView)),
      projection_(GetDxDevice().GetTransform(TransformKind::kProjection)) {
  // was_in_scene_ has been read by now; after this line the device would report no scene.
  GetDxDevice().EndScene();
  if (!target.Begin()) return;
  // Set only if this pass began the target, so the destructor won't end a Begin made elsewhere.
  begun_target_.Assign(&target);
  is_open_ = GetDxDevice().BeginScene();
}

RenderTargetPass::~RenderTargetPass() {
  DxDevice& device = GetDxDevice();
  // Has no effect if the pass never opened its scene. It has to precede End, so that the scene
  // closes on the target it was drawn into.
  device.EndScene();
  if (begun_target_) begun_target_->End();
  device.SetTransform(TransformKind::kView, view_);
  device.SetTransform(TransformKind::kProjection, projection_);
  // Reopening resets the world matrix and disables the stages, so the outer code must set those
  // again.
  if (was_in_scene_) device.BeginScene();
}

}  // namespace quorli
