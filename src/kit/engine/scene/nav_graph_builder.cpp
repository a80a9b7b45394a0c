/*
 * Turns walkable ground into a directed graph whose links are the walks that are possible between
 * two nodes. Both public calls first fill samples_ through LayGrid and set sees_ to their own walk
 * test, and only then call Build, which reads both. Waypoints, portals and nodes are pointers into
 * samples_, so the grid must stay unchanged until the graph is done.
 */
#include "kit/engine/scene/nav_graph_builder.h"

#include <algorithm>

#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/world/world_base.h"

namespace quorli {
namespace {

// A waypoint has to see more new samples than this.
constexpr int kLeastView = 10;
// 16,777,216 samples, such as a grid of 4096 by 4096.
constexpr float kMaxSamples = 1 << 24;

}  // namespace

std::unique_ptr<NavGraph> NavGraphBuilder::BuildFromMesh(const NavMesh& mesh, float spacing) {
  LayGrid(mesh.GetBounds(), spacing, [&](NavGraphSample& sample, Vector3 above, Vector3 below) {
    Vector3 hit;
    sample.cell = mesh.PickSegment(above, below, hit);
    sample.is_walkable = sample.cell != nullptr;
  });
  // The cell can be dereferenced because GetSample hands out walkable samples only, and here those
  // have a cell. The reference to the mesh stays in sees_ after the call, but the next build
  // replaces it before use.
  sees_ = [&](const NavGraphSample& from, const NavGraphSample& to) {
    return mesh.TestWalk(*from.cell, from.position.AtHeight(0), to.position.AtHeight(0));
  };
  return Build();
}

std::unique_ptr<NavGraph> NavGraphBuilder::BuildFromArea(const Area& area, float spacing) {
  // Without a world the box has no extent, which gives a single sample; the default block size
  // then yields no block and an empty graph.
  const BoundingBox bounds = area.world() ? area.world()->GetBoundingBox() : BoundingBox{{}, {}};
  LayGrid(bounds, spacing, [&](NavGraphSample& sample, Vector3 above, Vector3 below) {
    sample.is_walkable =
        area.PickSegment(above, below, kPickGround).kind == PickResult::Kind::kGround;
  });
  sees_ = [&](const NavGraphSample& from, const NavGraphSample& to) {
    return area.TestMove(from.position.AtHeight(0), to.position.AtHeight(0));
  };
  return Build();
}

void NavGraphBuilder::LayGrid(const BoundingBox& bounds, float spacing,
                              const std::function<void(NavGraphSample&, Vector3, Vector3)>& probe) {
  // A side of 100 with a spacing of 2 gives 51 samples. An inverted box, a spacing of zero or a
  // grid that is too large fails the test below, as does NaN, and leaves the grid empty; this also
  // keeps the conversions to int in range.
  const Vector3 counts = bounds.size() / spacing + Vector3{1, 1, 1};
  const bool fits = counts.x >= 1 && counts.z >= 1 && counts.x * counts.z <= kMaxSamples;
  width_ = fits ? counts.x : 0;
  height_ = fits ? counts.z : 0;
  samples_.clear();
  // Shifted, so that samples don't fall on the edges of ground that was laid out on a grid itself.
  const GroundPoint origin = GroundPoint::Below(bounds.min) - GroundPoint{0.2f, 0.3f} * spacing;
  for (int row = 0; row < height_; ++row) {
    for (int column = 0; column < width_; ++column) {
      const GroundPoint position = origin + GroundPoint{column * spacing, row * spacing};
      samples_.push_back({position});
      // The probe starts 1 above the box and ends 1 below it, so that ground level with its top or
      // bottom is still crossed.
      probe(samples_.back(), position.AtHeight(bounds.max.y + 1),
            position.AtHeight(bounds.min.y - 1));
    }
  }
}

std::unique_ptr<NavGraph> NavGraphBuilder::Build() const {
  // 100 columns in blocks of 32 make 3 blocks and leave 4 columns over.
  const int columns = width_ / block_size_;
  const int rows = height_ / block_size_;
  std::vector<NavGraphRegion> regions;
  for (int i = 0; i < columns * rows; ++i) {
    regions.push_back({i % columns * block_size_, i / columns * block_size_});
    PickWaypoints(regions.back());
  }

  // ConnectRegions counts waypoints on both sides of a border, so every region has to have its own
  // before this starts.
  Samples nodes;
  for (int x = 0; x < columns; ++x) {
    for (int z = 0; z < rows; ++z) {
      const int i = x + z * columns;
      if (x + 1 < columns) ConnectRegions(regions[i], regions[i + 1], nodes);
      if (z + 1 < rows) ConnectRegions(regions[i], regions[i + columns], nodes);
    }
  }
  for (const NavGraphRegion& region : regions) {
    nodes.insert(nodes.end(), region.waypoints.begin(), region.waypoints.end());
  }

  auto graph = std::make_unique<NavGraph>(/*directed=*/true);
  // A node's number is also its index in nodes, which the loops below rely on.
  for (const NavGraphSample* node : nodes) graph->AddNode({graph->node_count(), node->position});
  for (int from = 0; from < graph->node_count(); ++from) {
    for (int to = 0; to < graph->node_count(); ++to) {
      // Both directions are tested on their own, so 100 nodes take 9900 walk tests.
      if (from != to && sees_(*nodes[from], *nodes[to])) graph->AddLink({from, to});
    }
  }
  return graph;
}

const NavGraphBuilder::NavGraphSample* NavGraphBuilder::GetSample(int column, int row) const {
  const NavGraphSample& sample = samples_[column + row * width_];
  return sample.is_walkable ? &sample : nullptr;
}

int NavGraphBuilder::CountSeen(const NavGraphSample& from, const Samples& samples) const {
  return std::ranges::count_if(samples, [&](const NavGraphSample* to) { return sees_(from, *to); });
}

const NavGraphBuilder::NavGraphSample* NavGraphBuilder::FindBestView(const Samples& candidates,
                                                                     const Samples& unseen) const {
  const NavGraphSample* best = nullptr;
  int best_view = kLeastView;
  for (const NavGraphSample* candidate : candidates) {
    // Nobody can see more than all that is unseen, so a full view ends the search. With 10 or
    // fewer samples unseen it ends at once and returns null.
    if (best_view >= std::ssize(unseen)) break;
    if (const int view = CountSeen(*candidate, unseen); view > best_view) {
      best = candidate;
      best_view = view;
    }
  }
  return best;
}

// Greedy: each round takes the sample that sees the most unseen ones. In the first round nothing
// is seen yet, so the choice falls to the whole block. It ends at the limit or when no sample sees
// at least 11 new ones.
void NavGraphBuilder::PickWaypoints(NavGraphRegion& region) const {
  Samples all;
  for (int i = 0; i < block_size_ * block_size_; ++i) {
    const auto* sample = GetSample(region.column + i % block_size_, region.row + i / block_size_);
    if (sample) all.push_back(sample);
  }
  Samples unseen = all;
  Samples seen;
  while (region.waypoints.size() < waypoints_per_block_) {
    // Choosing among the samples seen so far keeps the waypoints in sight of each other.
    const NavGraphSample* best = FindBestView(seen, unseen);
    if (!best) best = FindBestView(all, unseen);
    if (!best) return;
    region.waypoints.push_back(best);
    // The samples still unseen move to the front, and the returned tail holds those that the new
    // waypoint sees.
    const auto newly_seen = std::ranges::stable_partition(
        unseen, [&](const NavGraphSample* sample) { return !sees_(*best, *sample); });
    seen.insert(seen.end(), newly_seen.begin(), newly_seen.end());
    unseen.erase(newly_seen.begin(), newly_seen.end());
  }
}

void NavGraphBuilder::ConnectRegions(const NavGraphRegion& a, const NavGraphRegion& b,
                                     Samples& portals) const {
  // Each stretch of the border that is out of sight of the one before gets its best sample.
  const NavGraphSample* candidate = nullptr;
  int best_view = 0;
  for (int i = 0; i < block_size_; ++i) {
    // The border is the first column of b if the blocks lie side by side, otherwise its first row,
    // so portals are samples of b.
    const NavGraphSample* sample =
        a.row == b.row ? GetSample(b.column, b.row + i) : GetSample(b.column + i, b.row);
    if (!sample) continue;
    const int in_a = CountSeen(*sample, a.waypoints);
    const int in_b = CountSeen(*sample, b.waypoints);
    if (in_a == 0 || in_b == 0) continue;
    // Totals of 3, 5 and 4 in sight of each other keep the 5. A sample that can't see the
    // candidate settles it as a portal and starts the next stretch, however low its own total.
    if (candidate && !sees_(*sample, *candidate)) {
      portals.push_back(candidate);
    } else if (in_a + in_b <= best_view) {
      continue;
    }
    candidate = sample;
    best_view = in_a + in_b;
  }
  // The last stretch has no successor that would settle its candidate.
  if (candidate) portals.push_back(candidate);
}

}  // namespace quorli
