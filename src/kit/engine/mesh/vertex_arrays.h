#pragma once

#include <array>
#include <cstring>
#include <span>
#include <vector>

#include "kit/engine/device/dx_buffer.h"
#include "kit/engine/mesh/tex_coord.h"

namespace quorli {

// What the vertices of a geometry or a world have besides a position. Files hold these values.
enum GeometryFlags : uint32_t {
  kGeometryColors = 0x01,
  kGeometryNormals = 0x02,
  kGeometryLit = 0x04,  // Counts only together with normals.
  kGeometryTexCoords0 = 0x10,
  kGeometryTexCoords1 = 0x20,
};

// Position, normal, colour, coordinate sets: those of them that the flags name.
DxVertexDeclaration MakeVertexLayout(uint32_t flags);
// Switches the device's lighting and vertex colours as the flags say. Returns whether it is lit.
bool ApplyGeometryStates(uint32_t flags);

using TriangleIndices = std::array<uint32_t, 3>;

// Vertices, channel by channel. A channel is empty or as long as the positions.
struct VertexArrays {
  std::vector<Vector3> positions;
  std::vector<Vector3> normals;
  std::vector<PackedColor> colors;
  std::array<std::vector<TexCoord>, 2> tex_coords;

  // The flags of the channels that it has.
  uint32_t GetFlags() const;
};

// Triangles as code builds them, for MakeGeometry and the WorldBuilder. Seen from the front, the
// corners run clockwise.
struct TriangleMesh : VertexArrays {
  std::vector<TriangleIndices> triangles;
  std::vector<int32_t> triangle_materials;  // Empty means material 0 for all.

  // Whether the channels have their lengths, and every corner is a vertex.
  bool IsValid() const;
  // Gives each vertex the mean of its triangles' normals.
  void ComputeNormals();
};

// The byte offset of the n-th element of that usage in a vertex, or -1.
int FindVertexOffset(VertexElements layout, VertexUsage usage, int nth = 0);

// One element of every vertex; empty when the buffer has no such element.
template <typename T>
std::vector<T> GatherStrided(const DxVertexBuffer& buffer, VertexUsage usage, int nth = 0) {
  const int offset = FindVertexOffset(buffer.declaration(), usage, nth);
  std::vector<T> values(offset < 0 ? 0 : buffer.vertex_count());
  for (size_t i = 0; i < values.size(); ++i) {
    std::memcpy(&values[i], &buffer.bytes()[i * buffer.stride() + offset], sizeof(T));
  }
  return values;
}

// The reverse. It writes the first `size` bytes of each value, and nothing unless there is such an
// element and a value for every vertex.
template <typename T>
bool ScatterStrided(const std::vector<T>& values, DxVertexBuffer& buffer, VertexUsage usage,
                    int nth = 0, size_t size = sizeof(T)) {
  const int offset = FindVertexOffset(buffer.declaration(), usage, nth);
  if (offset < 0 || values.size() != buffer.vertex_count()) return false;
  const std::span<std::byte> bytes = buffer.Lock();
  if (bytes.empty()) return false;
  for (size_t i = 0; i < values.size(); ++i) {
    std::memcpy(&bytes[i * buffer.stride() + offset], &values[i], size);
  }
  return buffer.Unlock();
}

// A buffer of zeroed vertices, or null.
RefPtr<DxVertexBuffer> MakeVertexBuffer(size_t vertex_count, VertexElements layout);

}  // namespace quorli
