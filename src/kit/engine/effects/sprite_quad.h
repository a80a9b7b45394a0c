#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kit/engine/device/vertex_declaration.h"

namespace quorli {

// The most quads that 16-bit indices reach.
inline constexpr int kMaxEffectQuads = 16384;

using EffectVertex = DxColorVertex;

// Channels run from 0 to 255. They aren't clamped: a larger value wraps round.
inline PackedColor PackEffectColor(Vector3 rgb, float alpha) {
  const auto byte = [](float v) {
    return std::abs(v) < 1e9f ? static_cast<uint32_t>(static_cast<int32_t>(v)) & 0xFF : 0;
  };
  return byte(rgb.x) | byte(rgb.y) << 8 | byte(rgb.z) << 16 | byte(alpha) << 24;
}

enum class BillboardType : int32_t { kFacingScreen = 0, kUpright = 1, kLyingFlat = 2 };

// The directions in which a quad extends.
struct QuadAxes {
  Vector3 right;
  Vector3 up;

  Vector3 normal() const { return Cross(right, up); }
  QuadAxes operator*(float scale) const { return {right * scale, up * scale}; }
  // Turns `right` about the normal, and sets `up` square to both.
  void Spin(Vector3 normal, float degrees);
};

// One textured quad: a sprite, or a particle.
struct SpriteQuad {
  // For the current camera. Without one, and for an unknown type, they are zero.
  QuadAxes GetBillboardAxes(BillboardType type) const;
  // In the order of a triangle strip, which is also that of FillQuadIndices.
  void BuildVertices(std::span<EffectVertex, 4> vertices, const QuadAxes& axes,
                     Vector2<float> uv_offset, Vector2<float> uv_size) const;

  Vector3 position;
  Vector2<float> size{10, 10};  // half the width and half the height
  Vector2<float> center_offset;
  Vector3 color{1, 1, 1};
  float opacity = 1;
};

// Two triangles for each of that many quads.
void FillQuadIndices(std::vector<uint16_t>& indices, int quads);

}  // namespace quorli
