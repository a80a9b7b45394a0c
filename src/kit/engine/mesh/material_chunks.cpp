/*
 * Turns the material chunks of a file into render materials and back. On the way in, each material
 * starts as a plain one and is replaced by a richer kind as its inner chunks call for it, so the
 * readers take the owning pointer by reference. On the way out, the live materials are first
 * described as records, with names in place of textures, and only the records are written. The
 * values in a chunk are found by order alone, so each reader must match its writer field by field.
 */
#include "kit/engine/mesh/material_chunks.h"

#include <algorithm>

namespace quorli {
namespace {

using Layer = MaterialRecord::Layer;

// The material as that kind: itself, or a replacement with its plain part.
template <typename Kind>
Kind& ConvertTo(std::unique_ptr<RenderMaterial>& material) {
  // The new object copies only the plain part of the old one, which is then destroyed. References
  // into the old material end here, and going from one rich kind to another drops what the first
  // had added, such as layers or an environment map.
  if (!dynamic_cast<Kind*>(material.get())) material = std::make_unique<Kind>(*material);
  return static_cast<Kind&>(*material);
}

// Null stands for two cases, an empty name and a failed load, and only the second is reported.
RefPtr<DcTexture> LoadMap(const ChunkReader& in, const char* what, const std::string& name) {
  if (name.empty()) return nullptr;
  RefPtr<DcTexture> texture = LoadTexture(name);
  if (!texture) in.Report(std::string("Read ") + what + " " + name + " failed.");
  return texture;
}

// A code that is neither of the two leaves the address mode as the texture had it.
void SetAddress(TextureAddress& address, uint8_t code) {
  if (code == MaterialRecord::kClamp) address = TextureAddress::kClamp;
  if (code == MaterialRecord::kWrap) address = TextureAddress::kWrap;
}

// The identity becomes no matrix at all. Otherwise {2, 0, 0, 2, 0.5, 0} gives a matrix that
// doubles both coordinates and holds 0.5 in element 41.
std::optional<Matrix> ToMatrix(const MaterialRecord::Transform& t) {
  if (t == MaterialRecord::kNoTransform) return std::nullopt;
  return Matrix::FromRows({t[0], t[1], 0}, {t[2], t[3], 0}, {0, 0, 1}, {t[4], t[5], 0});
}

RefPtr<DcTexture> LoadAlphaMap(const ChunkReader& in, const std::string& name,
                               const DcTexture& layer) {
  RefPtr<DcTexture> map = LoadMap(in, "alpha map", name);
  if (!map) return nullptr;
  // When the mask is the very texture of the layer, converting it would change the layer too, so
  // it is left alone. A failed conversion is reported, but the map is still used.
  if (map != &layer && !map->HasAlpha() && !map->ConvertToAlphaMap()) {
    in.Report("convert alpha map " + name + " failed.");
  }
  map->address_u = layer.address_u;
  map->address_v = layer.address_v;
  return map;
}

// False means a broken chunk and ends the whole read. A texture that can't be loaded, or one layer
// too many, is reported and still gives true.
bool ReadDiffuseMap(ChunkReader& parent, std::unique_ptr<RenderMaterial>& material, int index) {
  auto in = parent.ReadChunk(ChunkId::kDiffuseMap, "diffuse-map");
  if (!in) return false;
  // The members of a braced list are evaluated from first to last, which makes these reads follow
  // the order in the file.
  Layer record{.texture = in->ReadString(),
               .address_u = in->Read<uint8_t>(),
               .address_v = in->Read<uint8_t>(),
               .coord_set = in->Read<uint8_t>(),
               .transform = in->Read<MaterialRecord::Transform>()};
  // The mask's name is optional and comes last, so bytes left over in the chunk are the sign that
  // there is one.
  if (index > 0 && in->remaining() > 0) record.alpha_map = in->ReadString();
  if (!in->Check()) return false;
  if (index > LayeredMaterial::kLayerCount) {
    in->Report("number of diffuse map exceeding MAX_DUAL_TEXTURES.");
    return true;
  }

  const RefPtr<DcTexture> texture = LoadMap(*in, "texture", record.texture);
  if (texture) {
    // The address modes live on the texture and not in the material, so materials that hold the
    // same texture object share them.
    SetAddress(texture->address_u, record.address_u);
    SetAddress(texture->address_v, record.address_v);
  }
  if (index == 0) {
    material->textures[0] = texture;
    material->tex_coord_set = record.coord_set;
    material->texture_matrix = ToMatrix(record.transform);
  } else {
    // Index 0 is the base, so the second diffuse map of the file, with index 1, goes to layers[0].
    ConvertTo<LayeredMaterial>(material).layers[index - 1] = {
        .texture = texture,
        .mask = texture ? LoadAlphaMap(*in, record.alpha_map, *texture) : nullptr,
        .tex_coord_set = record.coord_set,
        .matrix = ToMatrix(record.transform)};
  }
  return true;
}

bool ReadBumpEnvMap(ChunkReader& parent, std::unique_ptr<RenderMaterial>& material) {
  auto in = parent.ReadChunk(ChunkId::kBumpEnvMap, "bump-env-map");
  if (!in) return false;
  // Each field exists only if the one before it was not empty: no environment name means no bump
  // name, and no bump name means no scale.
  const std::string env_name = in->ReadString();
  const std::string bump_name = env_name.empty() ? "" : in->ReadString();
  const float bump_scale = bump_name.empty() ? 1 : in->Read<float>();
  if (!in->Check()) return false;

  RefPtr<DcTexture> env_map = LoadMap(*in, "enviornment map", env_name);
  // Without the environment map the material keeps its present kind, and the bump map is not even
  // loaded.
  if (!env_map) return true;
  auto& shiny = ConvertTo<EnvMapMaterial>(material);
  shiny.env_texture = std::move(env_map);
  shiny.bump_texture = LoadMap(*in, "bump map", bump_name);
  shiny.factor = bump_scale;
  DcTexture* bumps = shiny.bump_texture.get();
  if (bumps && !bumps->is_converted() && !bumps->ConvertHeightMapFormat(HeightMapKind::kBump)) {
    in->Report("convert bump map " + bump_name + " failed.");
  }
  return true;
}

bool ReadLightMap(ChunkReader& parent, std::unique_ptr<RenderMaterial>& material) {
  auto in = parent.ReadChunk(ChunkId::kLightMap, "light-map-map");
  if (!in) return false;
  // The chunk holds just the coordinate set. The light map itself is handed over later, when an
  // object prepares its materials for drawing.
  ConvertTo<LightMapMaterial>(material).SetCoordSet(in->Read<uint8_t>());
  return in->Check();
}

std::unique_ptr<RenderMaterial> ReadMaterial(ChunkReader& parent, bool with_light_maps) {
  auto in = parent.ReadChunk(ChunkId::kMaterial, "material");
  if (!in) return nullptr;
  auto material = std::make_unique<RenderMaterial>();
  // This reference is good only until the loop below, where the material may be replaced by
  // another object.
  DxMaterial& surface = material->surface;
  surface.diffuse = in->Read<Color>();
  surface.specular = ToColor(in->Read<Vector3>());
  surface.power = in->Read<float>();
  surface.ambient = ToColor(in->Read<Vector3>());
  surface.emissive = ToColor(in->Read<Vector3>());

  bool ok = in->Check();
  // The inner chunks are told apart by their ids. Only diffuse maps are counted, as their order is
  // what numbers the layers.
  for (int layers = 0; ok && in->remaining() > 0;) {
    const ChunkId id = in->PeekChunkId();
    if (id == ChunkId::kDiffuseMap) {
      ok = ReadDiffuseMap(*in, material, layers++);
    } else if (id == ChunkId::kBumpEnvMap) {
      ok = ReadBumpEnvMap(*in, material);
    } else if (id == ChunkId::kLightMap && with_light_maps) {
      ok = ReadLightMap(*in, material);
    } else {
      // Chunks with other ids end up here, and so do light maps when the caller doesn't want them.
      ok = in->SkipChunk();
    }
  }
  return ok ? std::move(material) : nullptr;
}

std::string NameOf(const RefPtr<DcTexture>& texture) { return texture ? texture->name() : ""; }

Layer DescribeLayer(const DcTexture& texture, uint8_t coord_set,
                    const std::optional<Matrix>& matrix) {
  const auto code = [](TextureAddress address) {
    return address == TextureAddress::kWrap ? MaterialRecord::kWrap : MaterialRecord::kClamp;
  };
  // A texture without a matrix is written with the identity's elements, which ToMatrix turns back
  // into no matrix.
  const auto& m = (matrix ? *matrix : kIdentityMatrix).m;
  return {.texture = texture.name(),
          .address_u = code(texture.address_u),
          .address_v = code(texture.address_v),
          .coord_set = coord_set,
          .transform = {m[0][0], m[0][1], m[1][0], m[1][1], m[3][0], m[3][1]}};
}

void WriteMaterial(ChunkWriter& out, const MaterialRecord& material) {
  const ChunkWriter::Chunk chunk(out, ChunkId::kMaterial);
  out.Write(material.surface.diffuse);
  out.Write(Rgb(material.surface.specular));
  out.Write(material.surface.power);
  out.Write(Rgb(material.surface.ambient));
  out.Write(Rgb(material.surface.emissive));

  int layer_count = 0;
  for (const Layer& layer : material.layers) {
    // The file doesn't number the layers, so one without a texture name takes no place in the
    // order.
    if (layer.texture.empty()) continue;
    ++layer_count;
    const ChunkWriter::Chunk map(out, ChunkId::kDiffuseMap);
    out.WriteString(layer.texture);
    out.WriteArray(std::array{layer.address_u, layer.address_v, layer.coord_set});
    out.Write(layer.transform);
    if (!layer.alpha_map.empty()) out.WriteString(layer.alpha_map);
  }
  // An environment map is written only for a material of at most one layer.
  if (layer_count > 1 || material.env_map.empty()) return;
  const ChunkWriter::Chunk map(out, ChunkId::kBumpEnvMap);
  out.WriteString(material.env_map);
  // The bump name is written even when empty, because ReadBumpEnvMap expects it after every
  // environment name that isn't empty.
  out.WriteString(material.bump_map);
  if (!material.bump_map.empty()) out.Write(material.bump_scale);
}

}  // namespace

MaterialRecord MaterialRecord::Describe(const RenderMaterial& material) {
  MaterialRecord record{material.surface};
  if (!material.textures[0]) return record;
  record.layers[0] =
      DescribeLayer(*material.textures[0], material.tex_coord_set, material.texture_matrix);
  if (const auto* layered = dynamic_cast<const LayeredMaterial*>(&material)) {
    // The first layer without a texture ends the list, even if later ones have one.
    for (size_t i = 0; i < layered->layers.size() && layered->layers[i].texture; ++i) {
      const LayeredMaterial::Layer& layer = layered->layers[i];
      record.layers[i + 1] = DescribeLayer(*layer.texture, layer.tex_coord_set, layer.matrix);
      record.layers[i + 1].alpha_map = NameOf(layer.mask);
    }
  } else if (const auto* shiny = dynamic_cast<const EnvMapMaterial*>(&material)) {
    record.env_map = NameOf(shiny->env_texture);
    record.bump_map = NameOf(shiny->bump_texture);
    record.bump_scale = shiny->factor;
  }
  return record;
}

std::optional<OwnedMaterials> ReadMaterialSet(ChunkReader& parent, bool with_light_maps) {
  auto in = parent.ReadChunk(ChunkId::kMaterialSet, "material set");
  if (!in) return std::nullopt;
  const size_t count = in->Read<uint16_t>();
  if (!in->Check()) return std::nullopt;
  OwnedMaterials materials;
  while (materials.size() < count) {
    // One bad material fails the whole set, so a caller never gets fewer materials than the file's
    // count.
    if (!materials.emplace_back(ReadMaterial(*in, with_light_maps))) return std::nullopt;
  }
  return materials;
}

void WriteMaterialSet(ChunkWriter& out, std::span<const MaterialRecord> materials) {
  const ChunkWriter::Chunk chunk(out, ChunkId::kMaterialSet);
  out.WriteCount<uint16_t>(materials.size());
  for (const MaterialRecord& material : materials) WriteMaterial(out, material);
}

std::vector<MaterialRecord> DescribeMaterials(MaterialSpan materials) {
  std::vector<MaterialRecord> records;
  for (const auto& material : materials) records.push_back(MaterialRecord::Describe(*material));
  return records;
}

}  // namespace quorli
