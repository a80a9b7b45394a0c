// The terrain's maps and node cache, blade files and PVR textures: each reader gets the same bytes.
#include "kit/engine/device/pvrtc.h"
#include "kit/engine/device/texture_file.h"
#include "kit/engine/nature/grass_field.h"
#include "kit/engine/nature/terrain_tree.h"

// Each reader gets the input from its first byte, and one that refuses it doesn't keep the next
// from trying.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  TerrainLayer layer;
  // A map that can't be read becomes an empty one, so the tree below still has a layer.
  layer.map = TerrainMap::Read(bytes).value_or(TerrainMap());
  layer.map.MakeTexture();
  if (const auto heights = HeightField::Read(bytes, 4, 2)) {
    TerrainTree tree = *TerrainTree::For(*heights, 2);
    // Build runs only for a refused cache, so one input takes one way or the other.
    if (!tree.ReadCache(bytes, 1)) tree.Build(*heights, {&layer, 1});
    heights->Intersect({-1, 1, 0}, {1, 0, 0.5f}, [](Vector3) { return true; });
  }
  if (const auto blades = ReadBladeFile(bytes)) {
    GrassField field;
    field.AddBlades(*blades);
    field.PickBlade({-9, 1, -9}, {9, 1, 9});
  }
  if (const auto image = ReadPvrImage(bytes)) {
    // Needs an image with at least one level.
    const PvrImage::Level& level = image->levels.front();
    DecodePvrtc(level.bytes, level.width, level.height, FormatBitsPerPixel(image->format));
  }
  return 0;
}
