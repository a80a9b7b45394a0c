/*
 * Tells how a point or a motion lies to one triangle, as seen from above. The sign of LineValue
 * decides: it is zero or more on the inner side of an edge. PullInside builds on TraceMotion, and
 * in turn serves SlideAlongWall and SnapPoint. Heights are left out until HeightAt puts a point on
 * the cell's plane.
 */
#include "kit/engine/navigation/nav_mesh_cell.h"

namespace quorli {

Vector3 NavMeshCell::vertex(int k) const {
  return k % 3 == 0 ? triangle().a : k % 3 == 1 ? triangle().b : triangle().c;
}

bool NavMeshCell::ContainsXZ(GroundPoint point) const {
  for (int edge = 0; edge < 3; ++edge) {
    if (edge_line(edge).LineValue(point) < 0) return false;
  }
  return true;
}

NavMeshCell::Trace NavMeshCell::TraceMotion(const Edge2D& motion) const {
  int inside_count = 0;
  for (int edge = 0; edge < 3; ++edge) {
    const Edge2D line = edge_line(edge);
    const float start_side = line.LineValue(motion.start);
    const float end_side = line.LineValue(motion.end());
    if (end_side > 0 || (end_side == 0 && start_side <= 0)) {
      ++inside_count;
      continue;
    }
    const float slant = Cross(motion.direction, line.direction);
    if (start_side < 0 || slant == 0) continue;
    const float along_edge = Cross(motion.direction, motion.start - line.start) / slant;
    if (along_edge >= 0 && along_edge <= 1) {
      // Values of 3 at the start and -1 at the end put the crossing at 3 / 4 of the motion. The
      // divisor can't be 0: the start isn't negative here, the end isn't positive, and two zeros
      // were counted as inside above.
      return {Trace::kLeaves, edge, motion.At(start_side / (start_side - end_side)), links_[edge]};
    }
  }
  return {inside_count == 3 ? Trace::kEndsInside : Trace::kNoRelation};
}

bool NavMeshCell::PullInside(GroundPoint& point) const {
  const GroundPoint middle = GroundPoint::Below(centroid());
  const Trace trace = TraceMotion(Edge2D::Between(middle, point));
  if (trace.result == Trace::kEndsInside) return false;
  point = trace.result == Trace::kLeaves ? middle + (trace.crossing - middle) * 0.9f : middle;
  return true;
}

bool NavMeshCell::PushOffWall(int edge, GroundPoint& point) const {
  constexpr float kMargin = 0.001f;
  const Edge2D wall = edge_line(edge);
  const float length = Length(wall.direction);
  const float distance = wall.LineValue(point) / length;
  if (!(distance <= kMargin)) return false;
  const GroundPoint inward = GroundPoint{wall.direction.z, -wall.direction.x} * (1 / length);
  // A point at -0.5 moves by 0.501 and ends 0.001 inside.
  point = point + inward * (kMargin - std::min(distance, 0.f));
  return true;
}

void NavMeshCell::SlideAlongWall(int edge, Edge2D& motion) const {
  const GroundPoint wall = edge_line(edge).direction;
  GroundPoint end = motion.start + wall * (Dot(motion.direction, wall) / Dot(wall, wall));
  PushOffWall(edge, end);
  motion.direction = end - motion.start;
  // The start may lie on the wall itself. Moving it in keeps the next TraceMotion from leaving by
  // the same edge at once.
  PullInside(motion.start);
}

void NavMeshCell::HeightAt(Vector3& point) const {
  if (normal().y != 0) point.y -= Dot(normal(), point - triangle().a) / normal().y;
}

Vector3 NavMeshCell::SnapPoint(Vector3 point) const {
  GroundPoint below = GroundPoint::Below(point);
  // PullInside would also move a point that lies on an edge, so it is asked only for points
  // outside.
  if (!ContainsXZ(below)) PullInside(below);
  point = below.AtHeight(point.y);
  HeightAt(point);
  return point;
}

}  // namespace quorli
