#pragma once

#include <array>
#include <cfloat>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kit/engine/nature/dc_river.h"
#include "kit/engine/nature/dx_water_effect.h"
#include "kit/engine/nature/terrain_tree.h"
#include "kit/engine/world/world_base.h"

namespace quorli {

class PxObject;
class ViewCamera;

// The ground of an open-air scene: a height field, painted with layers of textures and drawn in
// chunks that get coarser with distance. Arguments are in world space unless they say otherwise.
class DcTerrain : public WorldBase {
 public:
  // The auxiliary layers have fixed roles.
  static constexpr int kNavLayer = 0;
  static constexpr int kSetupLayer = 1;
  static constexpr int kFirstWeatherLayer = 2;
  static constexpr int kLastWeatherLayer = 9;
  static constexpr int kLightMapLayer = 10;
  static constexpr int kWaterLayer = 11;
  static constexpr int kAuxLayerCount = 12;
  // Where an index may name either kind of layer, the auxiliary ones count down from -1.
  static constexpr int AuxIndex(int aux_layer) { return -1 - aux_layer; }

  struct DrawStatistics {
    int nodes = 0;
    int passes = 0;
  };

  ~DcTerrain() override { DcTerrain::Clear(); }

  // --- Files: dc_terrain.cpp ---

  // A terrain that can't be read is left empty.
  bool Load(const std::string& path) override;
  // Terrains are never written.
  bool Save(const std::string&) override { return false; }
  bool Serialize(TextForm form);
  // Level ground without layers. The sizes are powers of two; the scale is that of a cell and of
  // the whole range of heights.
  bool Create(std::string name, int size_x, int size_z, int chunk_size, Vector3 position,
              Vector3 scale);
  bool CreateEmpty(const BoundingBox& box) override;
  void Clear() override;
  // The base name of all its files.
  void SetName(std::string name);
  void Invalidate() override;
  void Restore() override;

  ResourceStats GetResourceStats() const override;

  const HeightField& heights() const { return heights_; }
  const TerrainTree& tree() const { return tree_; }
  Vector3 scale() const { return scale_; }
  DcRiver* river() const { return river_.get(); }
  DxWaterEffect& water_effect() { return water_effect_; }
  // The light map's alpha, for meshes that lie in its shadows. May be null.
  DxTexture* shadow_texture() const { return aux_layers_[kLightMapLayer].alpha_texture.get(); }

  // --- Drawing: dc_terrain_drawing.cpp ---

  void Draw() override;
  // The ground, or the water.
  bool DrawPass(bool water) override;
  // Before the frame's main pass: draws the scene for the river to reflect, if that is in view.
  bool RenderReflection(PxObject& scene);
  void UpdateRiver(float seconds);
  // Of the last time that the ground was drawn.
  DrawStatistics draw_statistics() const { return draw_statistics_; }

  // --- Shape: dc_terrain_shape.cpp ---

  BoundingBox GetBoundingBox() const override;
  float GetHeightAt(float x, float z, bool interpolate = true) const;
  // Of the nearest sample; not normalised.
  Vector3 GetNormalAt(float x, float z) const;
  // In terrain space.
  Vector3 GetSurfaceNormal(float x, float z) const;
  // Moves the nearest sample to the point's height.
  void SetHeightAt(Vector3 point);

  // Segments pass through holes: where the first layer doesn't show.
  float IntersectSegment(Vector3 from, Vector3 to, Triangle* hit = nullptr) const override;
  // Only the first triangle.
  bool ForEachTriangleOnSegment(Vector3 from, Vector3 to,
                                const TriangleCallback& visit) const override;
  // These triangles lie a little above the ground, for what is drawn on them.
  bool ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& visit) const override;
  bool ForEachTriangleInSphere(Vector3 center, float radius,
                               const TriangleCallback& visit) const override;

  // --- Layers: dc_terrain_layers.cpp ---

  int layer_count() const { return layers_.size(); }
  // Null for an index out of range.
  const TerrainLayer* FindLayer(int index) const;
  // 0 without a map.
  uint8_t AlphaAt(float x, float z, int index) const;
  uint8_t AuxValueAt(float x, float z, int aux_layer) const;
  int WeatherAt(float x, float z) const;
  bool IsWalkableAt(float x, float z) const;
  // Whether one can walk straight there. When blocked, `stop` gets the point where the way ends.
  bool TestWalkLine(Vector3 start, Vector3 end, Vector3* stop = nullptr) const;

  // The layer of which most is seen; of equals the upper.
  int TopLayerAt(float x, float z, uint8_t* weight = nullptr) const;
  // Its texture's file; of equals the lower's.
  std::string DominantTextureAt(float x, float z) const;
  std::string SoundAt(float x, float z) const;
  void PlaySoundAt(float x, float z);

  // The first layer covers everything, later ones nothing. The ratio is that of map to height map.
  bool AddLayer(std::string name, int ratio);
  bool RemoveLayer(int index);
  bool SwapLayers(int i, int j);
  bool SetLayerTexture(int index, const std::string& file);
  void SetLayerSpecular(int index, PackedColor color, float power);
  void SetLayerSound(int index, std::string sound);
  // Changes to maps show after CreateLayerTextures.
  void PaintAt(float x, float z, int index, uint8_t value);
  // In terrain space.
  void ClearHiddenLayers(float x, float z);
  // Of all layers, or of the last.
  void CreateLayerTextures(bool all);
  void EnableAuxLayer(int aux_layer, bool enable);
  bool CreateWeatherLayer(int aux_layer);
  bool DestroyWeatherLayer(int aux_layer);
  bool CreateWaterLayer();
  bool DestroyWaterLayer();

  bool specular_enabled = false;
  PackedColor specular_color = 0xFF808080;
  float specular_power = 10;
  // A node is fine enough when its error is less than its distance divided by this.
  float mesh_quality = 20;
  // Skirts hide the cracks between chunks. This is their depth for each unit of distance.
  float skirt_height = 0.1f;

 private:
  struct Chunk;
  struct Block {
    BoundingBox box;
    float lowest = FLT_MAX;  // Without the skirt.
    float steepness = 0;     // Rise over run.

    void Add(const Triangle& triangle);
    bool IsVisible(const ViewCamera& camera) const;
  };
  struct ChunkMesh {
    float skirt = 0;  // How far it hangs down.
    RefPtr<DxVertexBuffer> vertices;
    std::vector<Block> blocks;
  };

  bool ReadShape(const DocNode& description, int size_x, int size_z);
  void ReadLayers(const DocNode& description);
  void ReadNodeCache();
  void SetShape(HeightField heights, TerrainTree tree);

  void CreateBuffers();
  bool DrawGround();
  void DrawWater();
  void SetGroundStates();
  void DrawNode(int level, Point place, Vector3 eye);
  void DrawChunk(const Chunk& chunk);
  const ChunkMesh& MeshOf(const Chunk& chunk);
  ChunkMesh MakeMesh(const Chunk& chunk, float skirt) const;
  int FillIndices(const Chunk& chunk, const TerrainLayer& layer, bool is_first);
  bool CanBlend(const TerrainLayer& first, const TerrainLayer& second) const;
  void DrawBlended(const Chunk& chunk, const TerrainLayer& first, const TerrainLayer& second);
  void DrawLayer(const Chunk& chunk, const TerrainLayer& layer, bool is_first);
  void DrawStages(const Chunk& chunk, const TerrainLayer& layer, bool is_first);

  // Clamped to the unit square.
  GroundPoint ToTerrain(float x, float z) const;
  std::optional<HeightField::Hit> FirstHit(Vector3 from, Vector3 to) const;
  void ForEachTriangleBetween(const BoundingBox& box,
                              const std::function<void(const Triangle&)>& visit) const;

  TerrainLayer* MutableLayer(int index) { return const_cast<TerrainLayer*>(FindLayer(index)); }
  uint8_t ValueAt(GroundPoint in_terrain, int index) const;
  // How much of each layer is seen under those above it.
  std::vector<uint8_t> VisibleWeights(float x, float z) const;

  std::string terrain_name_;
  std::string data_folder_;
  Vector3 position_{2, 256, 2};
  Vector3 scale_{2, 256, 2};
  Matrix to_world_;
  Matrix to_terrain_;
  HeightField heights_{32, 32};
  TerrainTree tree_;
  bool is_tree_outdated_ = false;

  std::vector<TerrainLayer> layers_;
  std::array<TerrainLayer, kAuxLayerCount> aux_layers_;
  bool uses_shadow_color_ = false;
  std::unique_ptr<DcRiver> river_;
  DxWaterEffect water_effect_;

  // A chunk is drawn in square blocks, so that what doesn't show of it can be left out.
  int blocks_across_ = 1;
  std::vector<std::vector<uint16_t>> blocks_;       // Their triangles.
  std::vector<int> visible_blocks_;                 // Of the chunk that is drawn.
  RefPtr<DxIndexBuffer> indices_;                   // Filled anew for each layer.
  std::map<std::array<int, 3>, ChunkMesh> meshes_;  // By level and place.
  DxMaterial material_;
  DrawStatistics draw_statistics_;
};

}  // namespace quorli
