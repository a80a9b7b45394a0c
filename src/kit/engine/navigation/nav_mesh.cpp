/*
 * Builds a mesh of linked triangles with its bounds and a tree of boxes, and turns them into bytes
 * and back. Links and tree nodes hold plain pointers to cells, which stay good because a deque
 * doesn't move its elements when it grows at the end. In the file each pointer becomes the cell's
 * index, by way of IndexOfCell and GetCell. LinkCells and BuildTree see just the cells that are
 * there when they run, so both come after the last AddCell.
 */
#include "kit/engine/navigation/nav_mesh.h"

#include <algorithm>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/mesh/binary_stream.h"

namespace quorli {
namespace {

// Cells that meet in one point can't be parted, however often their box is halved.
constexpr int kMaxBuildDepth = 16;
// BuildNode stops at depth 16, so its trees stay far below this. The limit ends the recursion on a
// file that nests deeper.
constexpr int kMaxReadDepth = 64;

// The corner of the cell that lies at the point, or -1.
int FindCorner(const NavMeshCell& cell, Vector3 point, float tolerance) {
  for (int k = 0; k < 3; ++k) {
    if (Distance(cell.vertex(k), point) < tolerance) return k;
  }
  return -1;
}

// The edge of the cell that joins the two points, or -1.
int FindEdge(const NavMeshCell& cell, Vector3 a, Vector3 b, float tolerance) {
  const int from = FindCorner(cell, a, tolerance);
  const int to = from < 0 ? -1 : FindCorner(cell, b, tolerance);
  if (to < 0 || to == from) return -1;
  // The order of the points doesn't matter: corners 2 and 0 give edge 2, as (2 + 1) % 3 = 0, and
  // corners 0 and 2 give edge 2 as well.
  return to == (from + 1) % 3 ? from : to;
}

BoundingBox GetBox(const NavMeshCell& cell) { return BoundingBox::FromPoints(&cell.triangle(), 3); }

}  // namespace

bool NavMesh::Load(const std::string& path) {
  const FileDirectoryScope scope(path);
  const std::optional<std::string> bytes = ReadWholeFile(scope.file_name());
  if (!bytes) DebugLog("NavMesh: %s can't be read.", path.c_str());
  if (!bytes || !Read(*bytes)) return false;
  path_ = GetWorkingDirectory() + scope.file_name();
  return true;
}

bool NavMesh::Save(const std::string& path) {
  if (path.empty() || !SaveFileAtomically(path, Write())) return false;
  path_ = path;
  return true;
}

bool NavMesh::Read(std::string_view bytes) {
  BinaryReader in(bytes);
  NavMesh mesh;
  for (const auto& [a, b, c] : in.ReadArray<Triangle>(in.Read<uint32_t>())) mesh.AddCell({a, b, c});
  // Links need a second pass, since they may name cells that come later. An index of -1 yields
  // null, which is a wall.
  for (NavMeshCell& cell : mesh.cells_) {
    for (int edge = 0; edge < 3; ++edge) cell.SetLink(edge, mesh.GetCell(in.Read<int32_t>()));
  }
  // Write adds nothing when there is no tree, so the end of the bytes counts as none.
  if (in.remaining() > 0 && in.Read<uint8_t>() != 0) {
    mesh.tree_ = std::make_unique<NavTreeNode>();
    mesh.tree_->box = mesh.GetBounds();
  }
  if ((mesh.tree_ && !mesh.ReadNode(in, *mesh.tree_, 0)) || !in.ok()) {
    DebugLog("NavMesh: the file is damaged.");
    return false;
  }
  // The cells stay where they are, and so the links hold.
  cells_.swap(mesh.cells_);
  bounds_ = mesh.bounds_;
  tree_ = std::move(mesh.tree_);
  return true;
}

bool NavMesh::ReadNode(BinaryReader& in, NavTreeNode& node, int depth) const {
  if (depth > kMaxReadDepth) return false;
  for (const int32_t index : in.ReadArray<int32_t>(in.Read<uint32_t>())) {
    if (!node.cells.emplace_back(GetCell(index))) return false;
  }
  for (int side = 0; side < 2; ++side) {
    if (in.Read<uint8_t>() == 0) continue;
    // The half needs its box and axis before the recursion, where its own children are cut from
    // it.
    node.children[side] = node.MakeHalf(side);
    if (!ReadNode(in, *node.children[side], depth + 1)) return false;
  }
  return true;
}

std::string NavMesh::Write() const {
  BinaryWriter out;
  out.Write<int32_t>(CellCount());
  for (const NavMeshCell& cell : cells_) out.Write(cell.triangle());
  for (const NavMeshCell& cell : cells_) {
    for (const NavMeshCell* link : cell.links_) out.Write<int32_t>(IndexOfCell(link));
  }
  if (tree_) {
    out.Write<uint8_t>(1);
    WriteNode(out, *tree_);
  }
  return out.bytes();
}

void NavMesh::WriteNode(BinaryWriter& out, const NavTreeNode& node) const {
  out.Write<uint32_t>(node.cells.size());
  for (const NavMeshCell* cell : node.cells) out.Write<int32_t>(IndexOfCell(cell));
  for (const auto& child : node.children) {
    out.Write<uint8_t>(child != nullptr);
    if (child) WriteNode(out, *child);
  }
}

void NavMesh::Clear() {
  tree_.reset();
  cells_.clear();
  bounds_.Reset();
}

const NavMeshCell* NavMesh::GetCell(int index) const {
  return static_cast<size_t>(index) < cells_.size() ? &cells_[index] : nullptr;
}

int NavMesh::IndexOfCell(const NavMeshCell* cell) const {
  // The address has to match as well, so a copy of a cell, or a cell of another mesh, gives -1.
  return cell && GetCell(cell->index_) == cell ? cell->index_ : -1;
}

bool NavMesh::CanAddCell(const NavMeshCell& cell, float tolerance) const {
  const auto is_twin = [&](const NavMeshCell& other) {
    int close_pairs = 0;
    for (int k = 0; k < 9; ++k) {
      // Compares each corner with each: k = 5 takes this cell's corner 5 % 3 = 2 and the other's
      // corner 5 / 3 = 1. Three close pairs count as the same triangle, in whatever order its
      // corners come.
      close_pairs += Distance(cell.vertex(k), other.vertex(k / 3)) < tolerance;
    }
    return close_pairs > 2 && &other != &cell;
  };
  return Length(cell.normal()) > 0 && std::ranges::none_of(cells_, is_twin);
}

NavMeshCell& NavMesh::AddCell(const NavMeshCell& cell) {
  bounds_.Merge(GetBox(cell));
  cells_.push_back(cell);
  cells_.back().index_ = CellCount() - 1;
  return cells_.back();
}

void NavMesh::LinkCells(float tolerance) {
  std::vector<BoundingBox> boxes;
  for (const NavMeshCell& cell : cells_) boxes.push_back(GetBox(cell));
  const Vector3 margin{tolerance, tolerance, tolerance};
  for (NavMeshCell& cell : cells_) {
    // Shared corners may lie apart by almost the tolerance, so one of the boxes grows by that
    // much. The box test spares distant pairs the comparison of corners.
    const BoundingBox reach{boxes[cell.index_].min - margin, boxes[cell.index_].max + margin};
    for (int i = 0; i < CellCount(); ++i) {
      if (i == cell.index_ || !reach.Overlaps(boxes[i])) continue;
      for (int edge = 0; edge < 3; ++edge) {
        if (cell.link(edge)) continue;
        const int shared = FindEdge(cells_[i], cell.vertex(edge), cell.vertex(edge + 1), tolerance);
        if (shared < 0) continue;
        cell.SetLink(edge, &cells_[i]);
        cells_[i].SetLink(shared, &cell);
        break;
      }
    }
  }
}

std::unique_ptr<NavMesh::NavTreeNode> NavMesh::NavTreeNode::MakeHalf(int side) const {
  auto half = std::make_unique<NavTreeNode>();
  half->box = box;
  (side == 0 ? half->box.max : half->box.min)[split_axis] = box.center()[split_axis];
  // Turns 2 into 0 and 0 into 2, so the height is never cut.
  half->split_axis = 2 - split_axis;
  return half;
}

int NavMesh::BuildTree(size_t max_cells_per_leaf) {
  std::vector<const NavMeshCell*> cells;
  for (const NavMeshCell& cell : cells_) cells.push_back(&cell);
  tree_ = std::make_unique<NavTreeNode>();
  // Half-open boxes leave out their upper faces. Widening the root by 1 brings points on the rim
  // of the mesh inside.
  tree_->box = {GetBounds().min - Vector3{1, 1, 1}, GetBounds().max + Vector3{1, 1, 1}};
  return BuildNode(*tree_, cells, max_cells_per_leaf, 0);
}

int NavMesh::BuildNode(NavTreeNode& node, const std::vector<const NavMeshCell*>& offered,
                       size_t max_cells, int depth) {
  // The file holds no boxes, and a reader halves the exact bounds instead of these wider ones. Its
  // cuts lie up to 1 beside ours, so a cell within that reach belongs to both sides.
  const BoundingBox reach{node.box.min - Vector3{1, 0, 1}, node.box.max + Vector3{1, 0, 1}};
  for (const NavMeshCell* cell : offered) {
    if (reach.OverlapsTriangle(cell->triangle())) node.cells.push_back(cell);
  }
  // Below 2 a cut gains little: in a box from 0 to 1.8 the lower half ends at 0.9 and, with its
  // reach of 1, extends to 1.9, so it covers the whole box again.
  const bool is_tiny = node.box.size()[node.split_axis] < 2;
  if (node.cells.size() <= max_cells || depth == kMaxBuildDepth || is_tiny) return 1;

  int node_count = 1;
  for (int side = 0; side < 2; ++side) {
    std::unique_ptr<NavTreeNode> child = node.MakeHalf(side);
    const int count = BuildNode(*child, node.cells, max_cells, depth + 1);
    if (count == 1 && child->cells.empty()) continue;
    node_count += count;
    node.children[side] = std::move(child);
  }
  // Both halves choose from these cells, so they can go only after the loop. If they stayed, a
  // search would test them here and again further down.
  if (node_count > 1) node.cells = {};
  return node_count;
}

}  // namespace quorli
