#pragma once

#include "kit/ui/motion/frame_animation.h"

namespace quorli {

// A picture, or the frames of an animation that lie side by side in one.
class KW_Picture : public KW_FrameAnimation {
 public:
  // A cell of the picture: from the left, then from the top.
  KW_Image GetCellImage(int index) const;

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;

 protected:
  void DrawFrame(int index) override { canvas_.DrawImage(GetCellImage(index)); }

 private:
  int columns_ = 1;
  int rows_ = 1;
};

}  // namespace quorli
