/*
 * Keeps the terrain's texture layers and answers what lies at a place. Indices from 0 up stand for
 * layers_, bottom to top, and negative ones for aux_layers_; AuxIndex converts between such an
 * index and the place in the array. Painting changes a layer's map alone: the alpha texture and
 * the cover follow when CreateLayerTextures or EnableAuxLayer makes them anew. Changes to the set
 * or order of layers also mark the tree, which DrawGround then rebuilds.
 */
#include <algorithm>
#include <cmath>

#include "kit/base/debug_log.h"
#include "kit/engine/device/texture_cache.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

constexpr uint8_t kOpaque = 255;

bool IsWeatherLayer(int aux_layer) {
  return aux_layer >= DcTerrain::kFirstWeatherLayer && aux_layer <= DcTerrain::kLastWeatherLayer;
}

void MakeAlphaTexture(TerrainLayer& layer) {
  layer.alpha_texture = layer.map.MakeTexture();
  // The cover tells FillIndices where the layer shows, so it has to come from the same state of
  // the map as the texture.
  layer.cover = TerrainCover(layer.map);
  if (!layer.alpha_texture)
    DebugLog("DcTerrain: Fail to create alpha map %s", layer.map_file.c_str());
}

void MakeBitLayer(TerrainLayer& layer, std::string name, const HeightField& heights) {
  layer.name = std::move(name);
  layer.alpha_ratio = 1;
  layer.is_editable = true;
  layer.map = TerrainMap::OfBits(heights.size_x(), heights.size_z());
}

}  // namespace

const TerrainLayer* DcTerrain::FindLayer(int index) const {
  if (index < -kAuxLayerCount || index >= layer_count()) return nullptr;
  return index < 0 ? &aux_layers_[AuxIndex(index)] : &layers_[index];
}

uint8_t DcTerrain::ValueAt(GroundPoint in_terrain, int index) const {
  const TerrainLayer* layer = FindLayer(index);
  return layer ? layer->map.Get(layer->map.CellAt(in_terrain.x, in_terrain.z)) : 0;
}

uint8_t DcTerrain::AlphaAt(float x, float z, int index) const {
  return ValueAt(ToTerrain(x, z), index);
}

uint8_t DcTerrain::AuxValueAt(float x, float z, int aux_layer) const {
  const TerrainLayer* layer = FindLayer(AuxIndex(aux_layer));
  return layer && layer->is_editable ? AlphaAt(x, z, AuxIndex(aux_layer)) : 0;
}

int DcTerrain::WeatherAt(float x, float z) const {
  return AlphaAt(x, z, AuxIndex(kFirstWeatherLayer)) >= TerrainMap::kThreshold;
}

bool DcTerrain::IsWalkableAt(float x, float z) const {
  return AlphaAt(x, z, AuxIndex(kNavLayer)) > TerrainMap::kBlank;
}

bool DcTerrain::TestWalkLine(Vector3 start, Vector3 end, Vector3* stop) const {
  const TerrainMap& map = aux_layers_[kNavLayer].map;
  const Vector3 from = to_terrain_.TransformPoint(start);
  const Vector3 to = to_terrain_.TransformPoint(end);
  // The stretch of the line over the unit square, as two fractions of it. If there is none, or no
  // map, the result is false and stop stays as it was.
  const auto part = ClipToGround(from, to, 1, 1);
  if (map.IsEmpty() || !part) return false;

  // One step for each column or row, whichever are more.
  const auto point_at = [&](float t) {
    return GroundPoint::Below(Lerp(from, to, Lerp(part->first, part->second, t)));
  };
  const auto cell_at = [&](float t) { return map.CellAt(point_at(t).x, point_at(t).z); };
  // From cell (2, 3) to (7, 5) there are 5 steps, looked at from t 0.2 on. The start's own cell
  // isn't tested unless the line also ends there, so one can walk out of a blocked cell.
  const Point way = cell_at(1) - cell_at(0);
  const int steps = std::max(std::abs(way.x), std::abs(way.y));
  int taken = 0;
  while (taken < steps && map.Get(cell_at((taken + 1.f) / steps)) > TerrainMap::kBlank) ++taken;
  if (taken == steps && ValueAt(GroundPoint::Below(to), AuxIndex(kNavLayer)) > TerrainMap::kBlank) {
    return true;
  }
  if (stop) {
    const GroundPoint last = point_at(steps > 0 ? static_cast<float>(taken) / steps : 0);
    const float height = heights_.NearestHeight(last.x, last.z);
    *stop = taken == 0 ? start : to_world_.TransformPoint(last.AtHeight(height));
  }
  return false;
}

std::vector<uint8_t> DcTerrain::VisibleWeights(float x, float z) const {
  std::vector<uint8_t> weights(layers_.size());
  int uncovered = kOpaque;
  // From the top down, each layer takes its share of what those above leave free. Alphas of 255,
  // 100 and 128 from the bottom up give 78, 49 and 128: the top one leaves 127, and 100 * 127 /
  // 255 is 49.
  for (int n = layer_count() - 1; n >= 0; --n) {
    weights[n] = AlphaAt(x, z, n) * uncovered / kOpaque;
    uncovered -= weights[n];
  }
  return weights;
}

int DcTerrain::TopLayerAt(float x, float z, uint8_t* weight) const {
  const std::vector<uint8_t> weights = VisibleWeights(x, z);
  // Searching backwards lets the upper of two equal layers win. Without layers the result is -1,
  // which is why SoundAt checks for that before it uses the index.
  const auto top = std::max_element(weights.rbegin(), weights.rend());
  if (weight) *weight = weights.empty() ? 0 : *top;
  return weights.rend() - top - 1;
}

std::string DcTerrain::DominantTextureAt(float x, float z) const {
  const std::vector<uint8_t> weights = VisibleWeights(x, z);
  const auto most = std::ranges::max_element(weights);
  return weights.empty() || *most == 0 ? "" : layers_[most - weights.begin()].texture_file;
}

std::string DcTerrain::SoundAt(float x, float z) const {
  return layers_.empty() ? "" : layers_[TopLayerAt(x, z)].sound;
}

void DcTerrain::PlaySoundAt(float x, float z) {
  std::string sound = SoundAt(x, z);
  if (owner() && !sound.empty()) owner()->PostEvent({0, "playsound", std::move(sound)});
}

bool DcTerrain::AddLayer(std::string name, int ratio) {
  if (layer_count() >= kMaxTerrainLayers) return false;
  // The ratio is map cells per height sample, and the map has to fit into one texture: a limit of
  // 2048 with 512 samples would allow up to 4.
  if (ratio < 1 || ratio > DxDevice::kMaxTextureSize / heights_.longer_side()) return false;
  // The bottom layer starts opaque, since ground is a hole where it is blank. Later ones start
  // blank and hide nothing until they are painted.
  const uint8_t value = layers_.empty() ? kOpaque : TerrainMap::kBlank;
  TerrainLayer& layer = layers_.emplace_back();
  layer.name = std::move(name);
  layer.alpha_ratio = ratio;
  layer.map = TerrainMap::OfBytes(ratio * heights_.size_x(), ratio * heights_.size_z(), value);
  CreateLayerTextures(false);
  return true;
}

bool DcTerrain::RemoveLayer(int index) {
  if (index < 0 || index >= layer_count()) return false;
  layers_.erase(layers_.begin() + index);
  // The tree's nodes name their layers by index, and the layers after this one have moved down.
  return is_tree_outdated_ = true;
}

bool DcTerrain::SwapLayers(int i, int j) {
  if (std::min(i, j) < 0 || std::max(i, j) >= layer_count()) return false;
  if (i != j) std::swap(layers_[i], layers_[j]);
  return is_tree_outdated_ = true;
}

bool DcTerrain::SetLayerTexture(int index, const std::string& file) {
  TerrainLayer* layer = MutableLayer(index);
  if (!layer) return false;
  // The old texture is let go before the purge and the load, so that both needn't be in memory at
  // once. If loading fails, the layer stays without a texture.
  layer->texture = nullptr;
  if (TextureCache* cache = TextureCache::Current()) cache->PurgeUnused();
  layer->texture = LoadTexture(file);
  if (!layer->texture) {
    DebugLog("DcTerrain: Fail to create texture %s", file.c_str());
    return false;
  }
  layer->texture_file = file;
  return true;
}

void DcTerrain::SetLayerSpecular(int index, PackedColor color, float power) {
  if (index < 0 || index >= layer_count()) return;
  layers_[index].specular_color = color;
  layers_[index].specular_power = power;
}

void DcTerrain::SetLayerSound(int index, std::string sound) {
  if (TerrainLayer* layer = MutableLayer(index)) layer->sound = std::move(sound);
}

void DcTerrain::PaintAt(float x, float z, int index, uint8_t value) {
  TerrainLayer* layer = MutableLayer(index);
  if (!layer || (index < 0 && !layer->is_editable)) return;
  const GroundPoint point = ToTerrain(x, z);
  const Point cell = layer->map.CellAt(point.x, point.z);
  // A place has one weather at most.
  if (IsWeatherLayer(AuxIndex(index)) && layer->map.holds_bits() &&
      value >= TerrainMap::kThreshold) {
    for (int i = kFirstWeatherLayer; i <= kLastWeatherLayer; ++i) aux_layers_[i].map.Set(cell, 0);
  }
  layer->map.Set(cell, value);
}

// x and z go to CellAt as they are, so they are terrain coordinates, not world ones as in PaintAt.
// With layers 0 to 3 and layer 2 opaque, 3 and 2 stay and 1 is blanked. Layer 0 is never touched,
// as it says where the ground has holes.
void DcTerrain::ClearHiddenLayers(float x, float z) {
  bool is_covered = false;
  for (int n = layer_count() - 1; n > 0; --n) {
    TerrainLayer& layer = layers_[n];
    const Point cell = layer.map.CellAt(x, z);
    if (is_covered) {
      layer.map.Set(cell, TerrainMap::kBlank);
    } else {
      is_covered = layer.texture && !layer.texture->HasAlpha() && layer.map.Get(cell) == kOpaque;
    }
  }
}

void DcTerrain::CreateLayerTextures(bool all) {
  if (layers_.empty()) return;
  // Without all, this is only the layer that AddLayer has just appended. last(1) needs one to be
  // there, hence the check above.
  for (TerrainLayer& layer : std::span(layers_).last(all ? layers_.size() : 1)) {
    MakeAlphaTexture(layer);
  }
  is_tree_outdated_ = true;
}

void DcTerrain::EnableAuxLayer(int aux_layer, bool enable) {
  TerrainLayer* layer = MutableLayer(AuxIndex(aux_layer));
  if (!layer || !layer->is_drawable) return;
  layer->is_enabled = enable;
  if (enable) {
    MakeAlphaTexture(*layer);
  } else {
    layer->alpha_texture = nullptr;
  }
}

bool DcTerrain::CreateWeatherLayer(int aux_layer) {
  if (!IsWeatherLayer(aux_layer)) return false;
  MakeBitLayer(aux_layers_[aux_layer], "WeatherLayer" + std::to_string(aux_layer - 1), heights_);
  return true;
}

bool DcTerrain::DestroyWeatherLayer(int aux_layer) {
  if (!IsWeatherLayer(aux_layer)) return false;
  aux_layers_[aux_layer].map = {};
  return true;
}

bool DcTerrain::CreateWaterLayer() {
  MakeBitLayer(aux_layers_[kWaterLayer], "WATER_LAYER", heights_);
  river_ = std::make_unique<DcRiver>();
  // UINT32_MAX is exact in a double, whereas a float would round it up to 4294967296, one more
  // than 32 bits hold.
  river_->SetGridSize(std::min<double>(scale_.x, UINT32_MAX));
  return true;
}

bool DcTerrain::DestroyWaterLayer() {
  aux_layers_[kWaterLayer].map = {};
  river_.reset();
  return true;
}

}  // namespace quorli
