/*
 * Wraps the draw calls of effects in device setup and its undoing. DrawStrip and DrawQuads call
 * BeginRender, which saves the render states and binds the texture, then DrawPasses, which draws
 * once or twice, then EndRender, which restores what was saved. saved_ and second_pass_ carry the
 * results of BeginRender to the later steps, so a BeginRender that succeeded must meet its
 * EndRender before the next one starts.
 */
#include "kit/engine/effects/px_tex_effect.h"

#include "kit/engine/device/dx_device.h"

namespace quorli {

bool PxTexEffect::SerializeCommon(TextForm form) {
  PxDummy::SerializeCommon(form);
  // Older files have switches in place of the two numbers.
  if (bool upright = false; form.Read("IsBillboard", upright)) {
    billboard_type = upright ? BillboardType::kUpright : BillboardType::kFacingScreen;
  }
  if (bool translucent = false; form.Read("IsTranslucent", translucent)) {
    blend_function = translucent ? EffectBlend::kAlpha : EffectBlend::kAdd;
  }
  // Read after the switches, so the number wins where a file holds both.
  form.Field("BillboardType", billboard_type);
  form.Field("BlendFunction", blend_function);
  form.Field("IsFogBound", is_fog_bound);
  if (const auto child = form.Child("Texture")) texture.Serialize(*child);
  return true;
}

void PxTexEffect::SerializeProperties(TextForm form) {
  PxDummy::SerializeProperties(form);
  form.Field("uvOffset", uv_offset);
  form.Field("uvSize", uv_size);
}

ResourceStats PxTexEffect::GetResourceStats() const {
  ResourceStats stats = PxDummy::GetResourceStats();
  stats.texture_bytes += texture.GetMemorySize();
  return stats;
}

bool PxTexEffect::BeginRender() {
  using enum RenderState;
  DxDevice& device = GetDxDevice();
  saved_ = {device.GetRenderState(kAlphaBlend), device.GetRenderState(kDepthWrite),
            device.GetRenderState(kFog), device.GetRenderState(kCullBackFaces),
            device.GetBlendFunc()};
  device.SetRenderState(kAlphaBlend, true);
  device.SetRenderState(kDepthWrite, false);
  // Turns fog off or leaves it on, but never adds it: a fog-bound effect in a scene without fog
  // gets none.
  device.SetRenderState(kFog, saved_.fog && is_fog_bound);
  device.SetRenderState(kLighting, false);
  device.SetRenderState(kCullBackFaces, false);
  SetBlend(blend_function);

  const DcTexture* picture = texture.texture().get();
  // Two passes need a picture with alpha; otherwise kAlphaThenAdd falls back to its additive pass
  // alone.
  second_pass_ = blend_function == EffectBlend::kAlphaThenAdd && picture && picture->HasAlpha();
  device.SetTextureTransform(0, nullptr);
  if (!picture) {
    device.DisableStage(0);
    return true;
  }
  picture->Bind(0);
  device.SetColorOp(0, TextureOp::kModulate, TextureArg::kTexture, TextureArg::kDiffuse);
  device.SetAlphaOp(0, TextureOp::kModulate, TextureArg::kTexture, TextureArg::kDiffuse);
  device.SetTexCoordIndex(0, 0);
  device.DisableStage(1);
  return true;
}

void PxTexEffect::EndRender() {
  using enum RenderState;
  DxDevice& device = GetDxDevice();
  device.SetRenderState(kAlphaBlend, saved_.blend);
  device.SetRenderState(kDepthWrite, saved_.depth_write);
  device.SetRenderState(kFog, saved_.fog);
  device.SetRenderState(kCullBackFaces, saved_.cull);
  device.SetBlendFunc(saved_.blend_function.source, saved_.blend_function.destination);
}

void PxTexEffect::SetBlend(EffectBlend blend) {
  // Anything but kAlpha adds, kAlphaThenAdd included.
  GetDxDevice().SetBlendFunc(BlendFactor::kSrcAlpha, blend == EffectBlend::kAlpha
                                                         ? BlendFactor::kInvSrcAlpha
                                                         : BlendFactor::kOne);
}

void PxTexEffect::DrawStrip(std::span<const EffectVertex> vertices) {
  // A strip of n vertices has n - 2 triangles, so a sprite's 4 give 2. Fewer than 3 must not get
  // through, as the unsigned subtraction would wrap round.
  if (vertices.size() < 3 || !BeginRender()) return;
  GetDxDevice().SetTransformIdentity(TransformKind::kWorld);
  DrawPasses([vertices] {
    GetDxDevice().DrawPrimitiveUP(PrimitiveType::kTriangleStrip, vertices.data(),
                                  EffectVertex::kDeclaration, 0, vertices.size() - 2);
  });
  EndRender();
}

void PxTexEffect::DrawQuads(std::span<const EffectVertex> vertices,
                            std::span<const uint16_t> indices, const Matrix& to_world) {
  if (vertices.empty() || !BeginRender()) return;
  GetDxDevice().SetTransform(TransformKind::kWorld, to_world);
  DrawPasses([vertices, indices] {
    // Four vertices make a quad of two triangles: 8 vertices give 4 triangles, which read 12
    // indices. The caller's index list must be at least that long.
    GetDxDevice().DrawIndexedPrimitiveUP(PrimitiveType::kTriangleList, vertices.data(),
                                         EffectVertex::kDeclaration, indices.data(),
                                         /*is_32_bit=*/false, 0, vertices.size() / 2);
  });
  EndRender();
}

}  // namespace quorli
