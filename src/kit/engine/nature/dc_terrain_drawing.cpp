#include <bit>

#include "kit/base/debug_log.h"
#include "kit/engine/device/light_source.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/object/px_object.h"

namespace quorli {
namespace {

using enum RenderState;

constexpr int kMapStage = 0;
constexpr int kDetailStage = 1;
constexpr float kUpperLayerDepthBias = -1.f / (1 << 20);

struct TerrainVertex {
  Vector3 position;  // Across the node from 0 to 1; the height in terrain space.
  Vector3 normal;
  Vector2<float> map_uv;
  Vector2<float> detail_uv;

  static constexpr DxVertexElement kDeclaration[] = {{VertexUsage::kPosition, VertexType::kFloat3},
                                                     {VertexUsage::kNormal, VertexType::kFloat3},
                                                     {VertexUsage::kTexCoord, VertexType::kFloat2},
                                                     {VertexUsage::kTexCoord, VertexType::kFloat2}};
};

// A chunk's border is there twice: the outer ring hangs down as its skirt.
int VerticesAcross(int chunk_size) { return chunk_size + 3; }

// Goes to and fro, row by row. Repeating a row's last index turns the strip round.
std::vector<uint16_t> ChunkStrip(int across) {
  std::vector<uint16_t> strip;
  for (int row = 0; row + 1 < across; ++row) {
    for (int j = 0; j < across; ++j) {
      const int column = row % 2 == 0 ? j : across - 1 - j;
      strip.push_back(across * row + column);
      strip.push_back(across * (row + 1) + column);
    }
    strip.push_back(strip.back());
  }
  return strip;
}

void SetSpecular(DxMaterial& material, PackedColor color, float power) {
  material.specular = UnpackColor(color);
  material.power = power;
}

}  // namespace

// A node that is drawn as it is. In terrain space.
struct DcTerrain::Chunk {
  GroundPoint corner;
  float side;
  float distance;  // From the camera.
  int tiles;       // The detail textures repeat once for each of the finest chunks.
  uint32_t layers;
};

void DcTerrain::CreateBuffers() {
  const int across = VerticesAcross(tree_.chunk_size());
  vertices_ = GetDxDevice().CreateVertexBuffer();
  vertices_->Create(nullptr, across * across * sizeof(TerrainVertex), TerrainVertex::kDeclaration,
                    /*dynamic=*/true);
  const std::vector<uint16_t> strip = ChunkStrip(across);
  indices_ = GetDxDevice().CreateIndexBuffer();
  indices_->Create(strip.data(), std::span(strip).size_bytes(), /*is_32_bit=*/false);
}

void DcTerrain::Draw() {
  DrawGround();
  DrawWater();
}

bool DcTerrain::DrawPass(bool water) {
  if (!water) return DrawGround();
  DrawWater();
  return true;
}

bool DcTerrain::DrawGround() {
  const ViewCamera* camera = ViewCamera::Current();
  if (!vertices_ || layers_.empty() || !camera) return false;
  if (std::exchange(is_tree_outdated_, false)) tree_.Build(heights_, layers_);
  draw_statistics_ = {};

  const DxStateGuard outer_states;
  SetGroundStates();
  DrawNode(0, {}, to_terrain_.TransformPoint(camera->eye));
  for (const int stage : {kMapStage, kDetailStage}) {
    GetDxDevice().DisableStage(stage);
    GetDxDevice().SetTexCoordIndex(stage, 0);
    GetDxDevice().SetTextureTransform(stage, nullptr);
  }
  return true;
}

void DcTerrain::SetGroundStates() {
  DxDevice& device = GetDxDevice();
  for (const RenderState on : {kDepthTest, kAlphaBlend, kAlphaTest})
    device.SetRenderState(on, true);
  device.SetBlendFunc(BlendFactor::kSrcAlpha, BlendFactor::kInvSrcAlpha);
  device.SetAlphaTest(CompareFunc::kGreaterEqual, 1 / 255.f);
  device.SetRenderState(kSpecular, specular_enabled);
  material_ = {};
  if (specular_enabled) SetSpecular(material_, specular_color, specular_power);

  using enum TextureArg;
  for (const int stage : {kMapStage, kDetailStage}) {
    const auto address = stage == kMapStage ? TextureAddress::kClamp : TextureAddress::kWrap;
    device.SetTextureAddress(stage, address, address);
    device.SetTextureFilter(stage, TextureFilter::kMipmap);
    device.SetTexCoordIndex(stage, stage);
  }
  device.SetTextureTransform(kMapStage, nullptr);
  device.SetColorOp(kMapStage, TextureOp::kSelectArg1, kTexture);
  device.SetAlphaOp(kMapStage, TextureOp::kSelectArg1, kTexture);
  device.SetColorOp(kDetailStage, TextureOp::kModulate, kTexture, kDiffuse);
  device.SetAlphaOp(kDetailStage, TextureOp::kModulate, kTexture, kCurrent);
  device.DisableStage(kDetailStage + 1);
  device.SetStreamSource(vertices_.get());
  device.SetIndices(indices_.get());
}

void DcTerrain::DrawNode(int level, Point place, Vector3 eye) {
  const float side = 1.f / (1 << level);
  const GroundPoint corner{place.x * side, place.y * side};
  if (corner.x >= heights_.extent_x() || corner.z >= heights_.extent_z()) return;
  const TerrainNode& node = tree_.node(level, place);
  const BoundingBox box{corner.AtHeight(node.min_height - skirt_height),
                        (corner + GroundPoint{side, side}).AtHeight(node.max_height)};
  const BoundingBox world_box{to_world_.TransformPoint(box.min), to_world_.TransformPoint(box.max)};
  if (!ViewCamera::Current()->IsBoxVisible(world_box)) return;

  const Vector3 nearest = ComponentMin(ComponentMax(eye, box.min), box.max);
  const float distance = std::max(Distance(eye, nearest), 1e-6f);
  const bool is_fine = node.error * mesh_quality < distance;
  if (level < tree_.first_drawn_level() || (!is_fine && level < tree_.max_level())) {
    // The nearest first, so that it hides what it can. Bit 0 of a quadrant is east, bit 1 north.
    const int first = (eye.x > box.center().x) + 2 * (eye.z > box.center().z);
    for (int i = 0; i < 4; ++i) {
      const int quadrant = first ^ i;
      DrawNode(level + 1, {2 * place.x + quadrant % 2, 2 * place.y + quadrant / 2}, eye);
    }
    return;
  }
  ApplyLights(GatherLights(world_box.center(), Length(world_box.size()) / 2));
  DrawChunk({corner, side, distance, 1 << (tree_.max_level() - level), node.layers});
}

void DcTerrain::DrawChunk(const Chunk& chunk) {
  FillChunk(chunk);
  Matrix world = to_world_;
  world.PreTranslate(chunk.corner.AtHeight(0));
  world.PreScale({chunk.side, 1, chunk.side});
  GetDxDevice().SetTransform(TransformKind::kWorld, world);

  for (uint32_t rest = chunk.layers; rest != 0; rest &= rest - 1) {
    DrawLayer(layers_[std::countr_zero(rest)], /*is_first=*/rest == chunk.layers);
  }
  for (const TerrainLayer& layer : aux_layers_) {
    if (layer.is_enabled) DrawLayer(layer, /*is_first=*/false);
  }
  ++draw_statistics_.nodes;
  draw_statistics_.passes += std::popcount(chunk.layers);
}

void DcTerrain::FillChunk(const Chunk& chunk) {
  const int cells = tree_.chunk_size();
  const int across = VerticesAcross(cells);
  const auto fraction = [&](int index) { return std::clamp(index - 1, 0, cells) / float(cells); };
  const auto is_rim = [&](int index) { return index == 0 || index == across - 1; };
  // The device takes the node's stretch out of the normals, so it has to be put in.
  const float span = chunk.side * heights_.longer_side();
  const Vector3 stretch = Normalize(scale_ * Vector3{span, 1, span});

  TerrainVertex* vertex = vertices_->LockAs<TerrainVertex>(LockMode::kDiscard).data();
  for (int row = 0; row < across; ++row) {
    for (int column = 0; column < across; ++column) {
      const GroundPoint in_node{fraction(column), fraction(row)};
      const GroundPoint in_terrain = chunk.corner + in_node * chunk.side;
      const Point sample = heights_.NearestSample(in_terrain.x, in_terrain.z);
      const float drop = is_rim(row) || is_rim(column) ? chunk.distance * skirt_height : 0;
      *vertex++ = {in_node.AtHeight(heights_.HeightOf(sample) - drop),
                   heights_.NormalOf(sample, scale_) * stretch,
                   {in_terrain.x, in_terrain.z},
                   {in_node.x * chunk.tiles, in_node.z * chunk.tiles}};
    }
  }
  vertices_->Unlock();
}

void DcTerrain::DrawLayer(const TerrainLayer& layer, bool is_first) {
  if (!layer.alpha_texture || !layer.texture || !layer.texture->device_texture()) return;
  DxDevice& device = GetDxDevice();
  device.SetTexture(kMapStage, layer.alpha_texture.get());
  device.SetTexture(kDetailStage, layer.texture->device_texture());
  Matrix tiling = Matrix::Scaling({layer.scale.x, layer.scale.y, 1});
  tiling.set_row(2, {layer.pan.x, layer.pan.y, 1});
  device.SetTextureTransform(kDetailStage, &tiling);

  device.SetRenderState(kDepthWrite, is_first);
  device.SetDepthBias(0, is_first ? 0 : kUpperLayerDepthBias);
  device.SetRenderState(kLighting, layer.light_enable);
  if (specular_enabled && layer.specular_power > 0) {
    SetSpecular(material_, layer.specular_color, layer.specular_power);
  }
  device.SetMaterial(material_);
  if (!device.DrawIndexedPrimitive(PrimitiveType::kTriangleStrip, 0, indices_->index_count() - 2)) {
    DebugLog("DcTerrain::DrawLayer() DrawIndexedPrimitive failed.");
  }
}

void DcTerrain::DrawWater() {
  if (!river_ || river_->triangle_count() == 0 || water_effect_.IsReflecting()) return;
  // The lights that the device has are those of whatever was drawn last.
  ApplyLights(GatherLights(river_->bounds().center(), 0));
  if (!water_effect_.BeginRenderMesh(kIdentityMatrix)) return river_->Render();
  river_->DrawPrimitive();
  water_effect_.EndRenderMesh();
}

bool DcTerrain::RenderReflection(PxObject& scene) {
  if (!river_ || !ViewCamera::Current() || MirrorPass::IsRunning()) return false;
  river_->visible = CameraWithinFog().IsBoxVisible(river_->bounds());
  if (!river_->visible || !water_effect_.BeginReflection(river_->bounds())) return false;
  scene.Render();
  water_effect_.EndReflection();
  return true;
}

void DcTerrain::UpdateRiver(float seconds) {
  if (river_) river_->Update(seconds);
}

}  // namespace quorli
