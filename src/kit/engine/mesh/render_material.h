#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "kit/engine/device/dc_texture.h"
#include "kit/engine/mesh/dc_effect.h"
#include "kit/engine/mesh/tex_coord.h"

namespace quorli {

enum class MaterialKind { kPlain, kLayered, kEnvMap, kLightMap };

class StageChain;

// How a run of triangles looks. Copies share their textures.
class RenderMaterial {
 public:
  RenderMaterial() = default;
  RenderMaterial(const RenderMaterial&) = default;
  RenderMaterial& operator=(const RenderMaterial&) = default;
  virtual ~RenderMaterial() = default;

  virtual std::unique_ptr<RenderMaterial> Clone() const;
  virtual MaterialKind GetKind() const { return MaterialKind::kPlain; }

  // Sets the device's lighting material, alpha test and depth states.
  void ApplyState() const;
  // Programs the texture stages. What doesn't fit into the device's four is left out.
  virtual void SetupStages() const;
  void Apply() const {
    ApplyState();
    SetupStages();
  }

  // Index 0 is the base texture, 1 to 3 are the layers. A new matrix is the identity.
  void EnableTextureMatrix(int index, bool on);
  // Null when it is off, or when there is no such index.
  Matrix* GetTextureMatrix(int index);
  // Shifts the texture of that index. False when there is no such index.
  bool SetUVOffset(int index, TexCoord offset);
  void SetColour(Vector3 rgb, float alpha);
  // Slot 0 is the base texture; slots 1 to 3 are the layers of a layered material. Null for others.
  virtual RefPtr<DcTexture>* FindTextureSlot(int slot);

  virtual void CollectTextures(std::vector<const DcTexture*>& list) const;
  // By its diffuse alpha or its base texture.
  bool IsTranslucent() const;
  DcEffect* GetEffect() const { return effect.get(); }

  DxMaterial surface;
  // The base texture, and two that the vertices' alpha blends over it.
  std::array<RefPtr<DcTexture>, 3> textures;
  uint8_t tex_coord_set = 0;
  uint8_t alpha_ref = 0;  // 0 is no alpha test.
  bool depth_write = true;
  bool depth_test = true;
  bool tint_by_factor = true;  // Tints in a stage of its own, and so also where no light shines.
  bool receives_shadow = false;
  Color color{1, 1, 1, 1};  // That of the object.
  std::optional<Matrix> texture_matrix;
  RefPtr<DcEffect> effect;

 protected:
  virtual std::optional<Matrix>* FindTextureMatrix(int index);
  void AddBaseStages(StageChain& stages) const;
  void AddTintStage(StageChain& stages) const;
};

// Up to three more textures over the base.
class LayeredMaterial : public RenderMaterial {
 public:
  static constexpr int kLayerCount = 3;

  struct Layer {
    RefPtr<DcTexture> texture;
    RefPtr<DcTexture> mask;  // Its alpha weighs the layer; without one, the vertices' alpha does.
    float factor = 1;
    uint8_t tex_coord_set = 0;
    std::optional<Matrix> matrix;
  };

  explicit LayeredMaterial(const RenderMaterial& base = {}) : RenderMaterial(base) {}

  std::unique_ptr<RenderMaterial> Clone() const override;
  MaterialKind GetKind() const override { return MaterialKind::kLayered; }
  void SetupStages() const override;
  void CollectTextures(std::vector<const DcTexture*>& list) const override;
  RefPtr<DcTexture>* FindTextureSlot(int slot) override;

  std::array<Layer, kLayerCount> layers;  // The first without a texture ends them.
  bool light_after_layers = true;
  bool ignore_layer_factor = true;

 private:
  std::optional<Matrix>* FindTextureMatrix(int index) override;
  void AddLayerStages(StageChain& stages, const Layer& layer) const;
};

// Adds a reflection of a painted surrounding to the base texture.
class EnvMapMaterial : public RenderMaterial {
 public:
  explicit EnvMapMaterial(const RenderMaterial& base = {}) : RenderMaterial(base) {}

  std::unique_ptr<RenderMaterial> Clone() const override;
  MaterialKind GetKind() const override { return MaterialKind::kEnvMap; }
  void SetupStages() const override;
  void CollectTextures(std::vector<const DcTexture*>& list) const override;

  RefPtr<DcTexture> env_texture;
  RefPtr<DcTexture> bump_texture;
  float factor = 1;  // How far the bumps shift the reflection.
};

// Lays the shadow colour over the surface where a light map's alpha says so.
class LightMapMaterial : public RenderMaterial {
 public:
  explicit LightMapMaterial(const RenderMaterial& base = {}) : RenderMaterial(base) {}

  std::unique_ptr<RenderMaterial> Clone() const override;
  MaterialKind GetKind() const override { return MaterialKind::kLightMap; }
  void SetupStages() const override;

  void SetLightMap(RefPtr<DcTexture> texture) { light_map_ = std::move(texture); }
  DcTexture* GetLightMap() const { return light_map_.get(); }
  void SetCoordSet(uint8_t set) { coord_set_ = set; }
  uint8_t GetCoordSet() const { return coord_set_; }

 private:
  RefPtr<DcTexture> light_map_;
  uint8_t coord_set_ = 1;
};

using OwnedMaterials = std::vector<std::unique_ptr<RenderMaterial>>;
using MaterialSpan = std::span<const std::unique_ptr<RenderMaterial>>;

OwnedMaterials CloneMaterials(MaterialSpan materials);

// The colour of all baked shadows is one small texture. It starts as half-transparent black.
bool CreateShadowColorTexture();
bool SetShadowColor(PackedColor color);
void ReleaseShadowColorTexture();
// Null while there is none.
DxTexture* GetShadowColorTexture();

// The map that darkens materials which receive shadows, or null.
void SetCurrentShadowMap(RefPtr<DxTexture> map);
DxTexture* GetCurrentShadowMap();

// The memory of these materials' textures; one that several use counts once.
int GetTextureBytes(MaterialSpan materials);

}  // namespace quorli
