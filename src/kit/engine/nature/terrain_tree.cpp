/*
 * Computes, for the nodes of a terrain quadtree, the range of heights, the error of drawing one
 * chunk there, and the layers that show. For chooses the depth and sizes the node array; Build
 * then measures the ground, or ReadCache fills the same array from a file. Layers are looked up
 * only at the finest level and passed up from there.
 */
#include "kit/engine/nature/terrain_tree.h"

#include <bit>
#include <cmath>

#include "kit/engine/mesh/binary_stream.h"

namespace quorli {
namespace {

constexpr int kMaxChunkSize = 253;
constexpr int kMaxLevel = 9;
// Three floats and a count take 16 bytes, and 32 layer ids of one byte take the rest.
constexpr size_t kCacheRecordSize = 48;

int LevelsFor(int size, int chunk_size) {
  // Rounds up to a power of two: 1024 / 32 = 32 chunks give bit_width(31) = 5 levels, and a single
  // chunk gives 0.
  return std::bit_width(std::max(size / chunk_size, 1) - 1u);
}

// One cell of a chunk's mesh: a square in terrain space.
struct MeshCell {
  float x;
  float z;
  float side;
};

void MeasureCell(const HeightField& heights, MeshCell cell, TerrainNode& node) {
  const auto ground = [&](float dx, float dz) {
    return Vector3{cell.x + dx, heights.NearestHeight(cell.x + dx, cell.z + dz), cell.z + dz};
  };
  const Vector3 along_x = ground(cell.side, 0);
  const Vector3 along_z = ground(0, cell.side);
  const Vector3 near_normal = Triangle{ground(0, 0), along_z, along_x}.Normal();
  const Vector3 far_normal = Triangle{ground(cell.side, cell.side), along_x, along_z}.Normal();

  // Enough steps to follow the height field inside a coarse cell: a side of 1/32 on a longer side
  // of 1024 gives 32 steps, so 33 x 33 points.
  const int steps = std::ceil(cell.side * heights.longer_side());
  for (int t = 0; t <= steps; ++t) {
    for (int s = 0; s <= steps; ++s) {
      const Vector3 point = ground(cell.side * s / steps, cell.side * t / steps);
      // The diagonal from along_x to along_z splits the cell. along_x lies in both triangles, so
      // the error below can be measured from it for either normal.
      const Vector3 normal = s + t <= steps ? near_normal : far_normal;
      node.min_height = std::min(node.min_height, point.y);
      node.max_height = std::max(node.max_height, point.y);
      node.error = std::max(node.error, std::abs(Dot(normal, point - along_x)));
    }
  }
}

bool Shows(const TerrainMap& map, MeshCell cell) {
  for (const float dz : {0.f, cell.side / 2}) {
    for (const float dx : {0.f, cell.side / 2}) {
      if (map.Get(map.CellAt(cell.x + dx, cell.z + dz)) > TerrainMap::kBlank) return true;
    }
  }
  return false;
}

}  // namespace

std::optional<TerrainTree> TerrainTree::For(const HeightField& heights, int chunk_size) {
  if (chunk_size < 1 || chunk_size > kMaxChunkSize) return {};
  const int levels_x = LevelsFor(heights.size_x(), chunk_size);
  const int levels_z = LevelsFor(heights.size_z(), chunk_size);
  TerrainTree tree;
  tree.chunk_size_ = chunk_size;
  tree.max_level_ = std::max(levels_x, levels_z);
  // For 1024 x 256 and chunks of 32, the sides need 5 and 3 levels. The difference, 2, is the
  // level whose nodes are as wide as the shorter side.
  tree.first_drawn_level_ = std::abs(levels_x - levels_z);
  if (tree.max_level_ > kMaxLevel) return {};
  // The index of the first node one level deeper equals the number of nodes: a max_level_ of 2
  // gives (64 - 1) / 3 = 21. The level check comes first to bound this size.
  tree.nodes_.resize(IndexOf(tree.max_level_ + 1, {}));
  return tree;
}

void TerrainTree::Build(const HeightField& heights, std::span<const TerrainLayer> layers) {
  // Goes from fine to coarse, because a node takes over the layers of its four children.
  for (int level = max_level_; level >= 0; --level) {
    const int across = 1 << level;
    for (int row = 0; row < across * heights.extent_z(); ++row) {
      for (int column = 0; column < across * heights.extent_x(); ++column) {
        TerrainNode& node = nodes_[IndexOf(level, {column, row})];
        // Levels that aren't drawn keep the default heights but still collect layers.
        node = level < first_drawn_level_ ? TerrainNode{}
                                          : Measure(heights, layers, level, {column, row});
        for (int child = 0; level < max_level_ && child < 4; ++child) {
          node.layers |=
              this->node(level + 1, {2 * column + child % 2, 2 * row + child / 2}).layers;
        }
      }
    }
  }
}

TerrainNode TerrainTree::Measure(const HeightField& heights, std::span<const TerrainLayer> layers,
                                 int level, Point place) const {
  // The range starts inverted, so the first point sets both ends: a height of 0.4 makes it 0.4 to
  // 0.4.
  TerrainNode node{.min_height = 1, .max_height = 0};
  const float side = 1.f / (chunk_size_ << level);
  for (int i = 0; i < chunk_size_; ++i) {
    for (int j = 0; j < chunk_size_; ++j) {
      const MeshCell cell{(place.x * chunk_size_ + j) * side, (place.y * chunk_size_ + i) * side,
                          side};
      MeasureCell(heights, cell, node);
      // Each layer needs its own bit, so there may be at most kMaxTerrainLayers. A layer that has
      // been found isn't looked up again.
      for (size_t n = 0; level == max_level_ && n < layers.size(); ++n) {
        if (!(node.layers >> n & 1) && Shows(layers[n].map, cell)) node.layers |= 1u << n;
      }
    }
  }
  return node;
}

bool TerrainTree::ReadCache(std::string_view bytes, int layer_count) {
  if (bytes.size() != nodes_.size() * kCacheRecordSize) return false;
  BinaryReader reader(bytes);
  // Filled apart from nodes_, which is replaced only once all records have passed.
  std::vector<TerrainNode> nodes(nodes_.size());
  for (TerrainNode& node : nodes) {
    node.min_height = reader.Read<float>();
    node.max_height = reader.Read<float>();
    node.error = reader.Read<float>();
    const auto count = reader.Read<uint32_t>();
    const auto ids = reader.ReadArray<uint8_t>(kMaxTerrainLayers);
    // The count comes from the file, so it is checked before it selects the ids.
    if (!reader.ok() || count > ids.size()) return false;
    for (const uint8_t id : std::span(ids).first(count)) {
      if (id >= layer_count) return false;
      node.layers |= 1u << id;
    }
  }
  nodes_ = std::move(nodes);
  return true;
}

}  // namespace quorli
