/*
 * Draws the ground as a quadtree of square chunks, and the river over it. DrawGround walks the
 * tree from its root: DrawNode drops what the camera can't see and splits nodes until they are
 * fine enough for their distance, and DrawChunk draws a node layer by layer, bottom to top. Each
 * chunk has its own vertices, cached in meshes_, while one index buffer serves them all and is
 * refilled for every pass with the blocks that show. CreateBuffers has to run before the ground
 * can be drawn.
 */
#include <bit>

#include "kit/base/debug_log.h"
#include "kit/engine/device/light_source.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/object/px_object.h"

namespace quorli {
namespace {

using enum RenderState;

constexpr int kMostBlocksAcross = 8;
constexpr size_t kMostMeshes = 256;
// Upper layers go over the same triangles again, and this brings them a little nearer so that the
// ground beneath doesn't hide them.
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

// The triangles of a square block of cells, with the skirt beside it. The diagonals turn round from
// row to row.
std::vector<uint16_t> BlockTriangles(int chunk_size, Point first_cell, int size) {
  // Vertex numbers have 16 bits, so across times across may not exceed 65536, which allows chunks
  // of at most 253 cells.
  const int across = VerticesAcross(chunk_size);
  // Only blocks at the chunk's edge take in a row of skirt. With 32 cells in blocks of 4, the
  // first block has the quad rows 0 to 4, the second 5 to 8 and the last 29 to 33.
  const auto begin = [](int cell) { return cell == 0 ? 0 : cell + 1; };
  const auto end = [&](int cell) { return cell == chunk_size ? cell + 2 : cell + 1; };
  std::vector<uint16_t> indices;
  for (int row = begin(first_cell.y); row < end(first_cell.y + size); ++row) {
    for (int column = begin(first_cell.x); column < end(first_cell.x + size); ++column) {
      const uint16_t a = across * row + column, b = a + 1;
      const uint16_t c = a + across, d = c + 1;
      if (row % 2 == 0) {
        indices.insert(indices.end(), {a, c, b, b, c, d});
      } else {
        indices.insert(indices.end(), {a, c, d, a, d, b});
      }
    }
  }
  return indices;
}

// The stage gets the layer's map, as its alpha.
void SetMapStage(int stage, const TerrainLayer& layer) {
  DxDevice& device = GetDxDevice();
  device.SetTexture(stage, layer.alpha_texture.get());
  device.SetTextureAddress(stage, TextureAddress::kClamp, TextureAddress::kClamp);
  device.SetTextureFilter(stage, TextureFilter::kMipmap);
  device.SetTexCoordIndex(stage, 0);
  device.SetTextureTransform(stage, nullptr);
  device.SetColorOp(stage, TextureOp::kUntouched);
  device.SetAlphaOp(stage, TextureOp::kSelectArg1, TextureArg::kTexture);
}

// The stage gets the layer's tiling texture. Its operations are the caller's.
void SetDetailStage(int stage, const TerrainLayer& layer) {
  DxDevice& device = GetDxDevice();
  device.SetTexture(stage, layer.texture->device_texture());
  device.SetTextureAddress(stage, TextureAddress::kWrap, TextureAddress::kWrap);
  device.SetTextureFilter(stage, TextureFilter::kMipmap);
  device.SetTexCoordIndex(stage, 1);
  Matrix tiling = Matrix::Scaling({layer.scale.x, layer.scale.y, 1});
  // The third row moves the coordinates, as the device takes a flat pair with 1 in third place:
  // scale 2 and pan 0.25 turn 0.5 into 1.25.
  tiling.set_row(2, {layer.pan.x, layer.pan.y, 1});
  device.SetTextureTransform(stage, &tiling);
}

void SetSpecular(DxMaterial& material, PackedColor color, float power) {
  material.specular = UnpackColor(color);
  material.power = power;
}

}  // namespace

// A node that is drawn as it is. In terrain space.
struct DcTerrain::Chunk {
  int level;
  Point place;  // Among the nodes of its level.
  GroundPoint corner;
  float side;
  float distance;  // From the camera.
  int tiles;       // The detail textures repeat once for each of the finest chunks.
  uint32_t layers;

  // A vertex is scaled first and moved second, since each Pre step goes before those already
  // there. At level 2 and place (3, 1) the side is 0.25, and x 0.5 becomes 0.5 * 0.25 + 0.75 =
  // 0.875. Heights are in terrain space already, so y keeps scale 1.
  Matrix ToWorld(const Matrix& terrain_to_world) const {
    Matrix matrix = terrain_to_world;
    matrix.PreTranslate(corner.AtHeight(0));
    matrix.PreScale({side, 1, side});
    return matrix;
  }
};

// The skirt counts for the box, but not for steepness or lowest, which describe the ground alone.
// Steepness is rise over run: a normal of (3, 4, 0) gives 0.75.
void DcTerrain::Block::Add(const Triangle& triangle) {
  box.Merge(BoundingBox::FromPoints(&triangle, 3));
  const Vector3 normal = triangle.Normal();
  if (normal.y <= 0) return;  // Skirt.
  steepness = std::max(steepness, Length(GroundPoint::Below(normal)) / normal.y);
  lowest = std::min({lowest, triangle.a.y, triangle.b.y, triangle.c.y});
}

// From below, as in a reflection, ground is only seen where it rises steeply enough.
bool DcTerrain::Block::IsVisible(const ViewCamera& camera) const {
  const Vector3 eye = camera.world_matrix().translation();
  // A triangle shows its upper side only to an eye above its plane, and no plane of the block is
  // lower at the eye than lowest minus steepness times the horizontal distance. With lowest 10,
  // steepness 0.5 and a reach of 3 by 4, which is 5 long, an eye at 7.5 or below sees none. An
  // orthographic camera has no single eye point, so it skips this test.
  const Vector3 reach = ComponentMax(box.max - eye, eye - box.min);
  const bool faces_camera =
      camera.is_orthographic || eye.y > lowest - steepness * Length(GroundPoint::Below(reach));
  return faces_camera && camera.IsBoxVisible(box);
}

void DcTerrain::CreateBuffers() {
  // As many across as the layers' covers can tell apart.
  const int blocks =
      std::min(1 << std::countr_zero<unsigned>(tree_.chunk_size()), kMostBlocksAcross);
  // The power of two divides the chunk evenly: 32 cells give 8 blocks of 4, and 12 cells give 4
  // blocks of 3.
  const int size = tree_.chunk_size() / blocks;
  blocks_across_ = blocks;
  blocks_.clear();
  size_t count = 0;
  for (int i = 0; i < blocks * blocks; ++i) {
    const Point first_cell{i % blocks * size, i / blocks * size};
    count += blocks_.emplace_back(BlockTriangles(tree_.chunk_size(), first_cell, size)).size();
  }
  indices_ = GetDxDevice().CreateIndexBuffer();
  indices_->Create(nullptr, count * sizeof(uint16_t), /*is_32_bit=*/false, /*dynamic=*/true);
  // Cached meshes keep a box for each block, in the order of blocks_, so they can't outlive it.
  meshes_.clear();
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
  if (!indices_ || layers_.empty() || !camera) return false;
  // Edits only mark the tree, so many of them cost one rebuild. The cached vertices hold the old
  // heights and have to go with it.
  if (std::exchange(is_tree_outdated_, false)) {
    tree_.Build(heights_, layers_);
    meshes_.clear();
  }
  if (meshes_.size() > kMostMeshes) meshes_.clear();
  draw_statistics_ = {};

  const DxStateGuard outer_states;
  SetGroundStates();
  DrawNode(0, {}, to_terrain_.TransformPoint(camera->eye));
  for (int stage = 0; stage < DxDevice::kStageCount; ++stage) {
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
  // Drops pixels that would add nothing. So where the bottom layer's map is blank, the ground has
  // a hole and writes no depth there.
  device.SetAlphaTest(CompareFunc::kGreaterEqual, 1 / 255.f);
  device.SetRenderState(kSpecular, specular_enabled);
  material_ = {};
  if (specular_enabled) SetSpecular(material_, specular_color, specular_power);

  device.SetIndices(indices_.get());
}

void DcTerrain::DrawNode(int level, Point place, Vector3 eye) {
  const float side = 1.f / (1 << level);
  const GroundPoint corner{place.x * side, place.y * side};
  if (corner.x >= heights_.extent_x() || corner.z >= heights_.extent_z()) return;
  const TerrainNode& node = tree_.node(level, place);
  const BoundingBox box{corner.AtHeight(node.min_height - skirt_height),
                        (corner + GroundPoint{side, side}).AtHeight(node.max_height)};
  // Two corners are enough only as long as to_world_ neither turns nor mirrors the terrain.
  const BoundingBox world_box{to_world_.TransformPoint(box.min), to_world_.TransformPoint(box.max)};
  if (!ViewCamera::Current()->IsBoxVisible(world_box)) return;

  // The eye clamped to the box is the box's nearest point. For an eye inside, that is the eye
  // itself, and the floor of 1e-6 keeps the distance above zero.
  const Vector3 nearest = ComponentMin(ComponentMax(eye, box.min), box.max);
  const float distance = std::max(Distance(eye, nearest), 1e-6f);
  // An error of 0.002 at mesh_quality 100 is fine beyond a distance of 0.2. Levels before the
  // first drawn one are split in any case, and nodes of the last level are drawn even if they are
  // too coarse.
  const bool is_fine = node.error * mesh_quality < distance;
  if (level < tree_.first_drawn_level() || (!is_fine && level < tree_.max_level())) {
    // The nearest first, so that it hides what it can. Bit 0 of a quadrant is east, bit 1 north.
    const int first = (eye.x > box.center().x) + 2 * (eye.z > box.center().z);
    for (int i = 0; i < 4; ++i) {
      // Flips x, then z, then both, so the far corner comes last: a first of 1 gives 1, 0, 3, 2.
      const int quadrant = first ^ i;
      DrawNode(level + 1, {2 * place.x + quadrant % 2, 2 * place.y + quadrant / 2}, eye);
    }
    return;
  }
  ApplyLights(GatherLights(world_box.center(), Length(world_box.size()) / 2));
  DrawChunk({level, place, corner, side, distance, 1 << (tree_.max_level() - level), node.layers});
}

void DcTerrain::DrawChunk(const Chunk& chunk) {
  const ChunkMesh& mesh = MeshOf(chunk);
  visible_blocks_.clear();
  for (int i = 0; i < std::ssize(blocks_); ++i) {
    if (mesh.blocks[i].IsVisible(*ViewCamera::Current())) visible_blocks_.push_back(i);
  }
  GetDxDevice().SetStreamSource(mesh.vertices.get());
  GetDxDevice().SetTransform(TransformKind::kWorld, chunk.ToWorld(to_world_));

  std::vector<const TerrainLayer*> layers;
  // Clearing the lowest set bit each time takes the layers bottom to top: 1011 gives 0, 1 and 3.
  // Those that can't be drawn drop out, and the lowest one left counts as the first, which alone
  // writes depth.
  for (uint32_t rest = chunk.layers; rest != 0; rest &= rest - 1) {
    const TerrainLayer& layer = layers_[std::countr_zero(rest)];
    if (layer.CanBeDrawn()) layers.push_back(&layer);
  }
  const bool blends = layers.size() > 1 && CanBlend(*layers[0], *layers[1]);
  if (blends) DrawBlended(chunk, *layers[0], *layers[1]);
  for (size_t i = blends ? 2 : 0; i < layers.size(); ++i) DrawLayer(chunk, *layers[i], i == 0);
  for (const TerrainLayer& layer : aux_layers_) {
    if (layer.is_enabled && layer.CanBeDrawn()) DrawLayer(chunk, layer, /*is_first=*/false);
  }
  ++draw_statistics_.nodes;
  draw_statistics_.passes += std::popcount(chunk.layers);
}

const DcTerrain::ChunkMesh& DcTerrain::MeshOf(const Chunk& chunk) {
  ChunkMesh& mesh = meshes_[{chunk.level, chunk.place.x, chunk.place.y}];
  // A skirt may be longer than it has to, so that it needn't follow each step of the camera.
  const float skirt = chunk.distance * skirt_height;
  // A new mesh gets twice the skirt it needs now and keeps it until the distance has more than
  // doubled or fallen below half. If 0.05 is needed it is made with 0.1, and lasts while the need
  // stays between 0.025 and 0.1.
  if (!mesh.vertices || mesh.skirt < skirt || mesh.skirt > 4 * skirt) {
    mesh = MakeMesh(chunk, 2 * skirt);
  }
  return mesh;
}

DcTerrain::ChunkMesh DcTerrain::MakeMesh(const Chunk& chunk, float skirt) const {
  const int cells = tree_.chunk_size();
  const int across = VerticesAcross(cells);
  // With 32 cells, indices 0 and 1 both give 0, and 33 and 34 both give 1. So the rim lies exactly
  // under the border and the skirt hangs straight down.
  const auto fraction = [&](int index) { return std::clamp(index - 1, 0, cells) / float(cells); };
  const auto is_rim = [&](int index) { return index == 0 || index == across - 1; };
  // The device takes the node's stretch out of the normals, so it has to be put in.
  const float span = chunk.side * heights_.longer_side();
  const Vector3 stretch = Normalize(scale_ * Vector3{span, 1, span});

  std::vector<TerrainVertex> vertices;
  for (int row = 0; row < across; ++row) {
    for (int column = 0; column < across; ++column) {
      const GroundPoint in_node{fraction(column), fraction(row)};
      const GroundPoint in_terrain = chunk.corner + in_node * chunk.side;
      const Point sample = heights_.NearestSample(in_terrain.x, in_terrain.z);
      const float drop = is_rim(row) || is_rim(column) ? skirt : 0;
      vertices.push_back({in_node.AtHeight(heights_.HeightOf(sample) - drop),
                          heights_.NormalOf(sample, scale_) * stretch,
                          {in_terrain.x, in_terrain.z},
                          {in_node.x * chunk.tiles, in_node.z * chunk.tiles}});
    }
  }
  ChunkMesh mesh{.skirt = skirt, .vertices = GetDxDevice().CreateVertexBuffer(), .blocks = {}};
  mesh.vertices->Create(vertices.data(), std::span(vertices).size_bytes(),
                        TerrainVertex::kDeclaration);
  const Matrix to_world = chunk.ToWorld(to_world_);
  // DrawChunk looks these up by the index in blocks_, so there has to be one for each entry. They
  // are in world space, which ties the mesh to the to_world_ it was made with.
  for (const std::vector<uint16_t>& corners : blocks_) {
    Block& block = mesh.blocks.emplace_back();
    for (size_t i = 0; i < corners.size(); i += 3) {
      const auto corner = [&](int c) {
        return to_world.TransformPoint(vertices[corners[i + c]].position);
      };
      block.Add({corner(0), corner(1), corner(2)});
    }
  }
  return mesh;
}

// Of an upper layer, only the blocks where it shows.
int DcTerrain::FillIndices(const Chunk& chunk, const TerrainLayer& layer, bool is_first) {
  // As blocks_across_ is a power of two, each block is a node further down the layer's cover. At
  // level 2 with 8 across that is level 5, and block 10 of node (3, 1) is at (26, 9).
  const int level = chunk.level + std::countr_zero<unsigned>(blocks_across_);
  const std::span<uint16_t> indices = indices_->LockAs<uint16_t>(LockMode::kDiscard);
  auto end = indices.begin();
  for (const int i : visible_blocks_) {
    const Point square{chunk.place.x * blocks_across_ + i % blocks_across_,
                       chunk.place.y * blocks_across_ + i / blocks_across_};
    if (is_first || layer.cover.Shows(level, square)) end = std::ranges::copy(blocks_[i], end).out;
  }
  indices_->Unlock();
  return end - indices.begin();
}

// Whether one pass can show both, with the light that falls on either.
bool DcTerrain::CanBlend(const TerrainLayer& first, const TerrainLayer& second) const {
  // The blended pass ignores the first layer's map and the alpha of both textures, so the first
  // has to be solid and neither texture may have alpha.
  return first.cover.is_solid() && !first.texture->HasAlpha() && !second.texture->HasAlpha() &&
         first.light_enable == second.light_enable && !specular_enabled;
}

void DcTerrain::DrawBlended(const Chunk& chunk, const TerrainLayer& first,
                            const TerrainLayer& second) {
  using enum TextureArg;
  using enum TextureOp;
  DxDevice& device = GetDxDevice();
  SetDetailStage(0, first);
  device.SetColorOp(0, kSelectArg1, kTexture);
  device.SetAlphaOp(0, kUntouched);
  // Stage 1 only brings in the second map's alpha, by which stage 2 mixes: at 0.25 the result is a
  // quarter of the second texture and three quarters of the first. Stage 2 then puts the diffuse
  // alpha in its place, or the map would also blend the ground with what is behind it.
  SetMapStage(1, second);
  SetDetailStage(2, second);
  device.SetColorOp(2, kBlendCurrentAlpha, kTexture, kCurrent);
  device.SetAlphaOp(2, kSelectArg1, kDiffuse);
  device.SetTexture(3, nullptr);
  device.SetColorOp(3, kModulate, kCurrent, kDiffuse);
  device.SetAlphaOp(3, kUntouched);
  DrawStages(chunk, first, /*is_first=*/true);
}

void DcTerrain::DrawLayer(const Chunk& chunk, const TerrainLayer& layer, bool is_first) {
  using enum TextureArg;
  DxDevice& device = GetDxDevice();
  SetMapStage(0, layer);
  SetDetailStage(1, layer);
  device.SetColorOp(1, TextureOp::kModulate, kTexture, kDiffuse);
  device.SetAlphaOp(1, TextureOp::kModulate, kTexture, kCurrent);
  device.DisableStage(2);
  DrawStages(chunk, layer, is_first);
}

void DcTerrain::DrawStages(const Chunk& chunk, const TerrainLayer& layer, bool is_first) {
  const int index_count = FillIndices(chunk, layer, is_first);
  if (index_count == 0) return;
  DxDevice& device = GetDxDevice();
  device.SetRenderState(kDepthWrite, is_first);
  device.SetDepthBias(0, is_first ? 0 : kUpperLayerDepthBias);
  device.SetRenderState(kLighting, layer.light_enable);
  if (specular_enabled && layer.specular_power > 0) {
    SetSpecular(material_, layer.specular_color, layer.specular_power);
  }
  device.SetMaterial(material_);
  if (!device.DrawIndexedPrimitive(PrimitiveType::kTriangleList, 0, index_count / 3)) {
    DebugLog("DcTerrain::DrawStages() DrawIndexedPrimitive failed.");
  }
}

void DcTerrain::DrawWater() {
  if (!river_ || river_->triangle_count() == 0 || water_effect_.IsReflecting()) return;
  // The lights that the device has are those of whatever was drawn last.
  ApplyLights(GatherLights(river_->bounds().center(), 0));
  // If the effect refuses, the river draws itself without it, and no EndRenderMesh is due.
  if (!water_effect_.BeginRenderMesh(kIdentityMatrix)) return river_->Render();
  river_->DrawPrimitive();
  water_effect_.EndRenderMesh();
}

bool DcTerrain::RenderReflection(PxObject& scene) {
  // The scene's Render may come back to this terrain, so a mirror pass that is running must not
  // start another.
  if (!river_ || !ViewCamera::Current() || MirrorPass::IsRunning()) return false;
  const BoundingBox seen = river_->FindBoundsInView(CameraWithinFog());
  river_->visible = !seen.IsEmpty();
  if (!river_->visible || !water_effect_.BeginReflection(seen)) return false;
  scene.Render();
  water_effect_.EndReflection();
  return true;
}

void DcTerrain::UpdateRiver(float seconds) {
  if (river_) river_->Update(seconds);
}

}  // namespace quorli
