#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kit/engine/math/bounds.h"
#include "kit/engine/mesh/vertex_arrays.h"

namespace quorli {

// Vertices of a world that share a material. They have the channels that the world's flags name.
struct VertexTank : VertexArrays {
  static constexpr size_t kMaxVertices = 0xFFFF;

  int material = 0;
};

// The triangles of one sector that index one vertex tank.
struct FaceTank {
  static constexpr size_t kMaxFaces = 0xFFFF;

  uint16_t vertex_tank = 0;
  std::vector<uint16_t> indices = {};  // Three for each triangle.
};

// A box of a world, with the triangles in it or with the two halves it was cut into.
struct SectorNode {
  // No world is deeper.
  static constexpr int kMaxDepth = 64;

  // Parents first. Skips the nodes whose box fails the test, with their descendants.
  template <typename BoxTest, typename Visitor>
  void Visit(const BoxTest& test, const Visitor& visit) const {
    if (!test(box)) return;
    visit(*this);
    for (const auto& child : children) {
      if (child) child->Visit(test, visit);
    }
  }
  template <typename Visitor>
  void VisitAll(const Visitor& visit) const {
    Visit([](const BoundingBox&) { return true; }, visit);
  }

  bool IntersectsSegment(Vector3 from, Vector3 to) const { return box.IntersectsSegment(from, to); }

  uint8_t split_axis = 0;  // Across which it was cut from its parent: 0 for X, 2 for Z.
  BoundingBox box;
  std::array<std::unique_ptr<SectorNode>, 2> children;
  std::vector<FaceTank> face_tanks;
};

// The triangles of a world. Every index in it is valid.
struct SectorGeometry {
  // In a world, the second coordinate set brings the first along.
  uint32_t GetChannelFlags() const {
    return flags & kGeometryTexCoords1 ? flags | kGeometryTexCoords0 : flags;
  }

  uint32_t flags = 0;  // GeometryFlags.
  std::vector<VertexTank> vertex_tanks;
  std::unique_ptr<SectorNode> root;
};

}  // namespace quorli
