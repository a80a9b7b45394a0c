#pragma once

#include <vector>

#include "kit/engine/effects/px_sprite.h"

namespace quorli {

// A glowing ball: a stack of ever smaller sprites along the line of sight.
class PxHalo : public PxSprite {
 public:
  QUORLI_SCENE_OBJECT(PxHalo, "Halo", 0x25, 0x21)

  // Returns the count that is used: at least 1.
  int SetLayerCount(int count);

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  void Render() override;
  ResourceStats GetResourceStats() const override;

  // Four for each layer, as the current camera sees them.
  std::span<const EffectVertex> BuildVertices();

  float spin = 0;  // degrees

 private:
  int layer_count_ = 5;
  std::vector<EffectVertex> vertices_;
  std::vector<uint16_t> indices_;
};

}  // namespace quorli
