#include "kit/engine/effects/px_label.h"

#include "kit/engine/device/dx_device.h"

namespace quorli {

void PxLabel::SerializeProperties(TextForm form) {
  PxSprite::SerializeProperties(form);
  form.Field("Caption", caption);
  form.Field("IndexText", index_text);
  form.Field("IndexTextPadding", index_text_padding);
  form.Field("Alignment", alignment);
  form.Field("EnableZTest", enable_z_test);
}

Vector3 PxLabel::FirstGlyphCenter(const QuadAxes& glyph) const {
  const Vector3 line = glyph.right * caption.size();
  switch (alignment) {
    case Alignment::kLeft:
      return quad.position;
    case Alignment::kRight:
      return quad.position - line;
    case Alignment::kCenter:
      return quad.position - line / 2 + glyph.up / 2;
  }
  return {};
}

std::vector<EffectVertex> PxLabel::BuildVertices() {
  if (index_text.empty()) return {};
  const QuadAxes axes = PlaceQuad() * world_scale();
  const QuadAxes glyph{axes.right * quad.size.x, axes.up * quad.size.y};
  const DcTexture* font = texture.texture().get();
  const float trim = font ? static_cast<float>(index_text_padding) / font->width() : 0;
  const float cell = uv_size.x / index_text.size();
  const PackedColor color = PackEffectColor(quad.color * 255, quad.opacity * 255);

  std::vector<EffectVertex> vertices;
  vertices.reserve(4 * caption.size());
  Vector3 bottom_left = FirstGlyphCenter(glyph) - (glyph.right + glyph.up) / 2;
  for (const char byte : caption) {
    Vector2<float> uv_start;
    Vector2<float> uv_end;
    if (const size_t index = index_text.find(byte); index != std::string::npos) {
      uv_start = uv_offset + Vector2<float>{index * cell + trim, 0};
      uv_end = uv_start + Vector2<float>{cell - 2 * trim, uv_size.y};
    }
    const Vector3 bottom_right = bottom_left + glyph.right;
    vertices.push_back({bottom_left, color, {uv_start.x, uv_end.y}});
    vertices.push_back({bottom_left + glyph.up, color, uv_start});
    vertices.push_back({bottom_right, color, uv_end});
    vertices.push_back({bottom_right + glyph.up, color, {uv_end.x, uv_start.y}});
    bottom_left = bottom_right;
  }
  return vertices;
}

void PxLabel::Render() {
  const DxStateGuard states;
  GetDxDevice().SetRenderState(RenderState::kDepthTest, enable_z_test);
  DrawStrip(BuildVertices());
}

}  // namespace quorli
