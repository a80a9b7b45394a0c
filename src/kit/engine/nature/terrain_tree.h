#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "kit/engine/nature/height_field.h"
#include "kit/engine/nature/terrain_layer.h"

namespace quorli {

inline constexpr int kMaxTerrainLayers = 32;

struct TerrainNode {
  float min_height = 0;
  float max_height = 1;
  float error = 0;      // How far the ground strays from one chunk drawn over the whole node.
  uint32_t layers = 0;  // A bit for each layer that shows.
};

// The quadtree over a height field. Level l has 2^l x 2^l nodes; each is drawn as one chunk.
class TerrainTree {
 public:
  // Nothing when the chunks would be too large for 16-bit indices, or too many.
  static std::optional<TerrainTree> For(const HeightField& heights, int chunk_size);

  void Build(const HeightField& heights, std::span<const TerrainLayer> layers);
  // Takes what Build would compute from a cache file. False, and unchanged, for one that doesn't
  // fit.
  bool ReadCache(std::string_view bytes, int layer_count);

  int chunk_size() const { return chunk_size_; }
  int max_level() const { return max_level_; }
  // Nodes above it reach beyond the shorter side of the terrain.
  int first_drawn_level() const { return first_drawn_level_; }
  int node_count() const { return nodes_.size(); }
  const TerrainNode& node(int level, Point place) const { return nodes_[IndexOf(level, place)]; }

 private:
  static int IndexOf(int level, Point place) {
    return ((1 << 2 * level) - 1) / 3 + (place.y << level) + place.x;
  }
  TerrainNode Measure(const HeightField& heights, std::span<const TerrainLayer> layers, int level,
                      Point place) const;

  int chunk_size_ = 32;
  int max_level_ = 0;
  int first_drawn_level_ = 0;
  std::vector<TerrainNode> nodes_{1};
};

}  // namespace quorli
