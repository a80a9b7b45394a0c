#include "kit/engine/effects/px_halo.h"

namespace quorli {

int PxHalo::SetLayerCount(int count) {
  return layer_count_ = std::clamp(count, 1, kMaxEffectQuads);
}

bool PxHalo::SerializeCommon(TextForm form) {
  PxSprite::SerializeCommon(form);
  if (int count = layer_count_; form.Field("LayerCount", count)) SetLayerCount(count);
  return true;
}

void PxHalo::SerializeProperties(TextForm form) {
  PxSprite::SerializeProperties(form);
  form.Field("Spin", spin);
}

std::span<const EffectVertex> PxHalo::BuildVertices() {
  if (std::ssize(vertices_) != 4 * layer_count_) {
    vertices_.resize(4 * layer_count_);
    FillQuadIndices(indices_, layer_count_);
  }
  QuadAxes axes = PlaceQuad();
  const Vector3 normal = axes.normal();
  if (spin != 0) axes.Spin(normal, spin);
  for (int layer = 0; layer < layer_count_; ++layer) {
    // The layers are slices through a ball.
    const float height = static_cast<float>(layer) / layer_count_;
    const float radius = world_scale() * std::sqrt(1 - height * height);
    quad.BuildVertices(std::span(vertices_).subspan(4 * layer).first<4>(), axes * radius, uv_offset,
                       uv_size);
    quad.position += normal * (quad.size.x / layer_count_);
  }
  return vertices_;
}

void PxHalo::Render() {
  BuildVertices();
  DrawQuads(vertices_, indices_);
  PxObject::Render();
}

ResourceStats PxHalo::GetResourceStats() const {
  ResourceStats stats = PxSprite::GetResourceStats();
  stats.vertex_bytes += layer_count_ * 4 * sizeof(EffectVertex);
  stats.index_bytes += layer_count_ * 6 * sizeof(uint16_t);
  return stats;
}

}  // namespace quorli
