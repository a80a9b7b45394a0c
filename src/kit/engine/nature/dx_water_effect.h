#pragma once

#include <optional>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/nature/mirror_pass.h"
#include "kit/engine/nature/water_shading.h"
#include "kit/engine/object/text_form.h"

namespace quorli {

// The look of a terrain's river: waves, a drifting texture and a rippled reflection.
class DxWaterEffect {
 public:
  void Serialize(TextForm form);
  void SetDiffuseMap(RefPtr<DcTexture> texture);
  // Takes a height map.
  void SetBumpMap(RefPtr<DcTexture> texture);

  // What is drawn between the two is water. False without a diffuse map, and while reflecting.
  bool BeginRenderMesh(const Matrix& world);
  void EndRenderMesh();

  // What is drawn between the two is reflected in it. The bounds are those of the calm water.
  bool BeginReflection(BoundingBox bounds);
  void EndReflection() { reflection_pass_.reset(); }
  bool IsReflecting() const { return reflection_pass_.has_value(); }
  bool CanReflect() const { return reflectivity > 0; }
  // As large as the device's viewport.
  bool CreateReflectionMap();

  size_t GetTextureBytes() const;

  float wave_height = 4.5f;
  float wave_length = 4;
  float wave_freq = 0.25f;
  Vector2<float> uv_move_dir{0.035f, 0.01f};
  Vector2<float> uv_diffuse_scale{0.01f, 0.01f};  // Repeats for each unit of the world.
  Vector2<float> uv_bump_scale{1, 1};             // Repeats for each of the diffuse map.
  Vector3 color{1, 1, 1};
  float opacity = 0.75f;
  float reflectivity = 0.5f;
  float bumpiness = 0.02f;
  float water_level = 0;

 private:
  WaterWaves GetWaves(const Matrix& world) const;

  WaveProgram program_;
  RefPtr<DcTexture> diffuse_map_;
  RefPtr<DcTexture> bump_map_;
  RefPtr<DxRenderTarget> reflection_map_;
  std::optional<MirrorPass> reflection_pass_;
  std::optional<DxStateGuard> outer_states_;  // While drawing.
};

}  // namespace quorli
