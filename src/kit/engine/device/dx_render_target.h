#pragma once

#include <optional>

#include "kit/engine/device/dx_resource.h"
#include "kit/engine/device/dx_texture.h"
#include "kit/engine/math/matrix.h"

namespace quorli {

// A texture to draw into, with or without depth. Its picture is upright: v is 0 at the top.
class DxRenderTarget : public DxResource {
 public:
  ~DxRenderTarget() override { End(); }

  bool Create(int width, int height, TextureFormat color_format, DepthFormat depth_format);
  bool CreateDefault(int width, int height);

  // The size and the formats stay; the picture is lost.
  void Invalidate() override;
  void Restore() override;

  // The device draws here until End. False inside a scene, and when already begun.
  bool Begin(std::optional<Rect> viewport = {});
  void End();

  DxTexture* texture() const { return texture_.get(); }
  // Until it is drawn into.
  bool is_blank() const { return is_blank_; }
  Size GetSize() const { return size_; }
  std::pair<TextureFormat, DepthFormat> GetFormats() const {
    return {color_format_, depth_format_};
  }
  size_t GetMemorySize() const;

 private:
  struct Outer {
    RefPtr<GpuResource> target;
    RefPtr<DxDepthSurface> depth;
    Rect viewport;
  };

  Size size_;
  TextureFormat color_format_ = TextureFormat::kNone;
  DepthFormat depth_format_ = DepthFormat::kNone;
  RefPtr<DxTexture> texture_;
  RefPtr<GpuResource> color_surface_;
  RefPtr<DxDepthSurface> depth_surface_;
  std::optional<Outer> outer_;  // Between Begin and End.
  bool is_blank_ = true;
};

// A scene drawn into a target, also in the middle of another scene. When the guard ends, whether or
// not the pass could begin, the outer scene has its target, viewport and transforms back.
class RenderTargetPass {
 public:
  explicit RenderTargetPass(DxRenderTarget& target);
  ~RenderTargetPass();
  RenderTargetPass(const RenderTargetPass&) = delete;
  RenderTargetPass& operator=(const RenderTargetPass&) = delete;

  explicit operator bool() const { return is_open_; }

 private:
  RefPtr<DxRenderTarget> begun_target_;
  bool was_in_scene_;
  bool is_open_ = false;
  Matrix view_;
  Matrix projection_;
};

}  // namespace quorli
