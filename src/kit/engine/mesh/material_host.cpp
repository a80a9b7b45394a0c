/*
 * Looks up materials by number and changes them in place. The setters go through Edit, which also
 * records that the look is no longer the original one, while the getters leave that flag alone.
 */
#include "kit/engine/mesh/material_host.h"

#include <algorithm>

namespace quorli {

RenderMaterial* MaterialHost::GetMaterial(int index) const {
  // A negative index becomes a huge unsigned number, so one comparison covers both ends of the
  // range.
  return static_cast<size_t>(index) < materials_.size() ? materials_[index].get() : nullptr;
}

RenderMaterial* MaterialHost::Edit(int index) {
  // The flag is set as soon as the material exists, even if the stage or slot then proves wrong.
  has_own_look_ |= GetMaterial(index) != nullptr;
  return GetMaterial(index);
}

bool MaterialHost::SetMaterialColour(int index, Vector3 rgb, float alpha) {
  RenderMaterial* material = Edit(index);
  if (material) material->SetColour(rgb, alpha);
  return material;
}

bool MaterialHost::SetMaterialAlphaRef(int index, float level) {
  RenderMaterial* material = Edit(index);
  if (material) material->alpha_ref = ToAlphaRef(level);
  return material;
}

bool MaterialHost::SetMaterialDepthWrite(int index, bool on) {
  RenderMaterial* material = Edit(index);
  if (material) material->depth_write = on;
  return material;
}

bool MaterialHost::SetMaterialUVOffset(int index, int stage, TexCoord offset) {
  RenderMaterial* material = Edit(index);
  return material && material->SetUVOffset(stage, offset);
}

bool MaterialHost::SetMaterialTexture(int index, int slot, RefPtr<DcTexture> texture) {
  RenderMaterial* material = Edit(index);
  RefPtr<DcTexture>* place = material ? material->FindTextureSlot(slot) : nullptr;
  // A null texture empties the slot and counts as success.
  if (place) *place = std::move(texture);
  return place;
}

DcTexture* MaterialHost::GetMaterialTexture(int index, int slot) const {
  RenderMaterial* material = GetMaterial(index);
  const RefPtr<DcTexture>* place = material ? material->FindTextureSlot(slot) : nullptr;
  return place ? place->get() : nullptr;
}

uint8_t MaterialHost::ToAlphaRef(float level) const {
  const float reference = level * GetOpacity() * 255;
  // A level of 0.5 at opacity 0.5 gives 63.75, stored as 63. The cap comes before the narrowing,
  // which is undefined for a float beyond 255.
  return reference > 0 ? std::min(reference, 255.f) : 0;
}

}  // namespace quorli
