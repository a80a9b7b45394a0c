#pragma once

#include "kit/engine/mesh/render_material.h"

namespace quorli {

// The numbered materials of a mesh or a world. The setters are false when there is no such
// material, stage or slot.
class MaterialHost {
 public:
  virtual ~MaterialHost() = default;

  int GetMaterialCount() const { return materials_.size(); }
  // Null for an index out of range.
  RenderMaterial* GetMaterial(int index) const;

  bool SetMaterialColour(int index, Vector3 rgb, float alpha);
  // The level goes from 0 to 1.
  bool SetMaterialAlphaRef(int index, float level);
  bool SetMaterialDepthWrite(int index, bool on);
  bool SetMaterialUVOffset(int index, int stage, TexCoord offset);
  // RenderMaterial says what the slots are.
  bool SetMaterialTexture(int index, int slot, RefPtr<DcTexture> texture);
  DcTexture* GetMaterialTexture(int index, int slot) const;

 protected:
  uint8_t ToAlphaRef(float level) const;

  OwnedMaterials materials_;
  bool has_own_look_ = false;  // since one of the setters changed a material

 private:
  RenderMaterial* Edit(int index);
  virtual float GetOpacity() const { return 1; }
};

}  // namespace quorli
