#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/engine/navigation/nav_mesh_cell.h"

namespace quorli {

class BinaryReader;
class BinaryWriter;
class NavMesh;

struct NavWaypoint {
  Vector3 position;
  const NavMeshCell* cell = nullptr;
};

struct NavPath {
  const NavMesh* mesh = nullptr;
  NavWaypoint start;
  NavWaypoint end;
  std::vector<NavWaypoint> waypoints;  // Start and end included.
};

// The walkable ground of a scene: triangles that are linked across their edges. Walking and
// containment work as seen from above. Pointers to cells hold until the mesh is cleared or loaded.
//
// To make one: AddCell for each triangle, LinkCells, BuildTree, Save.
class NavMesh {
 public:
  NavMesh() = default;
  NavMesh(const NavMesh&) = delete;
  NavMesh& operator=(const NavMesh&) = delete;

  // A file that fails leaves the mesh as it was.
  bool Load(const std::string& path);
  bool Save(const std::string& path);
  // The file: the number of cells, their corners, their links, and perhaps the tree.
  bool Read(std::string_view bytes);
  std::string Write() const;
  const std::string& path() const { return path_; }
  void Clear();

  int CellCount() const { return cells_.size(); }
  // Null or -1 when there is no such cell.
  const NavMeshCell* GetCell(int index) const;
  int IndexOfCell(const NavMeshCell* cell) const;
  // All zeros while it is empty.
  BoundingBox GetBounds() const { return cells_.empty() ? BoundingBox{{}, {}} : bounds_; }

  // False for a cell without area, and for one that is there already.
  bool CanAddCell(const NavMeshCell& cell, float tolerance) const;
  NavMeshCell& AddCell(const NavMeshCell& cell);
  // Links the cells that share two corners, give or take the tolerance.
  void LinkCells(float tolerance);
  // Speeds up finding and picking. Returns the number of nodes.
  int BuildTree(size_t max_cells_per_leaf);

  // The cell above or below the point. Where storeys lie over each other, the nearest.
  const NavMeshCell* FindCell(Vector3 point) const;
  // Null only for a mesh without cells.
  const NavMeshCell* FindNearestCell(Vector3 point) const;
  std::optional<NavWaypoint> FindNearestAndSnap(Vector3 point) const;
  // The first cell on the way from p to q. Without one, the hit is zero.
  const NavMeshCell* PickSegment(Vector3 p, Vector3 q, Vector3& hit) const;
  // Whether a straight walk stays on the mesh. When a wall ends it, `stop` gets that point.
  bool TestWalk(const NavMeshCell& start_cell, Vector3 start, Vector3 end,
                Vector3* stop = nullptr) const;
  // Walks towards `end` and slides along walls. `end` becomes the point reached, on the ground, and
  // its cell is returned.
  const NavMeshCell& ResolveMove(Vector3 start, const NavMeshCell& start_cell, Vector3& end) const;
  // A way through the middles of the edges. Without one, the path stays as it is.
  bool FindPath(NavPath& path, const NavMeshCell& start_cell, Vector3 start,
                const NavMeshCell& end_cell, Vector3 end);

 private:
  // Boxes are half-open: the upper faces lie outside.
  struct NavTreeNode {
    // The lower (0) or upper (1) half of this node, without cells.
    std::unique_ptr<NavTreeNode> MakeHalf(int side) const;

    BoundingBox box;
    int split_axis = 2;  // The children halve Z (2) and X (0) in turn.
    std::array<std::unique_ptr<NavTreeNode>, 2> children;
    std::vector<const NavMeshCell*> cells;
  };

  // What a search knows of a cell. It counts only while the stamp is that of the search.
  struct SearchState {
    int stamp = -1;
    bool is_open = false;
    int arrival_edge = 0;  // Leads on towards the end.
    float arrival_cost = 0;
    float heuristic = 0;
  };
  struct OpenEntry {
    const NavMeshCell* cell;
    float key;

    // The heap has the smallest key on top.
    bool operator<(const OpenEntry& other) const { return key > other.key; }
  };

  bool ReadNode(BinaryReader& in, NavTreeNode& node, int depth) const;
  void WriteNode(BinaryWriter& out, const NavTreeNode& node) const;
  static int BuildNode(NavTreeNode& node, const std::vector<const NavMeshCell*>& offered,
                       size_t max_cells, int depth);
  std::vector<const NavMeshCell*> FindCells(GroundPoint point) const;
  void Offer(const NavMeshCell& cell, const NavMeshCell& caller, float cost, Vector3 goal);

  std::deque<NavMeshCell> cells_;
  BoundingBox bounds_;
  std::unique_ptr<NavTreeNode> tree_;
  std::string path_;

  int search_stamp_ = 0;
  std::vector<SearchState> search_states_;
  std::vector<OpenEntry> open_list_;
};

}  // namespace quorli
