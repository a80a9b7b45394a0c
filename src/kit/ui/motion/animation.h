#pragma once

#include <string>
#include <vector>

#include "kit/ui/motion/frame_animation.h"

namespace quorli {

// Plays the frames of a sprite atlas: one picture, and a JSON file that tells where each frame lies
// in it.
class KW_Animation : public KW_FrameAnimation {
 public:
  struct FrameImage {
    KW_Image image;
    Point offset;  // from the control's corner
  };
  FrameImage GetFrameImage(int index) const;

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;

 protected:
  void DrawFrame(int index) override;

 private:
  // All in fractions of the atlas.
  struct Frame {
    std::string name;
    KW_Image::UV uv;
    float offset_x = 0;
    float offset_y = 0;
  };

  void LoadAtlas();

  FileName json_file_;
  std::string loaded_file_;
  std::vector<Frame> frames_;  // by name
};

}  // namespace quorli
