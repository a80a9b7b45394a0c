/*
 * Finds the cell at a point, what a segment hits, where a walk ends and how to get from one cell
 * to another. Finding and picking go down the tree if there is one, while walks follow the links
 * from cell to cell through TraceMotion. FindPath uses the same links, but keeps its working state
 * in the mesh, indexed by cell, so a mesh can run only one such search at a time.
 */
#include <algorithm>
#include <utility>

#include "kit/engine/navigation/nav_mesh.h"

namespace quorli {
namespace {

using Trace = NavMeshCell::Trace;

// The share of a motion that is left after it touches a wall.
constexpr float kWallFriction = 0.9f;
constexpr float kShortestMotion = 1e-6f;
// Friction ends any motion within so many contacts.
constexpr int kMaxWallContacts = 256;

float EstimateCost(const NavMeshCell& cell, Vector3 goal) {
  const Vector3 way = goal - cell.centroid();
  return std::min(std::max(std::abs(way.x), std::abs(way.y)), std::abs(way.z));
}

}  // namespace

std::vector<const NavMeshCell*> NavMesh::FindCells(GroundPoint point) const {
  std::vector<const NavMeshCell*> found;
  const auto test = [&](const NavMeshCell& cell) {
    if (cell.ContainsXZ(point)) found.push_back(&cell);
  };
  const auto walk = [&](const auto& self, const NavTreeNode* node) -> void {
    if (!node || point.x < node->box.min.x || point.x >= node->box.max.x ||
        point.z < node->box.min.z || point.z >= node->box.max.z) {
      return;
    }
    for (const NavMeshCell* cell : node->cells) test(*cell);
    for (const auto& child : node->children) self(self, child.get());
  };
  walk(walk, tree_.get());
  // This also serves a mesh without a tree and a point outside the root's box. A point off the
  // mesh therefore costs a test of every cell.
  if (found.empty()) std::ranges::for_each(cells_, test);
  return found;
}

const NavMeshCell* NavMesh::FindCell(Vector3 point) const {
  const std::vector<const NavMeshCell*> storeys = FindCells(GroundPoint::Below(point));
  const auto height_above = [&](const NavMeshCell* cell) {
    Vector3 below = point;
    cell->HeightAt(below);
    return std::abs(point.y - below.y);
  };
  const auto nearest = std::ranges::min_element(storeys, {}, height_above);
  return nearest == storeys.end() ? nullptr : *nearest;
}

const NavMeshCell* NavMesh::FindNearestCell(Vector3 point) const {
  // A cell above or below the point beats every cell beside it.
  if (const NavMeshCell* cell = FindCell(point)) return cell;
  const auto distance_to = [&](const NavMeshCell& cell) {
    const GroundPoint middle = GroundPoint::Below(cell.centroid());
    const Trace trace = cell.TraceMotion(Edge2D::Between(middle, GroundPoint::Below(point)));
    // The cell is judged by the place where the line from its middle to the point leaves it, which
    // need not be its nearest place. Without a crossing, the middle is used.
    Vector3 nearest = (trace.result == Trace::kLeaves ? trace.crossing : middle).AtHeight(point.y);
    cell.HeightAt(nearest);
    return Distance(point, nearest);
  };
  const auto nearest = std::ranges::min_element(cells_, {}, distance_to);
  return nearest == cells_.end() ? nullptr : &*nearest;
}

std::optional<NavWaypoint> NavMesh::FindNearestAndSnap(Vector3 point) const {
  const NavMeshCell* cell = FindNearestCell(point);
  if (!cell) return std::nullopt;
  return NavWaypoint{cell->SnapPoint(point), cell};
}

const NavMeshCell* NavMesh::PickSegment(Vector3 p, Vector3 q, Vector3& hit) const {
  const NavMeshCell* best = nullptr;
  // Only hits nearer than q count, and each nearer one replaces the last. So the order of the walk
  // doesn't matter, nor that a cell can be in several leaves.
  float best_distance = Distance(p, q);
  hit = {};
  const auto test = [&](const NavMeshCell& cell) {
    Vector3 point;
    if (!cell.SegmentHit(p, q, point) || !(Distance(p, point) < best_distance)) return;
    best = &cell;
    best_distance = Distance(p, point);
    hit = point;
  };
  const auto walk = [&](const auto& self, const NavTreeNode* node) -> void {
    if (!node || !node->box.IntersectsSegment(p, q)) return;
    for (const NavMeshCell* cell : node->cells) test(*cell);
    for (const auto& child : node->children) self(self, child.get());
  };
  if (tree_) {
    walk(walk, tree_.get());
  } else {
    std::ranges::for_each(cells_, test);
  }
  return best;
}

bool NavMesh::TestWalk(const NavMeshCell& start_cell, Vector3 start, Vector3 end,
                       Vector3* stop) const {
  const Edge2D motion = Edge2D::Below(start, end);
  const NavMeshCell* previous = nullptr;
  const NavMeshCell* current = &start_cell;
  // A straight line enters no cell twice, unless the links are damaged.
  for (int steps_left = CellCount();; --steps_left) {
    const Trace trace = current->TraceMotion(motion);
    if (trace.result != Trace::kLeaves) return trace.result == Trace::kEndsInside;
    // A neighbour that was just left would send the walk back and forth between two cells, so it
    // ends here as at a wall.
    if (!trace.neighbor || trace.neighbor == previous || steps_left == 0) {
      const float share = Distance(motion.start, trace.crossing) / Length(motion.direction);
      // The height is that of the straight walk, not of the ground: a stop at a share of 0.25
      // between the heights 0 and 8 gets 2. The division holds because a motion of no length never
      // leaves a cell.
      if (stop) *stop = trace.crossing.AtHeight(Lerp(start.y, end.y, share));
      return false;
    }
    previous = std::exchange(current, trace.neighbor);
  }
}

const NavMeshCell& NavMesh::ResolveMove(Vector3 start, const NavMeshCell& start_cell,
                                        Vector3& end) const {
  Edge2D motion = Edge2D::Below(start, end);
  const NavMeshCell* cell = &start_cell;
  for (int steps_left = CellCount() + kMaxWallContacts;
       steps_left > 0 && Length(motion.direction) > kShortestMotion; --steps_left) {
    const Trace trace = cell->TraceMotion(motion);
    if (trace.result != Trace::kLeaves) break;
    motion = Edge2D::Between(trace.crossing, motion.end());
    if (trace.neighbor) {
      cell = trace.neighbor;
    } else {
      // The walker stays in this cell and only the part along the wall goes on. If that part is 2
      // long, friction leaves 1.8.
      cell->SlideAlongWall(trace.edge, motion);
      motion.direction = motion.direction * kWallFriction;
    }
  }
  // Rounding at a corner may have lost the way: the walker never ends off the mesh.
  end = cell->SnapPoint(motion.end().AtHeight(end.y));
  return *cell;
}

// Opens a cell or lowers its cost, and records the edge that leads back to the caller, which
// FindPath later follows towards the end. Cells that are already closed and offers that aren't
// cheaper are turned away.
void NavMesh::Offer(const NavMeshCell& cell, const NavMeshCell& caller, float cost, Vector3 goal) {
  // A link that has no link back leads nowhere when the path is read from the start.
  const auto way_back = std::ranges::find(cell.links_, &caller);
  if (way_back == cell.links_.end()) return;
  SearchState& state = search_states_[cell.index_];
  if (state.stamp != search_stamp_) {
    state = {.stamp = search_stamp_, .is_open = true, .heuristic = EstimateCost(cell, goal)};
    open_list_.push_back({&cell, 0});
  } else if (!state.is_open || !(cost < state.arrival_cost)) {
    return;
  }
  state.arrival_cost = cost;
  state.arrival_edge = way_back - cell.links_.begin();
  const auto entry =
      std::ranges::find(open_list_.rbegin(), open_list_.rend(), &cell, &OpenEntry::cell);
  entry->key = state.heuristic + cost;
  // base() lies just behind the entry, which makes the entry the last of a range that push_heap
  // can move up. Up is the only way needed: the key of an older entry can only fall, and a new
  // entry stands at the back of the heap.
  std::push_heap(open_list_.begin(), entry.base());
}

bool NavMesh::FindPath(NavPath& path, const NavMeshCell& start_cell, Vector3 start,
                       const NavMeshCell& end_cell, Vector3 end) {
  if (IndexOfCell(&start_cell) < 0 || IndexOfCell(&end_cell) < 0) return false;
  // The search runs from the end, so that every cell it reaches knows the way there.
  search_states_.resize(cells_.size());
  // The new stamp outdates the states of earlier searches without clearing them. Since is_open
  // stays false, no offer can open the end cell again.
  search_states_[end_cell.index_] = {.stamp = ++search_stamp_};
  open_list_.assign({{&end_cell, 0}});
  // The search is over once the start has the smallest key. When start and end share a cell, that
  // is so at once, and the path has just two waypoints.
  while (!open_list_.empty() && open_list_.front().cell != &start_cell) {
    const NavMeshCell& cell = *open_list_.front().cell;
    std::pop_heap(open_list_.begin(), open_list_.end());
    open_list_.pop_back();
    SearchState& state = search_states_[cell.index_];
    state.is_open = false;
    for (int edge = 0; edge < 3; ++edge) {
      if (!cell.link(edge)) continue;
      // One of the cell's three distances between midpoints; they are all of a size.
      const int pair = std::abs(edge - state.arrival_edge);
      const float step = Distance(cell.midpoint(pair), cell.midpoint(pair + 1));
      Offer(*cell.link(edge), cell, state.arrival_cost + step, start);
    }
  }
  if (open_list_.empty()) return false;

  path = {this, {start, &start_cell}, {end, &end_cell}, {{start, &start_cell}}};
  // Each recorded edge leads one cell nearer to the end. A way through three cells gives four
  // waypoints: the start, two midpoints and the end. Each midpoint is stored with the cell that is
  // being left.
  for (const NavMeshCell* cell = &start_cell; cell != &end_cell;) {
    const int edge = search_states_[cell->index_].arrival_edge;
    path.waypoints.push_back({cell->SnapPoint(cell->midpoint(edge)), cell});
    cell = cell->link(edge);
  }
  path.waypoints.push_back(path.end);
  return true;
}

}  // namespace quorli
