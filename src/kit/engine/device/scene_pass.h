#pragma once

#include "kit/base/geometry.h"

namespace quorli {

class ViewCamera;

// 3D in the middle of a 2D frame: over what was drawn so far, under what follows.
//
//   if (ScenePass pass(panel_rect, camera); pass) area.Render();
//
// The rectangle is in the pixels of the 2D device, whose clip rectangle holds too. A frame with a
// pass is never skipped, so make none without something to show.
class ScenePass {
 public:
  // Clears the depth and makes the camera current, with the rectangle's place in the window as its
  // viewport. Afterwards it has its own again, in which its owner counts.
  ScenePass(const Rect& rectangle, ViewCamera& camera);
  // The camera that was current before is so again.
  ~ScenePass();
  ScenePass(const ScenePass&) = delete;
  ScenePass& operator=(const ScenePass&) = delete;

  // False when nothing can be drawn: no context, or nothing of the rectangle shows.
  explicit operator bool() const { return is_open_; }

 private:
  ViewCamera& camera_;
  Rect camera_viewport_;
  ViewCamera* outer_camera_;
  Rect outer_viewport_;
  bool is_open_ = false;
};

}  // namespace quorli
