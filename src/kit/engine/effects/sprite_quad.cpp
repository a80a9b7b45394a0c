/*
 * Turns a quad's position, half sizes and two axes into four coloured vertices. GetBillboardAxes
 * takes the axes from the current camera, and BuildVertices spans the quad along them.
 */
#include "kit/engine/effects/sprite_quad.h"

#include "kit/engine/device/view_camera.h"

namespace quorli {

void QuadAxes::Spin(Vector3 normal, float degrees) {
  right = Quaternion::FromAxisAngle(Normalize(normal), degrees).Rotate(right);
  // The normal is used here at its given length, which passes into `up`.
  up = Cross(normal, right);
}

QuadAxes SpriteQuad::GetBillboardAxes(BillboardType type) const {
  if (!ViewCamera::Current()) return {};
  const Matrix& camera = ViewCamera::Current()->world_matrix();
  switch (type) {
    case BillboardType::kFacingScreen:
      return {camera.row(0), camera.row(1)};
    case BillboardType::kUpright:
      return {Cross({0, 1, 0}, camera.row(2)), {0, 1, 0}};
    case BillboardType::kLyingFlat:
      // The sign follows the camera's side of the quad, so that the picture isn't mirrored from
      // below.
      return {{1, 0, 0}, {0, 0, camera.translation().y > position.y ? 1.f : -1.f}};
  }
  return {};
}

void SpriteQuad::BuildVertices(std::span<EffectVertex, 4> vertices, const QuadAxes& axes,
                               Vector2<float> uv_offset, Vector2<float> uv_size) const {
  const Vector3 center = position + axes.right * center_offset.x + axes.up * center_offset.y;
  const Vector3 right = axes.right * size.x;
  const Vector3 up = axes.up * size.y;
  const PackedColor packed = PackEffectColor(color * 255, opacity * 255);
  const Vector2<float> uv_end = uv_offset + uv_size;
  // Texture v runs downwards: with offset 0 and size 1, the top right corner gets (1, 0).
  vertices[0] = {center + right + up, packed, {uv_end.x, uv_offset.y}};
  vertices[1] = {center + right - up, packed, uv_end};
  vertices[2] = {center - right + up, packed, uv_offset};
  vertices[3] = {center - right - up, packed, {uv_offset.x, uv_end.y}};
}

void FillQuadIndices(std::vector<uint16_t>& indices, int quads) {
  indices.clear();
  indices.reserve(6 * quads);
  for (int quad = 0; quad < quads; ++quad) {
    // Quad 1 gives 4, 5, 6, 6, 5, 7, with both triangles wound the same way.
    for (const int corner : {0, 1, 2, 2, 1, 3}) indices.push_back(4 * quad + corner);
  }
}

}  // namespace quorli
