#pragma once

#include "kit/engine/mesh/vertex_arrays.h"

namespace quorli {

// Level ground from the origin, of squares of 1 that face up.
inline TriangleMesh MakeGridMesh(uint32_t columns, uint32_t rows) {
  TriangleMesh mesh;
  for (uint32_t z = 0; z <= rows; ++z) {
    for (uint32_t x = 0; x <= columns; ++x) {
      const uint32_t vertex = mesh.positions.size();
      mesh.positions.push_back({1.f * x, 0, 1.f * z});
      if (x == 0 || z == 0) continue;
      const uint32_t before = vertex - columns - 1;
      mesh.triangles.push_back({before - 1, vertex - 1, vertex});
      mesh.triangles.push_back({before - 1, vertex, before});
    }
  }
  return mesh;
}

}  // namespace quorli
