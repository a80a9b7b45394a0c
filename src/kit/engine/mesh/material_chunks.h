#pragma once

// The materials of mesh and world files.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kit/engine/mesh/chunk_serializer.h"
#include "kit/engine/mesh/render_material.h"

namespace quorli {

// A material as a file holds it: its textures are names.
struct MaterialRecord {
  enum Address : uint8_t { kClamp, kWrap };
  // The elements 11, 12, 21, 22, 41 and 42 of a texture matrix.
  using Transform = std::array<float, 6>;
  static constexpr Transform kNoTransform = {1, 0, 0, 1, 0, 0};

  struct Layer {
    std::string texture = {};
    std::string alpha_map = {};  // Not for the base.
    uint8_t address_u = kClamp;
    uint8_t address_v = kClamp;
    uint8_t coord_set = 0;
    Transform transform = kNoTransform;

    friend bool operator==(const Layer&, const Layer&) = default;
  };

  static MaterialRecord Describe(const RenderMaterial& material);

  DxMaterial surface = {};
  std::array<Layer, 1 + LayeredMaterial::kLayerCount> layers = {};  // The base is the first.
  // Only for a material of one layer.
  std::string env_map = {};
  std::string bump_map = {};
  float bump_scale = 1;

  friend bool operator==(const MaterialRecord&, const MaterialRecord&) = default;
};

// Loads the textures too; a missing one is logged, and the material does without it.
std::optional<OwnedMaterials> ReadMaterialSet(ChunkReader& parent, bool with_light_maps);
void WriteMaterialSet(ChunkWriter& out, std::span<const MaterialRecord> materials);
std::vector<MaterialRecord> DescribeMaterials(MaterialSpan materials);

}  // namespace quorli
