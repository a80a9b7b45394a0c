/*
 * Draws one textured quad at the object's translation, turned by its billboard type and scaled by
 * the length of the world matrix's third row.
 */
#include "kit/engine/effects/px_sprite.h"

namespace quorli {

void PxSprite::SerializeProperties(TextForm form) {
  PxTexEffect::SerializeProperties(form);
  // When reading, y starts at 0, and a y still 0 takes x's value.
  if (auto size = form.saving() ? quad.size : Vector2<float>{quad.size.x, 0};
      form.Field("Size", size)) {
    quad.size = {size.x, size.y != 0 ? size.y : size.x};
  }
  form.Field("Color", quad.color);
  form.Field("Opacity", quad.opacity);
  form.Field("CenterOffset", quad.center_offset);
}

QuadAxes PxSprite::PlaceQuad() {
  quad.position = world_.translation();
  return quad.GetBillboardAxes(billboard_type);
}

void PxSprite::Render() {
  EffectVertex vertices[4];
  const QuadAxes axes = PlaceQuad() * world_scale();
  quad.BuildVertices(vertices, axes, uv_offset, uv_size);
  DrawStrip(vertices);
  PxObject::Render();
}

}  // namespace quorli
