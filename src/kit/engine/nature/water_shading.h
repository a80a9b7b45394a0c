#pragma once

// What the terrain's water and the planes of a water surface have in common.

#include "kit/engine/device/dc_texture.h"
#include "kit/engine/device/dx_shader_program.h"

namespace quorli {

// Four sine waves that cross each other, and two textures that drift over them.
struct WaterWaves {
  Matrix world;
  Vector4 cycles_x;  // Of each wave, for a hundred units along x.
  Vector4 cycles_z;
  Vector4 heights;
  float frequency = 1;
  Color color;
  // The share of its opacity that is left when one looks straight down.
  float opacity_from_above = 1;
  bool maps_world = false;  // Textures follow the world's x and z, not the vertices' coordinates.
  Vector2<float> texture_scale{1, 1};
  Vector2<float> bump_scale{1, 1};
  Vector2<float> drift;  // In a second.
};

class WaveProgram : public DxVertexProgram {
 public:
  WaveProgram();

  void SetWaves(const WaterWaves& waves, double seconds);
};

// Blended, and seen from both sides.
void SetWaterStates();
// Stage 0 shows the texture in the water's colour. The others are disabled.
void SetWaterStages(const DcTexture* texture);
// Adds a MirrorPass's picture, rippled by the bump map, as op(reflection, water).
void AddReflectionStages(const DcTexture& bump_map, float bumpiness, DxTexture& reflection,
                         TextureOp op, float weight = 1);
// Takes the program and the reflection off the device.
void EndWaterShading();

// Makes a height map a wrapping bump map, unless another water has done so.
void PrepareBumpMap(DcTexture& texture);

}  // namespace quorli
