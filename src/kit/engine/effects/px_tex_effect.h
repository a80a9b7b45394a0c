#pragma once

#include <span>

#include "kit/engine/device/dx_state.h"
#include "kit/engine/effects/px_dummy.h"
#include "kit/engine/effects/sprite_quad.h"
#include "kit/engine/object/texture_slot.h"

namespace quorli {

enum class EffectBlend : int32_t { kAdd = 0, kAlpha = 1, kAlphaThenAdd = 2 };

// The base of textured, blended and unlit effects. It draws nothing itself.
class PxTexEffect : public PxDummy {
 public:
  QUORLI_SCENE_OBJECT(PxTexEffect, "TexEffect", 0x20, 0x10)

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  bool IsTransparent() const override { return shown(); }
  ResourceStats GetResourceStats() const override;

  TextureSlot texture;
  Vector2<float> uv_offset;  // the part of the texture that is shown
  Vector2<float> uv_size{1, 1};
  BillboardType billboard_type = BillboardType::kFacingScreen;
  EffectBlend blend_function = EffectBlend::kAdd;
  bool is_fog_bound = false;

 protected:
  // Sets the device up for the effect. False when nothing is to be drawn.
  virtual bool BeginRender();
  // Puts the states back, except lighting.
  virtual void EndRender();

  // Between the two: calls `draw` once, or twice for kAlphaThenAdd.
  template <typename Function>
  void DrawPasses(Function draw) {
    if (second_pass_) {
      SetBlend(EffectBlend::kAlpha);
      draw();
      SetBlend(EffectBlend::kAdd);
    }
    draw();
  }

  // A whole draw, from BeginRender to EndRender. A strip's vertices are in world space.
  void DrawStrip(std::span<const EffectVertex> vertices);
  void DrawQuads(std::span<const EffectVertex> vertices, std::span<const uint16_t> indices,
                 const Matrix& to_world = kIdentityMatrix);

 private:
  struct SavedState {
    bool blend;
    bool depth_write;
    bool fog;
    bool cull;
    DxBlendFunc blend_function;
  };

  static void SetBlend(EffectBlend blend);

  SavedState saved_{};
  bool second_pass_ = false;
};

}  // namespace quorli
