#pragma once

#include "kit/engine/mesh/render_material.h"
#include "kit/engine/mesh/tex_coord.h"

namespace quorli {

// What meshes and worlds have in common: numbered materials that a scene may override. The setters
// are false when there is no such material, stage or slot.
class MaterialHost {
 public:
  virtual ~MaterialHost() = default;

  virtual int GetMaterialCount() const = 0;
  // Null for an index out of range.
  virtual RenderMaterial* GetMaterial(int index) const = 0;

  bool SetMaterialColour(int index, Vector3 rgb, float alpha);
  // The level goes from 0 to 1.
  bool SetMaterialAlphaRef(int index, float level);
  bool SetMaterialDepthWrite(int index, bool on);
  bool SetMaterialUVOffset(int index, int stage, TexCoord offset);
  // Slot 0 is the base texture; slots 1 to 3 are the layers of a layered material.
  bool SetMaterialTexture(int index, int slot, RefPtr<DcTexture> texture);
  DcTexture* GetMaterialTexture(int index, int slot) const;

 protected:
  uint8_t ToAlphaRef(float level) const;

 private:
  virtual float GetOpacity() const { return 1; }
  // The row of a texture matrix that takes the offset; the device adds up rows 2 and 3.
  virtual int GetUVOffsetRow() const { return 3; }
  RefPtr<DcTexture>* FindTextureSlot(int index, int slot) const;
};

}  // namespace quorli
