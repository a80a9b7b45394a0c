/*
 * Holds the vertex program that moves and colours water, and the stages and states that go with
 * it. Stage 0 multiplies the water texture by the vertex colour, stage 1 lets the bump map shift
 * the lookup of stage 2, and stage 2 brings in the mirrored scene. SetWaterStages goes before
 * AddReflectionStages, and EndWaterShading follows the draw.
 */
#include "kit/engine/nature/water_shading.h"

#include <cmath>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"

namespace quorli {
namespace {

// Seen from straight above, steepness is 1 and the alpha is multiplied by opacityFromAbove; at a
// grazing angle it stays whole. An alpha of 0.8 with 0.25 thus falls to 0.2. The ripples drift in
// either mode, the water texture only when mapsWorld is 1.
constexpr char kWaveSource[] = R"(
uniform vec4 cyclesX, cyclesZ, phases, heights;
uniform vec4 waterColor;
uniform float opacityFromAbove;
uniform float mapsWorld;
uniform vec2 textureScale, bumpScale, drift;
uniform vec3 camPos;

void Animate(out vec3 position, out vec4 color, out vec2 coords0, out vec2 coords1) {
  position = (worldMatrix * vec4(vertexPosition, 1.0)).xyz;
  vec4 cycles = (cyclesX * position.x + cyclesZ * position.z) * 0.01 + phases;
  position.y += dot(sin(cycles * 6.2831853), heights);

  float steepness = abs(Unit(camPos - position).y);
  color = vec4(waterColor.rgb, waterColor.a * mix(1.0, opacityFromAbove, steepness));
  vec2 place = mix(texCoord0, position.xz, mapsWorld);
  coords0 = place * textureScale + drift * mapsWorld;
  coords1 = place * bumpScale - drift.yx;
}
)";

// In double, so that waves stay smooth however long the program has run.
float Fraction(double value) { return value - std::floor(value); }

}  // namespace

WaveProgram::WaveProgram() : DxVertexProgram(kWaveSource) {}

void WaveProgram::SetWaves(const WaterWaves& waves, double seconds) {
  const auto set = [&](const char* uniform, Vector4 v) { Set(uniform, {v.x, v.y, v.z, v.w}); };
  const double beats = seconds * waves.frequency;
  Set("worldMatrix", waves.world);
  set("cyclesX", waves.cycles_x);
  set("cyclesZ", waves.cycles_z);
  set("heights", waves.heights);
  // Whole cycles don't change a sine, so only the fraction is passed on: 10 beats give 3.1 for the
  // first wave, and so 0.1. A negative value wraps upwards, -0.1 to 0.9.
  Set("phases", {Fraction(0.3 * beats + 0.1), Fraction(0.6 * beats + 0.2),
                 Fraction(0.7 * beats - 0.1), Fraction(0.8 * beats - 0.2)});
  Set("waterColor", waves.color);
  Set("opacityFromAbove", {waves.opacity_from_above});
  Set("mapsWorld", {waves.maps_world ? 1.f : 0.f});
  Set("textureScale", waves.texture_scale);
  Set("bumpScale", waves.bump_scale);
  // The bump map wraps, so dropping whole repeats causes no jump.
  Set("drift", {Fraction(waves.drift.x * seconds), Fraction(waves.drift.y * seconds)});
  Set("camPos", ViewCamera::Current() ? ViewCamera::Current()->eye : Vector3{});
}

void SetWaterStages(const DcTexture* texture) {
  using enum TextureArg;
  DxDevice& device = GetDxDevice();
  // Clears what earlier drawing left in the stages, including texture transforms.
  for (int stage = 0; stage < DxDevice::kStageCount; ++stage) {
    device.DisableStage(stage);
    device.SetTextureTransform(stage, nullptr);
  }
  if (texture) texture->Bind(0);
  device.SetTexCoordIndex(0, 0);
  device.SetColorOp(0, TextureOp::kModulate, kTexture, kDiffuse);
  // Opacity comes from the vertex colour alone; the texture's own alpha has no effect.
  device.SetAlphaOp(0, TextureOp::kSelectArg1, kDiffuse);
}

void AddReflectionStages(const DcTexture& bump_map, float bumpiness, DxTexture& reflection,
                         TextureOp op, float weight) {
  DxDevice& device = GetDxDevice();
  bump_map.Bind(1);
  device.SetTexCoordIndex(1, 1);
  device.SetTextureFactor(1, {bumpiness, 0, 0, 0});
  // Shifts the lookup of the stage that follows, so the reflection has to be in stage 2.
  device.SetColorOp(1, TextureOp::kBumpNextStage);

  device.SetTexture(2, &reflection);
  // Lookups that the ripples push past the edge repeat the edge instead of showing the opposite
  // side.
  device.SetTextureAddress(2, TextureAddress::kClamp, TextureAddress::kClamp);
  device.SetTextureFilter(2, TextureFilter::kLinear);
  device.SetTexCoordIndex(2, kMirrorCoordSet);
  device.SetTextureFactor(2, {1, 1, 1, weight});
  device.SetColorOp(2, op, TextureArg::kTexture, TextureArg::kCurrent);
}

void PrepareBumpMap(DcTexture& texture) {
  // A texture may arrive here already converted, and its bump data mustn't be taken for heights
  // again.
  if (!texture.is_converted()) texture.ConvertHeightMapFormat(HeightMapKind::kBump);
  texture.address_u = texture.address_v = TextureAddress::kWrap;
  texture.filter = TextureFilter::kLinear;
}

void SetWaterStates() {
  DxDevice& device = GetDxDevice();
  // Keeps the water visible from below as well.
  device.SetRenderState(RenderState::kCullBackFaces, false);
  device.SetRenderState(RenderState::kAlphaTest, false);
  device.SetRenderState(RenderState::kAlphaBlend, true);
  device.SetBlendFunc(BlendFactor::kSrcAlpha, BlendFactor::kInvSrcAlpha);
}

void EndWaterShading() {
  DxDevice& device = GetDxDevice();
  device.SetVertexProgram(nullptr);
  // Undoes the stages that AddReflectionStages may have set; stage 0 stays as it is.
  for (const int stage : {1, 2}) {
    device.DisableStage(stage);
    device.SetTexCoordIndex(stage, 0);
  }
}

}  // namespace quorli
