/*
 * Sets the device up to draw water, with waves from a vertex program, drifting textures and a
 * mirrored picture of the scene. BeginReflection, the drawing of the scene and EndReflection fill
 * the picture; BeginRenderMesh, the caller's draw call and EndRenderMesh then use it.
 * outer_states_ and reflection_pass_ live as long as their pass and so also tell that it is
 * running. The end of a pair is due only if its beginning returned true.
 */
#include "kit/engine/nature/dx_water_effect.h"

#include <cmath>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/engine/device/light_source.h"

namespace quorli {
namespace {

// Waves bare the bank below the level, and its reflection must not end above them.
constexpr float kReflectedBelowLevel = 10;

// Returns whether a name was read.
bool TextureField(TextForm form, std::string_view element, RefPtr<DcTexture>& texture) {
  if (form.saving() && !texture) return false;
  std::string name = texture ? texture->name() : "";
  if (!form.Field(element, name)) return false;
  // The result is true even if nothing could be loaded, so the callers' setters have to accept
  // null.
  texture = LoadTexture(name);
  return true;
}

Size ViewportSize() {
  const Rect& viewport = GetDxDevice().GetViewport();
  return {viewport.width(), viewport.height()};
}

}  // namespace

void DxWaterEffect::Serialize(TextForm form) {
  form.Field("WaveHeight", wave_height);
  form.Field("WaveLength", wave_length);
  form.Field("WaveFreq", wave_freq);
  form.Field("uvMoveDir", uv_move_dir);
  form.Field("uvDiffuseScale", uv_diffuse_scale);
  form.Field("uvBumpScale", uv_bump_scale);
  form.Field("Color", color);
  form.Field("Opacity", opacity);
  form.Field("Reflectivity", reflectivity);
  form.Field("Bumpiness", bumpiness);
  form.Field("WaterLevel", water_level);
  // The member holds the new texture already, but only the setter gives it its wrapping and
  // filter, or prepares it as a bump map.
  if (TextureField(form, "DiffuseMap", diffuse_map_)) SetDiffuseMap(diffuse_map_);
  if (TextureField(form, "BumpMap", bump_map_)) SetBumpMap(bump_map_);
}

void DxWaterEffect::SetDiffuseMap(RefPtr<DcTexture> texture) {
  diffuse_map_ = std::move(texture);
  if (!diffuse_map_) return;
  diffuse_map_->address_u = diffuse_map_->address_v = TextureAddress::kWrap;
  diffuse_map_->filter = TextureFilter::kLinear;
}

void DxWaterEffect::SetBumpMap(RefPtr<DcTexture> texture) {
  bump_map_ = std::move(texture);
  if (bump_map_) PrepareBumpMap(*bump_map_);
}

WaterWaves DxWaterEffect::GetWaves(const Matrix& world) const {
  // A length of 0 or less gives no cycles instead of a division by zero. A length of 20 gives
  // 0.05, and cycles_x becomes (0.2, -0.1, 0.1, 0).
  const float density = wave_length > 0 ? 1 / wave_length : 0;
  const Vector3 light = GetSunlightOnGround() + Rgb(GetDxDevice().GetAmbient());
  return {
      .world = world,
      .cycles_x = Vector4{4, -2, 2, 0} * density,
      .cycles_z = Vector4{-3, 2, 0, -2} * density,
      .heights = Vector4{1.2f, 0.3f, 0.2f, 0.1f} * wave_height,
      .frequency = wave_freq,
      .color = ToColor(color * ComponentMin(light, {1, 1, 1}), opacity),
      .maps_world = true,
      .texture_scale = uv_diffuse_scale,
      .bump_scale = {uv_diffuse_scale.x * uv_bump_scale.x, uv_diffuse_scale.y * uv_bump_scale.y},
      .drift = uv_move_dir};
}

bool DxWaterEffect::BeginRenderMesh(const Matrix& world) {
  if (IsReflecting() || outer_states_ || !diffuse_map_) return false;
  // Has to come before the first change to the device, so that it keeps what was set outside.
  outer_states_.emplace();
  program_.SetWaves(GetWaves(world), ClockSeconds());
  GetDxDevice().SetVertexProgram(&program_);
  SetWaterStates();
  SetWaterStages(diffuse_map_.get());
  // Inside the reflection of other water, the own one would be seen from the wrong place.
  if (CanReflect() && bump_map_ && reflection_map_ && reflection_map_->texture() &&
      !MirrorPass::IsRunning()) {
    AddReflectionStages(*bump_map_, bumpiness, *reflection_map_->texture(),
                        TextureOp::kBlendTextureAlpha, reflectivity);
  }
  return true;
}

void DxWaterEffect::EndRenderMesh() {
  if (!outer_states_) return;
  EndWaterShading();
  outer_states_.reset();
}

bool DxWaterEffect::BeginReflection(BoundingBox bounds) {
  if (MirrorPass::IsRunning() || !diffuse_map_ || !CanReflect()) return false;
  // The picture's target is used again until the viewport changes its size.
  const bool has_map = reflection_map_ && reflection_map_->GetSize() == ViewportSize();
  if (!has_map && !CreateReflectionMap()) return false;
  // The four heights in GetWaves add up to 1.8 times wave_height, so twice wave_height on either
  // side has room for all of them.
  const Vector3 waves{0, 2 * std::abs(wave_height), 0};
  bounds = {bounds.min - waves, bounds.max + waves};
  // emplace returns the new pass itself, so the negation asks whether that could begin. A failed
  // one is dropped at once, so that no reflection counts as running.
  if (!reflection_pass_.emplace(*reflection_map_, MirroredWater{water_level, kReflectedBelowLevel,
                                                                bounds, std::abs(bumpiness)})) {
    reflection_pass_.reset();
  }
  return IsReflecting();
}

bool DxWaterEffect::CreateReflectionMap() {
  // Without alpha of its own, the picture is weighed by the stage's factor.
  reflection_map_ = MakeRef<DxRenderTarget>();
  if (reflection_map_->Create(ViewportSize().width, ViewportSize().height, TextureFormat::kRgb,
                              GetDxDevice().GetRenderTargetFormats().second)) {
    return true;
  }
  DebugLog("DxWaterEffect: Failed to create reflection map.");
  // With no map left, the next BeginReflection tries again.
  reflection_map_ = nullptr;
  return false;
}

size_t DxWaterEffect::GetTextureBytes() const {
  return (diffuse_map_ ? diffuse_map_->GetMemorySize() : 0) +
         (bump_map_ ? bump_map_->GetMemorySize() : 0) +
         (reflection_map_ ? reflection_map_->GetMemorySize() : 0);
}

}  // namespace quorli
