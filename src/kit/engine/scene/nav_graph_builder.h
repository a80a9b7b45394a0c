#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "kit/engine/math/bounds.h"
#include "kit/engine/navigation/nav_graph.h"

namespace quorli {

class Area;
class NavMesh;
class NavMeshCell;

// Finds waypoints for walkable ground. It lays a grid of samples over it, picks a few in each block
// that see most of the block, adds portals between blocks, and links all that see each other.
// Rows and columns that fill no whole block are left out. It is meant for tools: it takes its time.
class NavGraphBuilder {
 public:
  explicit NavGraphBuilder(int block_size = 32, size_t waypoints_per_block = 20)
      : block_size_(block_size), waypoints_per_block_(waypoints_per_block) {}

  // The spacing is the distance between samples.
  std::unique_ptr<NavGraph> BuildFromMesh(const NavMesh& mesh, float spacing);
  std::unique_ptr<NavGraph> BuildFromArea(const Area& area, float spacing);

 private:
  struct NavGraphSample {
    GroundPoint position;
    const NavMeshCell* cell = nullptr;
    bool is_walkable = false;
  };
  using Samples = std::vector<const NavGraphSample*>;

  struct NavGraphRegion {
    int column;
    int row;
    Samples waypoints = {};
  };

  // The probe tells a sample what lies on the way down from the first point to the second.
  void LayGrid(const BoundingBox& bounds, float spacing,
               const std::function<void(NavGraphSample&, Vector3, Vector3)>& probe);
  std::unique_ptr<NavGraph> Build() const;
  // Null unless it is walkable.
  const NavGraphSample* GetSample(int column, int row) const;
  int CountSeen(const NavGraphSample& from, const Samples& samples) const;
  const NavGraphSample* FindBestView(const Samples& candidates, const Samples& unseen) const;
  void PickWaypoints(NavGraphRegion& region) const;
  // `b` lies to the right of `a` or behind it.
  void ConnectRegions(const NavGraphRegion& a, const NavGraphRegion& b, Samples& portals) const;

  const int block_size_;
  const size_t waypoints_per_block_;
  int width_ = 0;
  int height_ = 0;
  std::vector<NavGraphSample> samples_;  // Row by row.
  std::function<bool(const NavGraphSample& from, const NavGraphSample& to)> sees_;
};

}  // namespace quorli
