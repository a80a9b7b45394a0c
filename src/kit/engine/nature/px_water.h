#pragma once

#include "kit/engine/device/dx_render_target.h"
#include "kit/engine/effects/px_dummy.h"
#include "kit/engine/math/bounds.h"
#include "kit/engine/nature/water_shading.h"

namespace quorli {

// What the planes of one water surface share: the picture of the mirrored scene, and its ripples.
class WaterReflection {
 public:
  static constexpr float kBumpiness = 0.025f;

  // Does nothing after a success. Without a bump file, no water surface reflects from then on.
  bool Create(const std::string& bump_file);
  void Release();

  static bool IsEnabled();
  DxRenderTarget* map() const { return map_.get(); }
  const DcTexture* bump_texture() const { return bump_texture_.get(); }

  int32_t map_size = 512;
  float water_level = 100;

 private:
  RefPtr<DxRenderTarget> map_;
  RefPtr<DcTexture> bump_texture_;
};

// A level grid that waves move. Copies share its buffers.
class DxSurfacePlane {
 public:
  // Centred on the origin: rows along x, columns along z. False for more than 65,536 vertices.
  bool Create(int columns, int rows, float cell_size);
  bool LoadWaterTexture(const std::string& file);
  void Render(const WaterReflection& reflection, double seconds);

  Matrix object_transform;
  Vector3 color;
  float opacity = 1;
  float opacity_threshold = 0;  // The share of the opacity that is left when seen from above.
  Vector2<float> wave_dir{0.035f, 0.01f};
  Vector2<float> wave_wrap{1, 1};
  Vector2<float> water_texture_wrap{1, 1};
  Vector2<float> wave_peak_xy{3, 0.75f};
  Vector2<float> wave_peak_zw{0.5f, 0.25f};

 private:
  RefPtr<DxVertexBuffer> vertices_;
  RefPtr<DxIndexBuffer> indices_;
  RefPtr<DcTexture> texture_;
  WaveProgram program_;
};

// A level square of bare positions, drawn with whatever states and program are set.
class DxWaterPlane {
 public:
  // Centred on the origin, with so many cells a side. False for more than 65,536 vertices.
  bool Create(int cells, float cell_size);
  bool Render();

 private:
  RefPtr<DxVertexBuffer> vertices_;
  RefPtr<DxIndexBuffer> indices_;
};

// One plane of a PxWaterSurface, over a box of the world.
class PxWater : public PxDummy {
 public:
  QUORLI_SCENE_OBJECT(PxWater, "Water", 0x42, 0x10)

  // It must outlive the plane, which isn't drawn without one.
  void Bind(const WaterReflection* reflection) { reflection_ = reflection; }

  bool SerializeCommon(TextForm form) override;
  void Update(float seconds) override;
  void Render() override;
  bool IsVisible() const override;
  // With its waves, around that level.
  BoundingBox GetBounds(float water_level) const;

  DxSurfacePlane plane;

 private:
  Matrix GridToBox() const;

  const WaterReflection* reflection_ = nullptr;
  BoundingBox box_{{}, {}};
  float wave_speed_ = 90;  // Only kept for the file.
  int32_t grid_columns_ = 100;
  int32_t grid_rows_ = 100;
  float grid_dimension_ = 100;
  std::string water_texture_;
  double time_ = 0;
};

}  // namespace quorli
