/*
 * Maps vertex channels to flag bits, and flag bits to a vertex layout and device states, and
 * checks triangle meshes and computes their normals. GetFlags and MakeVertexLayout must agree on
 * what each bit means. FindVertexOffset then locates an element in such a layout for the templates
 * that gather and scatter one channel of a buffer.
 */
#include "kit/engine/mesh/vertex_arrays.h"

#include <algorithm>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/math/bounds.h"

namespace quorli {

// The order of the pushes fixes the byte offsets: flags 0x13 put the position at 0, the normal at
// 12, the colour at 24 and the coordinates at 28.
DxVertexDeclaration MakeVertexLayout(uint32_t flags) {
  DxVertexDeclaration layout = {{VertexUsage::kPosition, VertexType::kFloat3}};
  if (flags & kGeometryNormals) layout.push_back({VertexUsage::kNormal, VertexType::kFloat3});
  if (flags & kGeometryColors) layout.push_back({VertexUsage::kColor, VertexType::kColor});
  for (const uint32_t set : {kGeometryTexCoords0, kGeometryTexCoords1}) {
    if (flags & set) layout.push_back({VertexUsage::kTexCoord, VertexType::kFloat2});
  }
  return layout;
}

bool ApplyGeometryStates(uint32_t flags) {
  const bool is_lit = (flags & kGeometryLit) && (flags & kGeometryNormals);
  GetDxDevice().SetRenderState(RenderState::kLighting, is_lit);
  GetDxDevice().SetRenderState(RenderState::kVertexColor, flags & kGeometryColors);
  return is_lit;
}

// Never reports kGeometryLit, since no channel stands for it.
uint32_t VertexArrays::GetFlags() const {
  uint32_t flags = 0;
  if (!normals.empty()) flags |= kGeometryNormals;
  if (!colors.empty()) flags |= kGeometryColors;
  if (!tex_coords[0].empty()) flags |= kGeometryTexCoords0;
  if (!tex_coords[1].empty()) flags |= kGeometryTexCoords1;
  return flags;
}

bool TriangleMesh::IsValid() const {
  for (const size_t size :
       {normals.size(), colors.size(), tex_coords[0].size(), tex_coords[1].size()}) {
    if (size != 0 && size != positions.size()) return false;
  }
  if (!triangle_materials.empty() && triangle_materials.size() != triangles.size()) return false;
  return std::ranges::all_of(triangle_materials, [](int32_t material) { return material >= 0; }) &&
         std::ranges::all_of(triangles, [&](const TriangleIndices& corners) {
           return std::ranges::max(corners) < positions.size();
         });
}

// Corners index the arrays unchecked, so they must be in range, as IsValid tests. Vertices at one
// place with different indices keep separate normals.
void TriangleMesh::ComputeNormals() {
  normals.assign(positions.size(), {});
  for (const auto [a, b, c] : triangles) {
    const Vector3 normal = Triangle{positions[a], positions[b], positions[c]}.Normal();
    for (const uint32_t vertex : {a, b, c}) normals[vertex] += normal;
  }
  for (Vector3& normal : normals) normal = Normalize(normal);
}

// Each further search starts just past the last hit, so nth counts the elements present: in a
// layout with only the second coordinate set, nth 0 finds that one.
int FindVertexOffset(VertexElements layout, VertexUsage usage, int nth) {
  std::optional<VertexElementPlace> place = FindVertexElement(layout, usage);
  while (place && nth-- > 0) place = FindVertexElement(layout, usage, place->index + 1);
  return place ? place->offset : -1;
}

RefPtr<DxVertexBuffer> MakeVertexBuffer(size_t vertex_count, VertexElements layout) {
  RefPtr<DxVertexBuffer> buffer = GetDxDevice().CreateVertexBuffer();
  return buffer->Create(nullptr, vertex_count * GetVertexSize(layout), layout) ? buffer : nullptr;
}

}  // namespace quorli
