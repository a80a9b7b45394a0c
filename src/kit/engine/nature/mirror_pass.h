#pragma once

#include <optional>

#include "kit/engine/device/dx_render_target.h"

namespace quorli {

class ViewCamera;

// While it lives, drawing goes into the target as the current camera's mirror image under a water
// level sees it. Water samples the result with kMirrorCoordSet.
class MirrorPass {
 public:
  // What lies more than `margin` below the level is cut away.
  MirrorPass(DxRenderTarget& target, float level, float margin = 0);
  ~MirrorPass();
  MirrorPass(const MirrorPass&) = delete;
  MirrorPass& operator=(const MirrorPass&) = delete;

  // False without a camera or a context, and inside another pass.
  explicit operator bool() const { return camera_ != nullptr; }

  static bool IsRunning();

 private:
  std::optional<RenderTargetPass> target_pass_;
  ViewCamera* camera_ = nullptr;
  Matrix real_world_matrix_;
  bool kept_viewport_ = false;
};

}  // namespace quorli
