#pragma once

#include <string>
#include <vector>

#include "kit/engine/effects/px_sprite.h"

namespace quorli {

// A line of text in the scene. The texture holds the glyphs of `index_text` side by side in equal
// cells, and the sprite's size is that of a whole glyph.
class PxLabel : public PxSprite {
 public:
  QUORLI_SCENE_OBJECT(PxLabel, "Label", 0x103, 0x21)

  enum class Alignment : int32_t { kLeft = 0, kRight = 1, kCenter = 2 };

  void SerializeProperties(TextForm form) override;
  // Doesn't draw the children.
  void Render() override;

  // One strip with four vertices for each byte of the caption, as the current camera sees them.
  std::vector<EffectVertex> BuildVertices();

  std::string caption;
  std::string index_text;
  int32_t index_text_padding = 0;  // texels trimmed from both sides of a cell
  Alignment alignment = Alignment::kCenter;
  bool enable_z_test = false;

 private:
  Vector3 FirstGlyphCenter(const QuadAxes& glyph) const;
};

}  // namespace quorli
