/*
 * Turns materials into device state and a chain of texture stages. Each SetupStages creates a
 * StageChain, adds the base stages, then what its kind needs, and the chain's destructor ends it.
 * The order of stages matters, since each works on the colour and alpha that the one before left
 * as kCurrent. The shadow colour texture and the current shadow map are shared by all materials,
 * and setting either affects a material when its stages are next set up.
 */
#include "kit/engine/mesh/render_material.h"

#include <algorithm>
#include <utility>

#include "kit/engine/device/dx_device.h"

namespace quorli {

using enum TextureArg;
using enum TextureOp;

// Fills the device's texture stages one after the other, and disables the rest when it ends.
class StageChain {
 public:
  // Runs when the chain leaves its scope, which cuts off stages that an earlier material left
  // enabled behind this one.
  ~StageChain() { device_.DisableStage(next_); }

  // The next stage reads this texture.
  StageChain& With(const DcTexture& texture, int coord_set,
                   const std::optional<Matrix>& matrix = {}) {
    // With and WithFactor act on the stage that the next Add fills, so they must come before it.
    texture.ApplySamplerState(next_);
    return With(texture.device_texture(), coord_set, matrix);
  }
  StageChain& With(DxTexture* texture, int coord_set, const std::optional<Matrix>& matrix = {}) {
    texture_ = texture;
    device_.SetTexCoordIndex(next_, coord_set);
    device_.SetTextureTransform(next_, matrix ? &*matrix : nullptr);
    return *this;
  }
  StageChain& WithFactor(const Color& factor) {
    device_.SetTextureFactor(next_, factor);
    return *this;
  }

  void Add(DxStageOp color, DxStageOp alpha) {
    // The texture is taken out, so a following stage without a With gets none instead of this one
    // again.
    device_.SetTexture(next_, std::exchange(texture_, nullptr));
    SetOps(next_++, color, alpha);
  }
  void Add(DxStageOp both) { Add(both, both); }
  void AddLighting() { Add({kModulate, kDiffuse, kCurrent}); }

  // Doesn't move next_, so it can also rewrite a stage that was added before.
  void SetOps(int stage, DxStageOp color, DxStageOp alpha) {
    device_.SetColorOp(stage, color.op, color.arg1, color.arg2);
    device_.SetAlphaOp(stage, alpha.op, alpha.arg1, alpha.arg2);
  }

 private:
  DxDevice& device_ = GetDxDevice();
  int next_ = 0;
  DxTexture* texture_ = nullptr;
};

namespace {

// For the colour or alpha half of a stage that only the other half needs.
constexpr DxStageOp kKeepCurrent{kSelectArg1, kCurrent, kCurrent};

struct Shadows {
  RefPtr<DxTexture> color_texture;
  // The colour last sent to the texture; empty when there is none, so that the first
  // SetShadowColor always uploads.
  std::optional<PackedColor> color;
  RefPtr<DxTexture> map;
};

// Never destroyed: at exit the device may be gone before it.
Shadows& GetShadows() {
  static Shadows& shadows = *new Shadows;
  return shadows;
}

void AddTexture(std::vector<const DcTexture*>& list, const RefPtr<DcTexture>& texture) {
  if (texture) list.push_back(texture.get());
}

}  // namespace

std::unique_ptr<RenderMaterial> RenderMaterial::Clone() const {
  return std::make_unique<RenderMaterial>(*this);
}

void RenderMaterial::ApplyState() const {
  DxDevice& device = GetDxDevice();
  DxMaterial material;
  if (!tint_by_factor || !textures[0]) material.diffuse = color * surface.diffuse;
  const Color& specular = surface.specular;
  // A highlight needs a positive power and at least one channel above zero.
  const bool shines = surface.power > 0 && (specular.r > 0 || specular.g > 0 || specular.b > 0);
  device.SetRenderState(RenderState::kSpecular, shines);
  if (shines) {
    material.specular = specular;
    material.power = surface.power;
    device.SetRenderState(RenderState::kNormalizeNormals, true);
  }
  device.SetMaterial(material);
  device.SetRenderState(RenderState::kAlphaTest, alpha_ref > 0);
  // The device takes a fraction: an alpha_ref of 128 lets through alpha from 128 / 255, about
  // 0.502.
  if (alpha_ref > 0) device.SetAlphaTest(CompareFunc::kGreaterEqual, alpha_ref / 255.f);
  device.SetRenderState(RenderState::kDepthWrite, depth_write);
  device.SetRenderState(RenderState::kDepthTest, depth_test);
}

void RenderMaterial::AddBaseStages(StageChain& stages) const {
  const bool is_shadowed = receives_shadow && GetCurrentShadowMap() && GetShadowColorTexture();
  // Three stages lay the shadow over the lit colour. The first loads the shadow colour, the second
  // keeps it and multiplies its alpha by the map's, and the third uses that alpha to blend from
  // the diffuse colour to the shadow. With a shadow alpha of 0.5 and a map alpha of 1, half of
  // each remains. One base texture then fills the last of the four stages.
  if (is_shadowed) {
    stages.With(GetShadowColorTexture(), 0).Add({kSelectArg1, kTexture, kTexture});
    stages.With(GetCurrentShadowMap(), 0)
        .Add({kSelectArg1, kCurrent, kTexture}, {kModulate, kTexture, kCurrent});
    stages.Add({kBlendCurrentAlpha, kCurrent, kDiffuse}, kKeepCurrent);
  }
  if (!textures[0]) return stages.Add({kSelectArg1, kDiffuse, kDiffuse});

  stages.With(*textures[0], tex_coord_set, texture_matrix);
  if (!textures[1]) {
    // After the shadow stages the current colour already contains the light. The current alpha is
    // the shadow's weight, though, so alpha takes the diffuse value in both cases.
    return stages.Add({kModulate, kTexture, is_shadowed ? kCurrent : kDiffuse},
                      {kModulate, kTexture, kDiffuse});
  }
  // With a second texture the base goes in without the diffuse light, which the callers multiply
  // in through AddLighting once the textures are blended.
  stages.Add({is_shadowed ? kModulate : kSelectArg1, kTexture, kCurrent},
             {kSelectArg1, kTexture, kTexture});
  // The first empty slot ends the loop. Alpha selects its second argument, so the base texture's
  // alpha survives the blends.
  for (size_t i = 1; i < textures.size() && textures[i]; ++i) {
    stages.With(*textures[i], tex_coord_set, texture_matrix)
        .Add({kBlendDiffuseAlpha, kTexture, kCurrent}, {kSelectArg2, kTexture, kCurrent});
  }
}

void RenderMaterial::AddTintStage(StageChain& stages) const {
  const Color tint = color * surface.diffuse;
  // A tint of one or more in every channel would only cost a stage. Diffuse alpha 0.5 under a
  // white object colour makes the minimum 0.5, so the stage is added.
  if (tint_by_factor && std::min({tint.r, tint.g, tint.b, tint.a}) < 1) {
    stages.WithFactor(tint).Add({kModulate, kFactor, kCurrent});
  }
}

void RenderMaterial::SetupStages() const {
  StageChain stages;
  AddBaseStages(stages);
  // Two textures, the lighting and the tint take exactly four stages. A third texture pushes the
  // tint out.
  if (textures[1]) stages.AddLighting();
  AddTintStage(stages);
}

std::optional<Matrix>* RenderMaterial::FindTextureMatrix(int index) {
  return index == 0 ? &texture_matrix : nullptr;
}

void RenderMaterial::EnableTextureMatrix(int index, bool on) {
  std::optional<Matrix>* matrix = FindTextureMatrix(index);
  // A matrix that is already on is kept, so enabling it again doesn't reset it to the identity.
  if (matrix && matrix->has_value() != on) *matrix = on ? std::optional(Matrix{}) : std::nullopt;
}

Matrix* RenderMaterial::GetTextureMatrix(int index) {
  std::optional<Matrix>* matrix = FindTextureMatrix(index);
  return matrix && *matrix ? &**matrix : nullptr;
}

bool RenderMaterial::SetUVOffset(int index, TexCoord offset) {
  EnableTextureMatrix(index, true);
  Matrix* matrix = GetTextureMatrix(index);
  if (!matrix) return false;
  // Replaces the earlier shift and leaves the rest of the matrix alone: setting 0.25 twice still
  // gives 0.25.
  matrix->m[3][0] = offset.u;
  matrix->m[3][1] = offset.v;
  return true;
}

void RenderMaterial::SetColour(Vector3 rgb, float alpha) {
  surface.diffuse = ToColor(rgb, alpha);
  tint_by_factor = true;
}

RefPtr<DcTexture>* RenderMaterial::FindTextureSlot(int slot) {
  return slot == 0 ? &textures[0] : nullptr;
}

void RenderMaterial::CollectTextures(std::vector<const DcTexture*>& list) const {
  for (const RefPtr<DcTexture>& texture : textures) AddTexture(list, texture);
}

bool RenderMaterial::IsTranslucent() const {
  return surface.diffuse.a < 1 || (textures[0] && textures[0]->HasAlpha());
}

std::unique_ptr<RenderMaterial> LayeredMaterial::Clone() const {
  return std::make_unique<LayeredMaterial>(*this);
}

void LayeredMaterial::SetupStages() const {
  StageChain stages;
  AddBaseStages(stages);
  if (!textures[0]) return;
  const bool lights_last = layers[0].texture && light_after_layers;
  if (lights_last) {
    // Without a shadow, stage 0 is the base texture. Here it loses the diffuse factor that
    // AddBaseStages may have given it, as the lighting stage after the layers brings that in.
    stages.SetOps(0, {kSelectArg1, kTexture, kCurrent}, {kSelectArg1, kTexture, kCurrent});
  } else if (textures[1]) {
    // Otherwise the light goes in before the layers, which then lie over it unlit.
    stages.AddLighting();
  }
  for (const Layer& layer : layers) {
    if (!layer.texture) break;
    AddLayerStages(stages, layer);
  }
  if (lights_last) stages.AddLighting();
  AddTintStage(stages);
}

void LayeredMaterial::AddLayerStages(StageChain& stages, const Layer& layer) const {
  // The layer's colour is blended over the current one. For alpha, kSelectArg1 brings back the
  // vertices' alpha and kSelectArg2 keeps the current one.
  const auto blend_layer = [&](TextureOp blend, TextureOp alpha) {
    stages.With(*layer.texture, layer.tex_coord_set, layer.matrix)
        .Add({blend, kTexture, kCurrent}, {alpha, kDiffuse, kCurrent});
  };
  if (!ignore_layer_factor && layer.factor < 1) {
    stages.WithFactor({1, 1, 1, layer.factor});
    if (!layer.texture->HasAlpha()) return blend_layer(kBlendTextureAlpha, kSelectArg1);
    // Takes two stages: the first puts factor times texture alpha into the current alpha and
    // leaves the colour, the second blends by it. A factor of 0.5 and a texel alpha of 0.8 give
    // the layer a weight of 0.4.
    stages.With(*layer.texture, layer.tex_coord_set, layer.matrix)
        .Add(kKeepCurrent, {kModulate, kFactor, kTexture});
    blend_layer(kBlendCurrentAlpha, kSelectArg1);
  } else if (layer.mask && layer.mask != layer.texture) {
    // The mask's alpha must be current before the blend reads it. The mask uses the layer's
    // coordinate set but not its matrix, so it stays put when the layer's texture is shifted.
    stages.With(*layer.mask, layer.tex_coord_set)
        .Add(kKeepCurrent, {kSelectArg1, kTexture, kCurrent});
    blend_layer(kBlendCurrentAlpha, kSelectArg1);
  } else {
    blend_layer(kBlendDiffuseAlpha, kSelectArg2);
  }
}

std::optional<Matrix>* LayeredMaterial::FindTextureMatrix(int index) {
  // Index 1 is layers[0] and index 3 is layers[2]. The rest goes to the base class, which knows
  // only index 0.
  if (index >= 1 && index <= kLayerCount) return &layers[index - 1].matrix;
  return RenderMaterial::FindTextureMatrix(index);
}

RefPtr<DcTexture>* LayeredMaterial::FindTextureSlot(int slot) {
  if (slot >= 1 && slot <= kLayerCount) return &layers[slot - 1].texture;
  return RenderMaterial::FindTextureSlot(slot);
}

void LayeredMaterial::CollectTextures(std::vector<const DcTexture*>& list) const {
  RenderMaterial::CollectTextures(list);
  // Layers behind an empty one are listed too, although SetupStages stops there.
  for (const Layer& layer : layers) {
    AddTexture(list, layer.texture);
    AddTexture(list, layer.mask);
  }
}

std::unique_ptr<RenderMaterial> EnvMapMaterial::Clone() const {
  return std::make_unique<EnvMapMaterial>(*this);
}

void EnvMapMaterial::SetupStages() const {
  StageChain stages;
  AddBaseStages(stages);
  if (!textures[0]) return;
  if (textures[1]) stages.AddLighting();
  if (env_texture) {
    if (bump_texture) {
      // kBumpNextStage shifts the coordinates of the stage right after it, so nothing may come
      // between this and the reflection.
      stages.With(*bump_texture, tex_coord_set)
          .WithFactor({factor, factor, factor, 1})
          .Add({kBumpNextStage, kTexture, kCurrent}, kKeepCurrent);
    }
    // The reflection is added after the light, so dark lighting doesn't dim it. Alpha stays as it
    // was. Base, bumps, reflection and tint fill four stages.
    stages.With(*env_texture, kEnvironmentCoordSet)
        .Add({kAdd, kTexture, kCurrent}, {kSelectArg2, kDiffuse, kCurrent});
  }
  AddTintStage(stages);
}

void EnvMapMaterial::CollectTextures(std::vector<const DcTexture*>& list) const {
  RenderMaterial::CollectTextures(list);
  AddTexture(list, env_texture);
  AddTexture(list, bump_texture);
}

std::unique_ptr<RenderMaterial> LightMapMaterial::Clone() const {
  return std::make_unique<LightMapMaterial>(*this);
}

void LightMapMaterial::SetupStages() const {
  // Without a light map or a shadow colour there is nothing to lay over, so the plain stages
  // serve.
  if (!light_map_ || !GetShadowColorTexture()) return RenderMaterial::SetupStages();
  StageChain stages;
  stages.With(GetShadowColorTexture(), coord_set_).Add({kSelectArg1, kTexture, kDiffuse});
  // The weight of the shadow is its own alpha times the map's: 0.5 and 0.5 give 0.25, and the next
  // stage then keeps three quarters of the lit colour.
  stages.With(*light_map_, coord_set_)
      .Add({kSelectArg1, kCurrent, kDiffuse}, {kModulate, kCurrent, kTexture});
  stages.Add({kBlendCurrentAlpha, kCurrent, kDiffuse}, {kSelectArg1, kDiffuse, kTexture});
  if (textures[0]) stages.With(*textures[0], tex_coord_set).Add({kModulate, kCurrent, kTexture});
}

OwnedMaterials CloneMaterials(MaterialSpan materials) {
  OwnedMaterials clones;
  clones.reserve(materials.size());
  // The virtual Clone keeps each material's kind and its extra fields. Entries must not be null.
  for (const auto& material : materials) clones.push_back(material->Clone());
  return clones;
}

bool CreateShadowColorTexture() {
  if (GetShadowColorTexture()) return true;
  RefPtr<DxTexture> texture = GetDxDevice().CreateTexture();
  if (!texture->Create(2, 2, 1, TextureFormat::kRgba)) return false;
  // Stored before the colour is set, because SetShadowColor needs it there. If that upload fails,
  // it releases the texture again, so false always means there is none.
  GetShadows().color_texture = std::move(texture);
  return SetShadowColor(0x7F000000);
}

bool SetShadowColor(PackedColor color) {
  Shadows& shadows = GetShadows();
  if (!shadows.color_texture) return false;
  // The new colour is recorded before the upload, and an unchanged one skips it.
  if (std::exchange(shadows.color, color) == color) return true;
  const PackedColor texels[] = {color, color, color, color};
  const std::span bytes(reinterpret_cast<const uint8_t*>(texels), sizeof texels);
  // The texture has 2 x 2 texels, and a row of two texels with four bytes each makes the pitch of
  // 8.
  if (shadows.color_texture->UploadLevel(0, 2, 2, TextureFormat::kRgba, 8, bytes)) return true;
  ReleaseShadowColorTexture();
  return false;
}

void ReleaseShadowColorTexture() {
  GetShadows().color_texture = nullptr;
  // If the colour stayed, setting the same one on a new texture would skip the upload and leave it
  // unfilled.
  GetShadows().color.reset();
}

DxTexture* GetShadowColorTexture() { return GetShadows().color_texture.get(); }

void SetCurrentShadowMap(RefPtr<DxTexture> map) { GetShadows().map = std::move(map); }

DxTexture* GetCurrentShadowMap() { return GetShadows().map.get(); }

int GetTextureBytes(MaterialSpan materials) {
  std::vector<const DcTexture*> textures;
  for (const auto& material : materials) material->CollectTextures(textures);
  // unique drops only neighbours, so equal pointers must first be brought together. A, B, A with
  // sizes 100, 50, 100 count as 150.
  std::ranges::sort(textures);
  textures.erase(std::unique(textures.begin(), textures.end()), textures.end());
  int bytes = 0;
  for (const DcTexture* texture : textures) bytes += texture->GetMemorySize();
  return bytes;
}

}  // namespace quorli
