/*
 * Builds level grids of water, each drawn as one triangle strip, and moves them with waves under
 * ripples and a mirrored scene. PxWater reads its settings, creates its plane from them and
 * stretches the grid over its box. When drawn, it hands its running time to the plane, which
 * passes that and the wave settings to the vertex program. The mirror picture and the bump texture
 * come from a WaterReflection that outlives the planes, while the switch for reflecting is one
 * variable for the whole program.
 */
#include "kit/engine/nature/px_water.h"

#include <cmath>

#include "kit/base/debug_log.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"

namespace quorli {
namespace {

// The strips use 16-bit indices, which reach vertices 0 to 65,535.
constexpr int kMaxGridVertices = 65536;

// Shared by all reflections. WaterReflection::Create clears it for an empty bump file name, and
// nothing turns it on again.
bool is_reflection_enabled = true;

RefPtr<DcTexture> LoadOrReport(const std::string& file) {
  RefPtr<DcTexture> texture = LoadTexture(file);
  if (!texture) DebugLog("Failed to read the file : %s!", file.c_str());
  return texture;
}

// The 64-bit ones widen the product, so large counts from a scene file can't overflow. 255 x 255
// cells need 256 * 256 = 65,536 vertices and just fit; 256 x 255 cells don't.
bool FitsIndices(int columns, int rows) {
  return (columns + int64_t{1}) * (rows + int64_t{1}) <= kMaxGridVertices;
}

// Dividing by 2.f keeps odd counts centred: with 3 rows, x runs from -1.5 to 1.5. z falls as the
// column rises.
Vector3 GridPoint(int column, int row, int columns, int rows) {
  return {row - rows / 2.f, 0, columns / 2.f - column};
}

// One strip through a grid whose vertices lie row by row. Odd rows run backwards.
RefPtr<DxIndexBuffer> MakeZigZagStrip(int columns, int rows) {
  std::vector<uint16_t> strip;
  for (int r = 0; r < rows; ++r) {
    const int odd = r % 2;
    // With 2 columns and 2 rows, the strip is 0 3 1 4 2 5, then 8 5 7 4 6 3. At the turn, the
    // triangles 2 5 8 and 5 8 5 have no area in the level grid, so the rows join without a
    // restart. Odd rows also swap the upper and lower vertex, which is what makes the turn fit.
    for (int c = 0; c <= columns; ++c) {
      const int column = odd ? columns - c : c;
      for (const int row : {r + odd, r + 1 - odd}) strip.push_back(row * (columns + 1) + column);
    }
  }
  RefPtr<DxIndexBuffer> indices = GetDxDevice().CreateIndexBuffer();
  indices->Create(strip.data(), std::span(strip).size_bytes(), /*is_32_bit=*/false);
  return indices;
}

bool DrawStrip(DxVertexBuffer& vertices, DxIndexBuffer& indices) {
  DxDevice& device = GetDxDevice();
  device.SetStreamSource(&vertices);
  device.SetIndices(&indices);
  // Each index after the first two adds a triangle to a strip.
  return device.DrawIndexedPrimitive(PrimitiveType::kTriangleStrip, 0, indices.index_count() - 2);
}

}  // namespace

bool WaterReflection::Create(const std::string& bump_file) {
  if (map_) return true;
  // The map stays local until the bump texture has loaded. If either step fails, map_ is still
  // null and a later call tries again.
  auto map = MakeRef<DxRenderTarget>();
  if (!map->CreateDefault(map_size, map_size)) {
    DebugLog("Failed to create depth buffer of reflection map!");
    return false;
  }
  if (bump_file.empty()) {
    is_reflection_enabled = false;
  } else {
    bump_texture_ = LoadOrReport(bump_file);
    if (!bump_texture_) return false;
    PrepareBumpMap(*bump_texture_);
  }
  map_ = std::move(map);
  return true;
}

void WaterReflection::Release() {
  map_ = nullptr;
  bump_texture_ = nullptr;
}

bool WaterReflection::IsEnabled() { return is_reflection_enabled; }

bool DxSurfacePlane::Create(int columns, int rows, float cell_size) {
  if (columns < 1 || rows < 1 || cell_size == 0) return false;
  if (!FitsIndices(columns, rows)) {
    DebugLog("Failed to create vertex buffer!");
    return false;
  }
  std::vector<DxColorVertex> vertices;
  for (int r = 0; r <= rows; ++r) {
    for (int c = 0; c <= columns; ++c) {
      // u follows the rows and v the columns, both moved by half a cell: with 100 rows, u runs
      // from 0.005 to 1.005.
      vertices.push_back({.position = GridPoint(c, r, columns, rows) * cell_size,
                          .uv = {(r + 0.5f) / rows, (c + 0.5f) / columns}});
    }
  }
  vertices_ = GetDxDevice().CreateVertexBuffer();
  vertices_->Create(vertices.data(), std::span(vertices).size_bytes(), DxColorVertex::kDeclaration);
  indices_ = MakeZigZagStrip(columns, rows);
  // A grid that is created again loses its texture, so LoadWaterTexture has to come after Create.
  texture_ = nullptr;
  return true;
}

// A failed load also drops the earlier texture.
bool DxSurfacePlane::LoadWaterTexture(const std::string& file) {
  texture_ = LoadOrReport(file);
  if (!texture_) return false;
  texture_->address_u = texture_->address_v = TextureAddress::kClamp;
  texture_->filter = TextureFilter::kLinear;
  return true;
}

void DxSurfacePlane::Render(const WaterReflection& reflection, double seconds) {
  if (!vertices_) return DebugLog("DxSurfacePlane::Render() failed!");
  // The program multiplies these cycles by another 0.01. The first wave thus has 0.004 cycles per
  // unit along x and -0.003 along z, which is 0.005 along its own direction, or one crest every
  // 200 units.
  WaterWaves waves{.world = object_transform,
                   .cycles_x = Vector4{4, 2, 2, 0} * 0.1f,
                   .cycles_z = Vector4{-3, 2, 0, 2} * 0.1f,
                   .heights = {wave_peak_xy.x, wave_peak_xy.y, wave_peak_zw.x, wave_peak_zw.y},
                   .color = ToColor(color, opacity),
                   .opacity_from_above = opacity_threshold,
                   .texture_scale = water_texture_wrap,
                   .bump_scale = wave_wrap,
                   .drift = wave_dir};
  // Replaces the height that the transform gives, so all planes that share a reflection lie at its
  // level.
  waves.world.m[3][1] = reflection.water_level;
  program_.SetWaves(waves, seconds);

  DxDevice& device = GetDxDevice();
  const DxStateGuard outer_states;
  device.SetVertexProgram(&program_);
  SetWaterStates();
  // This turns off all stages, so the reflection stages have to be added after it.
  SetWaterStages(texture_.get());
  // Create and Release set and clear the bump texture together with the map, so map() isn't null
  // once the bump texture is known to exist.
  if (WaterReflection::IsEnabled() && reflection.bump_texture() && reflection.map()->texture()) {
    AddReflectionStages(*reflection.bump_texture(), WaterReflection::kBumpiness,
                        *reflection.map()->texture(), TextureOp::kModulate);
  }
  if (!DrawStrip(*vertices_, *indices_)) {
    DebugLog("DrawIndexedPrimitive failed in DxSurfacePlane::Render()!");
  }
  // Also runs after a failed draw, so that the wave program doesn't stay set for whatever is drawn
  // next.
  EndWaterShading();
}

bool DxWaterPlane::Create(int cells, float cell_size) {
  constexpr DxVertexElement kDeclaration[] = {{VertexUsage::kPosition, VertexType::kFloat3}};
  if (cells < 1 || !FitsIndices(cells, cells)) {
    DebugLog("DxWaterPlane: Failed to create vertex buffer!");
    return false;
  }
  std::vector<Vector3> points;
  for (int r = 0; r <= cells; ++r) {
    for (int c = 0; c <= cells; ++c) points.push_back(GridPoint(c, r, cells, cells) * cell_size);
  }
  vertices_ = GetDxDevice().CreateVertexBuffer();
  vertices_->Create(points.data(), std::span(points).size_bytes(), kDeclaration);
  indices_ = MakeZigZagStrip(cells, cells);
  return true;
}

bool DxWaterPlane::Render() {
  if (vertices_ && DrawStrip(*vertices_, *indices_)) return true;
  DebugLog("DxWaterPlane::Render() DrawIndexedPrimitive failed.");
  return false;
}

bool PxWater::SerializeCommon(TextForm form) {
  const bool result = PxDummy::SerializeCommon(form);
  const bool has_lower = form.Field("LowerBound", box_.min);
  const bool has_upper = form.Field("UpperBound", box_.max);
  // Only the box is required when reading. The other fields keep their defaults if they are
  // absent.
  if (!form.saving() && !(has_lower && has_upper)) return false;
  form.Field("Opacity", plane.opacity);
  form.Field("OpacityThreshold", plane.opacity_threshold);
  form.Field("Color", plane.color);
  form.Field("WaveSpeed", wave_speed_);
  form.Field("GridColumns", grid_columns_);
  form.Field("GridRows", grid_rows_);
  form.Field("GridDimension", grid_dimension_);
  form.Field("WaveDir", plane.wave_dir);
  form.Field("WaveWrap", plane.wave_wrap);
  form.Field("WaterTextureWrap", plane.water_texture_wrap);
  form.Field("WavePeakXY", plane.wave_peak_xy);
  form.Field("WavePeakZW", plane.wave_peak_zw);
  form.Field("WaterTexture", water_texture_);
  if (form.saving()) return result;

  if (!plane.Create(grid_columns_, grid_rows_, grid_dimension_)) return false;
  // A texture that is named but can't be loaded fails the whole plane; an empty name just leaves
  // it without one.
  if (!water_texture_.empty() && !plane.LoadWaterTexture(water_texture_)) return false;
  plane.object_transform = GridToBox();
  return result;
}

// Scales the grid's full width to the box: 100 rows of 100 units span 10,000, so a box 5,000 wide
// gives 0.5 along x. For a flat box the axes are plain x, y and z; a box with height tilts them.
Matrix PxWater::GridToBox() const {
  const Vector3 size = box_.size();
  const Vector3 side = Normalize({size.x, size.y, 0});
  const Vector3 forward = Normalize({0, size.y, size.z});
  return Matrix::FromRows(side * (size.x / (grid_rows_ * grid_dimension_)), Cross(forward, side),
                          forward * (size.z / (grid_columns_ * grid_dimension_)), box_.center());
}

void PxWater::Update(float seconds) {
  PxObject::Update(seconds);
  time_ += seconds;
}

void PxWater::Render() {
  if (reflection_) plane.Render(*reflection_, time_);
}

// The four waves can at most peak together, so their heights add up. The defaults give 3 + 0.75 +
// 0.5 + 0.25 = 4.5, hence 95.5 to 104.5 around level 100.
BoundingBox PxWater::GetBounds(float water_level) const {
  const float height = std::abs(plane.wave_peak_xy.x) + std::abs(plane.wave_peak_xy.y) +
                       std::abs(plane.wave_peak_zw.x) + std::abs(plane.wave_peak_zw.y);
  BoundingBox bounds = box_;
  bounds.min.y = water_level - height;
  bounds.max.y = water_level + height;
  return bounds;
}

bool PxWater::IsVisible() const {
  const ViewCamera* camera = ViewCamera::Current();
  // The sphere goes through the box's corners: a box of 60 x 0 x 80 has a diagonal of 100 and a
  // radius of 50.
  return camera && camera->IsSphereVisible(box_.center(), Length(box_.size()) / 2);
}

}  // namespace quorli
