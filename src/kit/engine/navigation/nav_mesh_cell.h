#pragma once

#include <array>

#include "kit/engine/math/collision_triangle.h"
#include "kit/engine/math/ground_plane.h"

namespace quorli {

// One triangle of walkable ground; its normal points up. Edge k leads from corner k to the next.
class NavMeshCell {
 public:
  // What becomes of a motion that is followed through this cell.
  struct Trace {
    enum Result { kNoRelation, kEndsInside, kLeaves };

    Result result = kNoRelation;
    // When it leaves: where, and into which cell, if any.
    int edge = 0;
    GroundPoint crossing = {};
    const NavMeshCell* neighbor = nullptr;
  };

  NavMeshCell() = default;
  NavMeshCell(Vector3 v0, Vector3 v1, Vector3 v2) : triangle_({v0, v1, v2}) {}

  const Triangle& triangle() const { return triangle_.corners(); }
  Vector3 vertex(int k) const;
  Vector3 centroid() const { return (triangle().a + triangle().b + triangle().c) / 3; }
  Vector3 midpoint(int edge) const { return (vertex(edge) + vertex(edge + 1)) / 2; }
  Edge2D edge_line(int edge) const { return Edge2D::Below(vertex(edge), vertex(edge + 1)); }
  // Not normalised.
  Vector3 normal() const { return triangle_.normal(); }

  // The cell across that edge, or null at a wall.
  const NavMeshCell* link(int edge) const { return links_[edge]; }
  void SetLink(int edge, const NavMeshCell* cell) { links_[edge] = cell; }

  bool SegmentHit(Vector3 p, Vector3 q, Vector3& hit) const {
    return triangle_.IntersectSegment(p, q, hit);
  }
  // The edges count as inside.
  bool ContainsXZ(GroundPoint point) const;
  Trace TraceMotion(const Edge2D& motion) const;
  // These two return whether they moved the point.
  bool PullInside(GroundPoint& point) const;
  bool PushOffWall(int edge, GroundPoint& point) const;
  // Leaves the part of the motion that runs along the edge.
  void SlideAlongWall(int edge, Edge2D& motion) const;
  // Gives the point the height of the cell's plane.
  void HeightAt(Vector3& point) const;
  // The point on the cell, pulled inside where it has to be.
  Vector3 SnapPoint(Vector3 point) const;

 private:
  friend class NavMesh;

  CollisionTriangle triangle_;
  std::array<const NavMeshCell*, 3> links_ = {};
  int index_ = -1;  // In its mesh.
};

}  // namespace quorli
