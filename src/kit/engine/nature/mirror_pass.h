#pragma once

#include <optional>

#include "kit/engine/device/dx_render_target.h"
#include "kit/engine/math/bounds.h"

namespace quorli {

class ViewCamera;

// Water that a MirrorPass draws a reflection for.
struct MirroredWater {
  float level = 0;
  float shown_depth = 0;    // What lies deeper is cut away.
  BoundingBox bounds = {};  // With its waves. Nothing is drawn that can't be reflected in there.
  float bumpiness = 0;      // How far the bumps shift the reflection, as a share of the picture.
};

// While it lives, drawing goes into the target as the current camera's mirror image under a water
// level sees it. Water samples the result with kMirrorCoordSet.
class MirrorPass {
 public:
  MirrorPass(DxRenderTarget& target, const MirroredWater& water);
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
