#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/engine/device/dc_texture.h"

namespace quorli {

// A DIB file as the terrain uses it: rows without padding, and no palette.
struct DibFile {
  int width = 0;
  int height = 0;
  int bits_per_pixel = 0;
  std::string_view data;

  static std::optional<DibFile> Parse(std::string_view bytes);
};

// A grid of bytes or bits over terrain space 0..1 x 0..1.
class TerrainMap {
 public:
  // What a set bit stands for, and a clear one. Values up to kBlank count as nothing.
  static constexpr uint8_t kThreshold = 64;
  static constexpr uint8_t kBlank = 1;

  TerrainMap() = default;
  static TerrainMap OfBytes(int width, int height, uint8_t value);
  static TerrainMap OfBits(int width, int height);
  // Nothing for a damaged file.
  static std::optional<TerrainMap> Read(std::string_view dib);

  bool IsEmpty() const { return data_.empty(); }
  bool holds_bits() const { return holds_bits_; }
  int width() const { return width_; }
  int height() const { return height_; }

  // The cell nearest to a point in terrain space.
  Point CellAt(float x, float z) const;
  // 0 outside the map.
  uint8_t Get(Point cell) const;
  void Set(Point cell, uint8_t value);

  // One byte of alpha for each cell. Null for an empty map.
  RefPtr<DxTexture> MakeTexture() const;

 private:
  TerrainMap(int width, int height, bool holds_bits);

  bool Contains(Point cell) const { return Rect{0, 0, width_, height_}.Contains(cell); }
  // The rows of bits are stored bottom-up, those of bytes are not.
  size_t IndexOf(Point cell) const;

  int width_ = 0;
  int height_ = 0;
  bool holds_bits_ = false;
  std::vector<uint8_t> data_;
};

// Tells where a map holds more than kBlank, from squares of two texels up to the whole terrain.
class TerrainCover {
 public:
  TerrainCover() = default;
  explicit TerrainCover(const TerrainMap& map);

  // Level l has 2^l x 2^l squares. True also where the texture only blends into its neighbour.
  bool Shows(int level, Point square) const;
  // Whether the map is opaque everywhere.
  bool is_solid() const { return is_solid_; }

 private:
  std::vector<std::vector<bool>> levels_;
  bool is_solid_ = false;
};

// A tiling texture and the map that says where it shows.
struct TerrainLayer {
  // Also reads the map from map_file.
  void Read(const DocNode& node);
  bool CanBeDrawn() const { return alpha_texture && texture && texture->device_texture(); }

  std::string name;
  std::string sound;  // Of steps on this ground.
  std::string texture_file;
  RefPtr<DcTexture> texture;
  Vector2<float> scale{1, 1};  // Repeats in a chunk.
  Vector2<float> pan;
  int32_t alpha_ratio = 2;  // Cells of a new map for one of the height map.
  bool light_enable = true;
  PackedColor specular_color = 0xFF808080;
  float specular_power = 0;

  std::string map_file;
  TerrainMap map;
  RefPtr<DxTexture> alpha_texture;  // Made from the map.
  TerrainCover cover;               // Of the texture.

  // Only for auxiliary layers.
  bool is_editable = false;  // AuxValueAt and PaintAt use its map.
  bool is_drawable = false;  // May be enabled.
  bool is_enabled = false;   // Is drawn over the ground.
};

}  // namespace quorli
