#include "kit/engine/mesh/material_host.h"

#include <algorithm>

namespace quorli {

bool MaterialHost::SetMaterialColour(int index, Vector3 rgb, float alpha) {
  RenderMaterial* material = GetMaterial(index);
  if (!material) return false;
  material->surface.diffuse = ToColor(rgb, alpha);
  material->tint_by_factor = true;
  return true;
}

bool MaterialHost::SetMaterialAlphaRef(int index, float level) {
  RenderMaterial* material = GetMaterial(index);
  if (material) material->alpha_ref = ToAlphaRef(level);
  return material;
}

bool MaterialHost::SetMaterialDepthWrite(int index, bool on) {
  RenderMaterial* material = GetMaterial(index);
  if (material) material->depth_write = on;
  return material;
}

bool MaterialHost::SetMaterialUVOffset(int index, int stage, TexCoord offset) {
  RenderMaterial* material = GetMaterial(index);
  if (!material) return false;
  material->EnableTextureMatrix(stage, true);
  Matrix* matrix = material->GetTextureMatrix(stage);
  if (!matrix) return false;
  matrix->m[GetUVOffsetRow()][0] = offset.u;
  matrix->m[GetUVOffsetRow()][1] = offset.v;
  return true;
}

bool MaterialHost::SetMaterialTexture(int index, int slot, RefPtr<DcTexture> texture) {
  RefPtr<DcTexture>* place = FindTextureSlot(index, slot);
  if (place) *place = std::move(texture);
  return place;
}

DcTexture* MaterialHost::GetMaterialTexture(int index, int slot) const {
  const RefPtr<DcTexture>* place = FindTextureSlot(index, slot);
  return place ? place->get() : nullptr;
}

uint8_t MaterialHost::ToAlphaRef(float level) const {
  const float reference = level * GetOpacity() * 255;
  return reference > 0 ? std::min(reference, 255.f) : 0;
}

RefPtr<DcTexture>* MaterialHost::FindTextureSlot(int index, int slot) const {
  RenderMaterial* material = GetMaterial(index);
  if (material && slot == 0) return &material->textures[0];
  auto* layered = dynamic_cast<LayeredMaterial*>(material);
  if (!layered || slot < 1 || slot > LayeredMaterial::kLayerCount) return nullptr;
  return &layered->layers[slot - 1].texture;
}

}  // namespace quorli
