/*
 * Keeps a flat sheet of water as a list of square cells and draws it in up to two textured passes.
 * Serialize and Build supply the settings and the cells, and FillVertices turns them into one
 * vertex buffer, six vertices for each cell in the order of the list. Drawing relies on that
 * order: FindStretch picks a run of cells by index, and DrawTriangles converts it into a vertex
 * range. Update only moves the texture matrices, so the scrolling never touches the vertices.
 */
#include "kit/engine/nature/dc_river.h"

#include <cmath>

#include "kit/base/debug_log.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/nature/water_shading.h"

namespace quorli {

// Reading starts from an empty name, so a description without a texture doesn't keep the old one.
// A failed load empties it again.
void sRiverLayer::Serialize(TextForm form) {
  if (!form.saving()) texture_name.clear();
  if (form.Field("Texture", texture_name) && !texture_name.empty()) {
    const RefPtr<DcTexture>& texture = material.textures[0] = LoadTexture(texture_name);
    if (texture) {
      texture->address_u = texture->address_v = TextureAddress::kWrap;
    } else {
      DebugLog("sRiverLayer: Read texture %s failed.", texture_name.c_str());
      texture_name.clear();
    }
  }
  form.Field("Opacity", material.surface.diffuse.a);
  form.Field("UV_Speed", uv_speed);
  form.Field("UV", uv);
}

// Changes the grid size and height but not the vertices, so Build has to follow.
bool DcRiver::Serialize(TextForm form) {
  form.Field("GridSize", grid_size_);
  form.Field("Height", height_);
  if (const auto layer = form.Child("Layer1")) layers[0].Serialize(*layer);
  if (const auto layer = form.Child("Layer2")) layers[1].Serialize(*layer);
  return true;
}

void DcRiver::Build(const TerrainMap& water_map) {
  cells_.clear();
  const float size = grid_size_;
  for (int row = 0; row < water_map.height(); ++row) {
    for (int column = 0; column < water_map.width(); ++column) {
      if (water_map.Get({column, row}) < TerrainMap::kThreshold) continue;
      // With a grid size of 50, the map cell in column 3 and row 2 gets its corner at x 150, z
      // 100.
      cells_.push_back({column * size, row * size});
    }
  }
  FillVertices();
}

void DcRiver::SetHeight(float height) {
  if (height < 0) return;
  height_ = height;
  FillVertices();
}

void DcRiver::SetGridSize(uint32_t size) {
  grid_size_ = size;
  FillVertices();
}

// Must run after each change to the cells, the height or the grid size, because the buffer holds
// finished world positions. Without cells the buffer becomes null, which IsInView takes as nothing
// to draw.
void DcRiver::FillVertices() {
  constexpr GroundPoint kCorners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 1}, {1, 0}, {0, 0}};
  std::vector<DxLitVertex> vertices;
  vertices.reserve(cells_.size() * std::size(kCorners));
  for (const GroundPoint cell : cells_) {
    for (const GroundPoint corner : kCorners) {
      vertices.push_back(
          {(cell + corner * grid_size_).AtHeight(height_), {0, 1, 0}, {1 - corner.z, corner.x}});
    }
  }
  bounds_ = BoundingBox::FromPoints(vertices.data(), vertices.size(), sizeof(DxLitVertex));
  vertices_ = vertices.empty() ? nullptr : GetDxDevice().CreateVertexBuffer();
  if (!vertices_) return;
  vertices_->Create(vertices.data(), std::span(vertices).size_bytes(), DxLitVertex::kDeclaration);
}

void DcRiver::Update(float seconds) {
  constexpr float kWrapAt = 4;
  for (sRiverLayer& layer : layers) {
    layer.material.EnableTextureMatrix(0, true);
    float* const offset = layer.material.GetTextureMatrix(0)->m[2];
    // The third row of the matrix shifts the coordinates. A wrapping texture repeats at every
    // whole unit, so dropping multiples of 4 doesn't show, while the offset stays small enough to
    // keep its precision. A factor of 1 and a speed of 0.5 add 0.05 in 0.1 seconds.
    offset[0] = std::fmod(offset[0] + layer.uv.x * layer.uv_speed.x * seconds, kWrapAt);
    offset[1] = std::fmod(offset[1] + layer.uv.y * layer.uv_speed.y * seconds, kWrapAt);
  }
}

bool DcRiver::IsInView() const {
  const ViewCamera* camera = ViewCamera::Current();
  return vertices_ && visible && camera && camera->IsBoxVisible(bounds_);
}

// One draw call needs an unbroken run, so hidden cells inside it are drawn too: if only cells 3
// and 7 are in view, first is 3 and count is 5. The bounds take in just the visible ones.
DcRiver::Stretch DcRiver::FindStretch(const ViewCamera& camera) const {
  const Vector3 square = GroundPoint{1, 1}.AtHeight(0) * grid_size_;
  const Vector3 waves{0, grid_size_ / 2.f, 0};  // They stay far below it.
  Stretch stretch;
  for (int i = 0; i < std::ssize(cells_); ++i) {
    const Vector3 corner = cells_[i].AtHeight(height_);
    if (!camera.IsBoxVisible({corner - waves, corner + square + waves})) continue;
    if (stretch.count == 0) stretch.first = i;
    stretch.count = i + 1 - stretch.first;
    stretch.bounds.Merge({corner, corner + square});
  }
  return stretch;
}

// Uses the current camera without a null check, so callers must have passed IsInView.
bool DcRiver::DrawTriangles() {
  constexpr int kVertices = 6;  // For each square.
  const Stretch stretch = FindStretch(*ViewCamera::Current());
  GetDxDevice().SetStreamSource(vertices_.get());
  return GetDxDevice().DrawPrimitive(PrimitiveType::kTriangleList, kVertices * stretch.first,
                                     2 * stretch.count);
}

void DcRiver::Render() {
  if (!IsInView()) return;
  DxDevice& device = GetDxDevice();
  const DxStateGuard outer_states;
  SetWaterStates();
  device.SetRenderState(RenderState::kLighting, true);
  device.SetRenderState(RenderState::kVertexColor, false);
  device.SetTransformIdentity(TransformKind::kWorld);
  for (int i = 0; i < std::ssize(layers); ++i) {
    RenderMaterial& material = layers[i].material;
    if (!material.textures[0]) continue;
    if (i > 0) device.SetBlendFunc(BlendFactor::kSrcAlpha, BlendFactor::kOne);
    material.tint_by_factor = false;
    material.ApplyState();
    material.SetupStages();
    if (DrawTriangles()) continue;
    return DebugLog("DcRiver::RenderRiver() DrawPrimitive for layer %d failed.", i);
  }
}

void DcRiver::DrawPrimitive() {
  if (IsInView() && !DrawTriangles()) DebugLog("DcRiver::DrawPrimitive() DrawPrimitive failed.");
}

bool DcRiver::Pick(Vector3 start, Vector3 end, Vector3& point) const {
  const float fraction = (height_ - start.y) / (end.y - start.y);
  // A level segment divides by zero and gives an infinity or NaN. Written as a negated range test,
  // the condition turns both away; a plain test for outside the range would let NaN through.
  if (!(fraction >= 0 && fraction <= 1)) return false;
  const GroundPoint crossing = GroundPoint::Below(Lerp(start, end, fraction));
  const auto is_within = [&](float offset) { return offset >= 0 && offset <= grid_size_; };
  for (const GroundPoint cell : cells_) {
    if (!is_within(crossing.x - cell.x) || !is_within(crossing.z - cell.z)) continue;
    point = crossing.AtHeight(height_);
    return true;
  }
  return false;
}

ResourceStats DcRiver::GetResourceStats() const {
  const DcTexture* first = layers[0].material.textures[0].get();
  const DcTexture* second = layers[1].material.textures[0].get();
  ResourceStats stats;
  if (first) stats.texture_bytes += first->GetMemorySize();
  // Two layers may share a texture, which then counts once.
  if (second && second != first) stats.texture_bytes += second->GetMemorySize();
  if (vertices_) stats.vertex_bytes = vertices_->size();
  stats.other_bytes = std::span(cells_).size_bytes();
  return stats;
}

}  // namespace quorli
