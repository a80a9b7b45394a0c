#pragma once

#include "kit/engine/effects/px_tex_effect.h"

namespace quorli {

// One picture that turns towards the camera.
class PxSprite : public PxTexEffect {
 public:
  QUORLI_SCENE_OBJECT(PxSprite, "Sprite", 0x21, 0x20)

  void SerializeProperties(TextForm form) override;
  void Render() override;

  SpriteQuad quad;  // its position follows the object's

 protected:
  // Moves the quad to the object, and returns its axes.
  QuadAxes PlaceQuad();
  float world_scale() const { return Length(world_.row(2)); }
};

}  // namespace quorli
