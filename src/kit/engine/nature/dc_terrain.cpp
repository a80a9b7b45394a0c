/*
 * Builds a terrain from its description and companion files, or as level ground, and takes it down
 * again. Load hands the parsed description to Serialize, which clears the old terrain and then
 * reads the shape, the layers, the node tree and the river, in that order, since each step uses
 * results of earlier ones. Create checks its arguments first and joins the same path at SetShape,
 * which sets up the matrices and buffers. Invalidate and Restore drop and rebuild the alpha
 * textures, while the maps behind them stay in memory.
 */
#include "kit/engine/nature/dc_terrain.h"

#include <bit>
#include <set>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

constexpr int kSetupMapSize = 32;

// The terrain "Hill" with kind "alphamap" and index 2 gives "Hill.alphamap2.dib".
std::string MapFileName(const std::string& terrain, const char* kind, int index) {
  return terrain + "." + kind + std::to_string(index) + ".dib";
}

// SetShape inverts the matrix made from these values, and a scale of 0 on any axis would leave it
// without an inverse.
bool IsUsablePlace(Vector3 position, Vector3 scale) {
  return IsFinite(position) && IsFinite(scale) && std::min({scale.x, scale.y, scale.z}) > 0;
}

// The limit keeps indices within fixed arrays: of 14 auxiliary elements, the first 12 are
// returned. The span points into the node, which must outlive it.
std::span<const DocNode> ChildrenOf(const DocNode& node, std::string_view list, size_t most) {
  const DocNode* found = node.Find(list);
  if (!found) return {};
  return std::span(found->children()).first(std::min(found->children().size(), most));
}

}  // namespace

bool DcTerrain::Load(const std::string& path) {
  const FileDirectoryScope folder(path);
  DocNode description;
  const bool is_read =
      description.Load(folder.file_name()) && Serialize(TextForm::Reading(description));
  // Of every other fault the readers have told.
  if (!is_read && !File(folder.file_name(), "rb")) {
    DebugLog("DcTerrain: %s can't be read.", path.c_str());
  }
  name_ = path;
  return is_read;
}

bool DcTerrain::Serialize(TextForm form) {
  if (form.saving()) return false;
  // Taken before Clear replaces the height field, so that the former size serves when the
  // description gives none.
  int32_t size_x = heights_.size_x();
  int32_t size_z = heights_.size_z();
  Clear();
  form.Field("Name", terrain_name_);
  form.Field("DataFolder", data_folder_);
  form.Field("SpecularEnabled", specular_enabled);
  form.Field("SpecularColor", specular_color);
  form.Field("SpecularPower", specular_power);
  // The new place goes straight into the members, where ReadShape checks and uses it. This copy
  // undoes that if the shape is refused.
  const std::pair old_place(position_, scale_);
  form.Field("Position", position_);
  form.Field("Scale", scale_);
  if (std::string size; form.Field("HeightmapSize", size)) {
    // The inner call reads the x size and passes the rest of the text on for the z size.
    ReadValue(ReadValue(size, size_x), size_z);
  }
  form.Field("MeshQuality", mesh_quality);
  form.Field("SkirtHeight", skirt_height);

  // No return may come between the push and the pop, or the working directory would stay changed.
  PushDirectory();
  if (!data_folder_.empty()) GetFileSystem().ChangeDirectory(data_folder_);
  const bool has_shape = ReadShape(form.node(), size_x, size_z);
  if (has_shape) {
    ReadLayers(form.node());
    ReadNodeCache();
  }
  PopDirectory();
  if (!has_shape) {
    std::tie(position_, scale_) = old_place;
    return false;
  }

  // Comes after ReadLayers, which fills the water map that Build turns into cells.
  if (const auto river = form.Child("River")) {
    river_ = std::make_unique<DcRiver>();
    river_->Serialize(*river);
    river_->Build(aux_layers_[kWaterLayer].map);
  }
  if (const auto effect = form.Child("WaterEffect")) water_effect_.Serialize(*effect);
  return true;
}

bool DcTerrain::ReadShape(const DocNode& description, int size_x, int size_z) {
  const auto refuse = [&](const char* reason) {
    DebugLog("DcTerrain: refused %s: %s", terrain_name_.c_str(), reason);
    return false;
  };
  if (!IsUsablePlace(position_, scale_)) return refuse("impossible position or scale");
  const std::string file = ReadWholeFile(terrain_name_ + ".heightmap.dib").value_or("");
  std::optional<HeightField> heights = HeightField::Read(file, size_x, size_z);
  if (!heights) return refuse("no height map of that size");
  // Clear keeps the chunk size of the tree, so the previous one is the default here.
  int32_t chunk_size = tree_.chunk_size();
  description.ReadField("ChunkSize", chunk_size);
  std::optional<TerrainTree> tree = TerrainTree::For(*heights, chunk_size);
  if (!tree) return refuse("impossible chunk size");
  // Height field and tree are both complete before either member changes.
  SetShape(std::move(*heights), std::move(*tree));
  return true;
}

void DcTerrain::SetShape(HeightField heights, TerrainTree tree) {
  heights_ = std::move(heights);
  tree_ = std::move(tree);
  const float side = heights_.longer_side();
  // Terrain space is scaled by the longer side on both ground axes, so cells keep their
  // proportions on oblong maps. With a longer side of 32 and a scale of {2, 256, 2}, one terrain
  // unit becomes 64 world units across and 256 up. The translation comes after the scaling, so the
  // position itself isn't scaled.
  to_world_ = Matrix::Scaling(scale_ * Vector3{side, 1, side});
  to_world_.PostTranslate(position_);
  to_terrain_ = to_world_.Inverse();
  CreateBuffers();
  uses_shadow_color_ = CreateShadowColorTexture();
  SetRestorable(true);
}

void DcTerrain::ReadLayers(const DocNode& description) {
  for (const DocNode& element : ChildrenOf(description, "Layers", kMaxTerrainLayers)) {
    // This reference holds only until the next emplace_back, which may move the layers.
    TerrainLayer& layer = layers_.emplace_back();
    layer.map_file = MapFileName(terrain_name_, "alphamap", layers_.size() - 1);
    layer.Read(element);
  }
  CreateLayerTextures(true);

  if (PackedColor color = 0; description.ReadField("ShadowColor", color)) SetShadowColor(color);
  for (int i = 0; const DocNode& element : ChildrenOf(description, "AuxLayers", kAuxLayerCount)) {
    TerrainLayer& layer = aux_layers_[i];
    layer.map_file = MapFileName(terrain_name_, "auxmap", i);
    layer.Read(element);
    // The increment sits in the last statement because the lines above still need the old index.
    layer.is_editable = i++ != kSetupLayer;
  }
  TerrainLayer& light_map = aux_layers_[kLightMapLayer];
  if (light_map.map.IsEmpty()) return;
  light_map.is_drawable = true;
  light_map.texture = MakeRef<DcTexture>();
  // The light map shows the shadow colour texture that SetShape created, so the shape has to be
  // set before the layers are read.
  light_map.texture->SetDeviceTexture(RefPtr(GetShadowColorTexture()));
  EnableAuxLayer(kLightMapLayer, true);
}

// Needs the layers in place: their count is checked against the cache, and Build measures them
// when the cache is missing or doesn't fit. Only a cache that exists but doesn't fit is logged.
void DcTerrain::ReadNodeCache() {
  const std::string file = terrain_name_ + ".chunk";
  const std::string cache = ReadWholeFile(file).value_or("");
  if (!tree_.ReadCache(cache, layer_count())) {
    if (!cache.empty()) DebugLog("DcTerrain: %s doesn't fit the terrain", file.c_str());
    tree_.Build(heights_, layers_);
  }
  is_tree_outdated_ = false;
}

bool DcTerrain::Create(std::string name, int size_x, int size_z, int chunk_size, Vector3 position,
                       Vector3 scale) {
  for (const int size : {size_x, size_z, chunk_size}) {
    if (size < chunk_size || size > HeightField::kMaxSide) return false;
    // The lowest int has a single bit set when taken as unsigned, so the sign needs its own test.
    // Zero has no bit set and fails the first one.
    if (!std::has_single_bit<unsigned>(size) || size < 0) return false;
  }
  if (!IsUsablePlace(position, scale)) return false;
  HeightField heights(size_x, size_z);
  std::optional<TerrainTree> tree = TerrainTree::For(heights, chunk_size);
  if (!tree) return false;

  // Everything that can be refused has been checked by now, so a failed call leaves the present
  // terrain as it was. SetName must follow Clear, which wipes the map file names of the auxiliary
  // layers.
  Clear();
  SetName(name.empty() ? "TerrainName" : std::move(name));
  position_ = position;
  scale_ = scale;
  SetShape(std::move(heights), std::move(*tree));
  TerrainLayer& nav = aux_layers_[kNavLayer];
  nav.name = "NavLayer";
  nav.is_editable = true;
  nav.map = TerrainMap::OfBytes(nav.alpha_ratio * size_x, nav.alpha_ratio * size_z,
                                TerrainMap::kThreshold);
  TerrainLayer& setup = aux_layers_[kSetupLayer];
  setup.name = "SetupLayer";
  setup.map = TerrainMap::OfBytes(kSetupMapSize, kSetupMapSize, TerrainMap::kThreshold);
  return true;
}

// The scale is that of one cell: a box 64 wide gives 64 / 32 = 2. A box that is flat on any axis
// gives a scale of 0, which Create refuses.
bool DcTerrain::CreateEmpty(const BoundingBox& box) {
  constexpr int kSize = 32;
  return Create("Empty", kSize, kSize, kSize / 2, box.min, box.size() / kSize);
}

void DcTerrain::Clear() {
  river_.reset();
  layers_.clear();
  aux_layers_ = {};
  heights_ = {};
  tree_ = *TerrainTree::For(heights_, tree_.chunk_size());
  indices_ = nullptr;
  meshes_.clear();
  SetRestorable(false);
  // The exchange resets the flag as it reads it, so a repeated Clear, such as the destructor's,
  // releases the texture just once.
  if (std::exchange(uses_shadow_color_, false)) ReleaseShadowColorTexture();
}

// Changes the names in memory only and leaves files on disk alone.
void DcTerrain::SetName(std::string name) {
  terrain_name_ = std::move(name);
  name_ = terrain_name_ + ".terrain.xml";
  for (int i = 0; i < layer_count(); ++i) {
    layers_[i].map_file = MapFileName(terrain_name_, "alphamap", i);
  }
  for (int i = 0; i < kAuxLayerCount; ++i) {
    aux_layers_[i].map_file = MapFileName(terrain_name_, "auxmap", i);
  }
}

void DcTerrain::Invalidate() {
  for (TerrainLayer& layer : layers_) layer.alpha_texture = nullptr;
}

void DcTerrain::Restore() {
  // Only the textures were lost: the tree needn't be measured again.
  const bool was_outdated = is_tree_outdated_;
  CreateLayerTextures(true);
  // CreateLayerTextures can mark the tree as outdated, so the earlier state is put back.
  is_tree_outdated_ = was_outdated;
  for (int i = 0; i < kAuxLayerCount; ++i) EnableAuxLayer(i, aux_layers_[i].is_enabled);
}

ResourceStats DcTerrain::GetResourceStats() const {
  ResourceStats stats = river_ ? river_->GetResourceStats() : ResourceStats{};
  // Null counts as seen from the start, so one test skips both shared textures and layers without
  // any.
  std::set<const DcTexture*> counted{nullptr};
  // Auxiliary layers count down from -1, so the twelve of them run from -12 to -1 and the painted
  // ones follow from 0.
  for (int index = -kAuxLayerCount; index < layer_count(); ++index) {
    const TerrainLayer& layer = *FindLayer(index);
    stats.texture_bytes += layer.map.width() * layer.map.height();
    if (index >= 0 && counted.insert(layer.texture.get()).second) {
      stats.texture_bytes += layer.texture->GetMemorySize();
    }
  }
  stats.texture_bytes += water_effect_.GetTextureBytes();
  for (const auto& [place, mesh] : meshes_) stats.vertex_bytes += mesh.vertices->size();
  if (indices_) stats.index_bytes += indices_->size();
  stats.other_bytes += sizeof *this + heights_.memory_size();
  return stats;
}

}  // namespace quorli
