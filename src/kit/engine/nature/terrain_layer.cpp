/*
 * Reads terrain layers and the maps that say where they show, and works out which squares of
 * ground a map covers. A map file passes through DibFile::Parse into TerrainMap::Read, which
 * checks its size and copies its cells. Get and Set then hide whether the cells are bits or bytes.
 * TerrainCover condenses a map into levels of squares, so that a large empty area can be ruled out
 * with one lookup.
 */
#include "kit/engine/nature/terrain_layer.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/device/dx_device.h"

namespace quorli {
namespace {

// Copies the bytes because fields such as those at 10 and 18 aren't aligned for their type. The
// caller makes sure that the field lies inside.
template <typename T>
T FieldAt(std::string_view bytes, size_t offset) {
  T value;
  std::memcpy(&value, &bytes[offset], sizeof value);
  return value;
}

// Bits are rounded up over the whole map, not for each row: 12 bits take 2 bytes.
size_t MapBytes(int width, int height, bool holds_bits) {
  const size_t cells = static_cast<size_t>(width) * height;
  return holds_bits ? (cells + 7) / 8 : cells;
}

// The leftmost cell has the highest bit: x = 0 gives 0x80, x = 3 gives 0x10.
uint8_t BitOf(Point cell) { return 0x80 >> cell.x % 8; }

}  // namespace

std::optional<DibFile> DibFile::Parse(std::string_view bytes) {
  constexpr size_t kHeaderSize = 54;
  if (bytes.size() < kHeaderSize) return {};
  const auto data_offset = FieldAt<uint32_t>(bytes, 10);
  if (data_offset > bytes.size()) return {};
  // The data is a view into the caller's bytes and lasts only as long as they do.
  return DibFile{FieldAt<int32_t>(bytes, 18), FieldAt<int32_t>(bytes, 22),
                 FieldAt<uint16_t>(bytes, 28), bytes.substr(data_offset)};
}

TerrainMap::TerrainMap(int width, int height, bool holds_bits)
    : width_(width),
      height_(height),
      holds_bits_(holds_bits),
      data_(MapBytes(width, height, holds_bits)) {}

TerrainMap TerrainMap::OfBytes(int width, int height, uint8_t value) {
  TerrainMap map(width, height, false);
  std::ranges::fill(map.data_, value);
  return map;
}

TerrainMap TerrainMap::OfBits(int width, int height) { return {width, height, true}; }

std::optional<TerrainMap> TerrainMap::Read(std::string_view dib) {
  const std::optional<DibFile> file = DibFile::Parse(dib);
  // This also refuses the negative heights that mark top-down DIB files.
  if (!file || file->width <= 0 || file->height <= 0) return {};
  const bool holds_bits = file->bits_per_pixel == 1;
  // Must come before the copy, which takes as many bytes as the map needs. Extra bytes are
  // ignored.
  if (file->data.size() < MapBytes(file->width, file->height, holds_bits)) return {};
  TerrainMap map(file->width, file->height, holds_bits);
  std::memcpy(map.data_.data(), file->data.data(), map.data_.size());
  return map;
}

Point TerrainMap::CellAt(float x, float z) const {
  const auto nearest = [](float place, int cells) {
    // 0 and 1 fall on the first and last cell: with 5 cells, 0.5 gives 2.5 and so cell 2. The
    // limits -1 and cells keep far points outside the map, where Get returns 0, and keep the cast
    // within int.
    return static_cast<int>(std::fmin(std::fmax((cells - 1.0) * place + 0.5, -1), cells));
  };
  return {nearest(x, width_), nearest(z, height_)};
}

size_t TerrainMap::IndexOf(Point cell) const {
  const size_t row = holds_bits_ ? height_ - 1 - cell.y : cell.y;
  return (row * width_ + cell.x) / (holds_bits_ ? 8 : 1);
}

uint8_t TerrainMap::Get(Point cell) const {
  if (!Contains(cell)) return 0;
  const uint8_t byte = data_[IndexOf(cell)];
  if (!holds_bits_) return byte;
  return byte & BitOf(cell) ? kThreshold : kBlank;
}

void TerrainMap::Set(Point cell, uint8_t value) {
  if (!Contains(cell)) return;
  uint8_t& byte = data_[IndexOf(cell)];
  if (holds_bits_) {
    // Matches what Get returns: 64 or more sets the bit, 63 or less clears it.
    byte = value < kThreshold ? byte & ~BitOf(cell) : byte | BitOf(cell);
  } else {
    byte = value;
  }
}

RefPtr<DxTexture> TerrainMap::MakeTexture() const {
  RefPtr<DxTexture> texture = GetDxDevice().CreateTexture();
  if (!texture->Create(width_, height_, 1, TextureFormat::kAlpha)) return nullptr;
  const auto [texels, pitch] = texture->Lock(0, LockMode::kDiscard);
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) texels[y * pitch + x] = Get({x, y});
  }
  texture->Unlock();
  return texture;
}

TerrainCover::TerrainCover(const TerrainMap& map) {
  // For 64 texels, bit_width gives 7 and the finest level is 5: 32 squares of two texels a side.
  // Small and empty maps get level 0 alone.
  const int finest =
      std::max<int>(std::bit_width<unsigned>(std::max(map.width(), map.height())), 2) - 2;
  for (int level = 0; level <= finest; ++level) levels_.emplace_back(size_t{1} << 2 * level);

  is_solid_ = !map.IsEmpty();
  // GL blends the texels whose middles lie around a point.
  const auto squares_of = [&](int texel, int texels) {
    // A texel reaches half a texel beyond its edges. With 64 texels and 32 squares, texel 10 spans
    // 4.75 to 5.75, so it marks square 4 as well as its own square 5.
    const float across = 1 << finest;
    const float last = (texel + 1.5f) / texels * across;
    return std::pair(std::max<int>((texel - 0.5f) / texels * across, 0),
                     std::min<int>(last, across - 1));
  };
  for (int y = 0; y < map.height(); ++y) {
    const auto [top, bottom] = squares_of(y, map.height());
    for (int x = 0; x < map.width(); ++x) {
      // One texel below 255 settles it. A map of bits is never solid, since its set cells count as
      // 64.
      is_solid_ &= map.Get({x, y}) == 255;
      if (map.Get({x, y}) <= TerrainMap::kBlank) continue;
      const auto [left, right] = squares_of(x, map.width());
      for (int row = top; row <= bottom; ++row) {
        for (int column = left; column <= right; ++column)
          levels_[finest][(row << finest) + column] = true;
      }
    }
  }
  // Each level is complete before it is passed up, so a marked square marks all its ancestors:
  // column 5 marks column 2, then 1, then 0.
  for (int level = finest; level > 0; --level) {
    for (size_t i = 0; i < levels_[level].size(); ++i) {
      const size_t row = i >> level, column = i & ((1 << level) - 1);
      if (levels_[level][i]) levels_[level - 1][(row / 2 << (level - 1)) + column / 2] = true;
    }
  }
}

bool TerrainCover::Shows(int level, Point square) const {
  if (levels_.empty()) return false;
  // Squares finer than the finest level take the answer of the one around them: if that is level
  // 5, column 13 of level 7 looks at column 3.
  const int finer = std::max<int>(level - (levels_.size() - 1), 0);
  level -= finer;
  return levels_[level][((square.y >> finer) << level) + (square.x >> finer)];
}

void TerrainLayer::Read(const DocNode& node) {
  node.ReadField("Name", name);
  node.ReadField("Sound", sound);
  if (node.ReadField("TextureFile", texture_file)) texture = LoadTexture(texture_file);
  node.ReadField("Scale", scale);
  node.ReadField("Pan", pan);
  node.ReadField("AlphaRatio", alpha_ratio);
  node.ReadField("SpecularColor", specular_color);
  node.ReadField("SpecularPower", specular_power);
  node.ReadField("LightEnable", light_enable);

  // map_file isn't read from the node, so it has to be set beforehand. A file that is absent,
  // empty or damaged leaves the earlier map in place.
  const std::optional<std::string> bytes = ReadWholeFile(map_file);
  if (!bytes || bytes->empty()) return;
  if (std::optional<TerrainMap> read = TerrainMap::Read(*bytes)) {
    map = std::move(*read);
  } else {
    DebugLog("DcTerrain: the map %s is damaged", map_file.c_str());
  }
}

}  // namespace quorli
