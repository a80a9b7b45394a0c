/*
 * Bakes grass blades into static vertex buffers and draws those in view with a vertex program that
 * sways them. Adding blades, moving them or changing their normals goes through BuildVertices,
 * which refills the tanks and marks the tree as outdated; Render and PickBlade rebuild it before
 * they search. A blade's index in blades_ links the tree to the tanks, so a cut blade keeps its
 * slot and is marked by an empty box. The tree points into blades_, so it can't be used after that
 * vector grows until it is rebuilt.
 */
#include "kit/engine/nature/grass_field.h"

#include <cmath>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/light_source.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/mesh/binary_stream.h"
#include "kit/engine/nature/dc_terrain.h"

namespace quorli {
namespace {

constexpr int kQuadVertices = 4;
// Corners 0 and 1 are the top and bottom of one side, 2 and 3 those of the other, as BuildVertices
// adds them.
constexpr uint16_t kQuadIndices[] = {0, 1, 2, 2, 1, 3};
constexpr size_t kBatchIndices = 6144;
constexpr int kLeafBlades = 100;
constexpr int kTreeLevels = 10;

// The wind's phase runs across the field, so that it passes through in gusts.
constexpr char kSwaySource[] = R"(
uniform vec3 lightDiffuse, ambientLight;
uniform vec3 waveDir;
uniform float wavePhase;
uniform vec2 uvTransform;

void Animate(out vec3 position, out vec4 color, out vec2 coords0, out vec2 coords1) {
  float towardsTip = uvTransform.y - texCoord0.y * uvTransform.x;
  float sway = sin(wavePhase - 0.01 * (vertexPosition.x + vertexPosition.z));
  position = vertexPosition + waveDir * sway * towardsTip;
  color = vec4(ambientLight + lightDiffuse * max(vertexNormal.y, 0.0), 1.0);
  coords0 = coords1 = texCoord0;
}
)";

}  // namespace

std::vector<Edge2D> GrassBladeShape::Footprint() const {
  constexpr float kSin60 = 0.8660254f;
  const auto quad = [&](GroundPoint along, GroundPoint middle = {}) {
    const GroundPoint half = along * (blade_width / 2);
    return Edge2D::Between(middle + half, middle - half);
  };
  switch (type) {
    case Type::kCross:
      return {quad({1, 0}), quad({0, 1})};
    case Type::kStar:
      return {quad({1, 0}), quad({0.5f, kSin60}), quad({-0.5f, kSin60})};
    case Type::kTriangle: {
      // The sides of an equilateral triangle lie width * sin 60° / 3 from its centre. At a spread
      // of 1 the quads therefore meet at the corners, and less draws them inwards until they
      // cross: a width of 30 at 0.8 gives 6.9 instead of 8.7.
      const float out = blade_width * spread * kSin60 / 3;
      return {quad({kSin60, 0.5f}, GroundPoint{-0.5f, kSin60} * out), quad({0, -1}, {out, 0}),
              quad({-kSin60, 0.5f}, GroundPoint{-0.5f, -kSin60} * out)};
    }
    default:
      return {quad({1, 0})};
  }
}

DxGrassVertexTank::DxGrassVertexTank(std::span<const DxLitVertex> vertices)
    : vertices_(GetDxDevice().CreateVertexBuffer()), indices_(GetDxDevice().CreateIndexBuffer()) {
  vertices_->Create(vertices.data(), vertices.size_bytes(), DxLitVertex::kDeclaration);
  indices_->Create(nullptr, kBatchIndices * sizeof(uint16_t), /*is_32_bit=*/false,
                   /*dynamic=*/true);
}

void DxGrassVertexTank::AddQuads(int first_quad, int count) {
  if (batch_.size() + count * std::size(kQuadIndices) > kBatchIndices) Draw();
  for (int quad = first_quad; quad < first_quad + count; ++quad) {
    for (const uint16_t corner : kQuadIndices) batch_.push_back(quad * kQuadVertices + corner);
  }
}

void DxGrassVertexTank::Draw() {
  if (batch_.empty()) return;
  // Discarding the old contents lets a second batch in the same frame go ahead without waiting for
  // the first. The batch fits, because AddQuads draws before it would overflow.
  std::ranges::copy(batch_, indices_->LockAs<uint16_t>(LockMode::kDiscard).begin());
  indices_->Unlock();
  DxDevice& device = GetDxDevice();
  device.SetStreamSource(vertices_.get());
  device.SetIndices(indices_.get());
  if (!device.DrawIndexedPrimitive(PrimitiveType::kTriangleList, 0, batch_.size() / 3)) {
    DebugLog("DxGrassVertexTank::Draw() DrawIndexedPrimitive failed.");
  }
  batch_.clear();
}

ResourceStats DxGrassVertexTank::GetResourceStats() const {
  return {.vertex_bytes = static_cast<int>(vertices_->size()),
          .index_bytes = static_cast<int>(indices_->size())};
}

GrassField::GrassField() : program_(kSwaySource) {}

bool GrassField::AddBlades(std::span<const Matrix> matrices) {
  for (const Matrix& matrix : matrices) {
    // The box of a single point marks the blade as live, so that BuildVertices replaces it with
    // the real bounds.
    blades_.push_back({.matrix = matrix, .box = {matrix.translation(), matrix.translation()}});
  }
  BuildVertices();
  return true;
}

void GrassField::Clear() {
  tree_.Clear();
  blades_ = {};
  tanks_.clear();
}

int GrassField::BladesPerTank() const {
  // Six per quad is stricter than the four vertices that the indices must reach. A star takes 18,
  // so 3640 blades share a tank, and their 43680 vertices stay within 16 bits.
  return UINT16_MAX / (quads_per_blade_ * std::size(kQuadIndices));
}

void GrassField::BuildVertices() {
  const GrassBladeShape& shape = settings.shape;
  const std::vector<Edge2D> footprint = shape.Footprint();
  // Kept for Render, which must use the count that the tanks were built with, even if the settings
  // have changed since.
  quads_per_blade_ = footprint.size();
  tanks_.clear();
  std::vector<DxLitVertex> vertices;
  for (int count = 0; Blade & blade : blades_) {
    BoundingBox box;
    const auto add = [&](Vector3 corner, float u, float v) {
      const Vector3 position = blade.matrix.TransformPoint(corner) + shape.offset;
      const Vector2<float> uv{u * shape.uv_size.x, v * shape.uv_size.y};
      vertices.push_back({position, blade.normal, shape.uv_origin + uv});
      box.AddPoint(position);
    };
    for (const Edge2D& quad : footprint) {
      add(quad.start.AtHeight(shape.blade_height), 1, 0);
      add(quad.start.AtHeight(0), 1, 1);
      add(quad.end().AtHeight(shape.blade_height), 0, 0);
      add(quad.end().AtHeight(0), 0, 1);
    }
    // An empty box stays empty, or a rebuild would bring cut blades back.
    if (!blade.box.IsEmpty()) blade.box = box;
    // Cut blades are baked and counted too: Render finds a blade's tank by dividing its index, so
    // no slot may be skipped.
    if (++count % BladesPerTank() == 0 || count == std::ssize(blades_)) {
      tanks_.emplace_back(vertices);
      vertices.clear();
    }
  }
  is_tree_outdated_ = true;
}

void GrassField::RebuildTree() {
  if (!std::exchange(is_tree_outdated_, false)) return;
  std::vector<Blade*> live;
  BoundingBox bounds;
  for (Blade& blade : blades_) {
    if (blade.box.IsEmpty()) continue;
    live.push_back(&blade);
    bounds.Merge(blade.box);
  }
  tree_.Build(live, kLeafBlades, bounds, [](const Blade& blade) { return blade.box; }, kTreeLevels);
}

void GrassField::AlignToTerrain(const DcTerrain& terrain) {
  for (Blade& blade : blades_) {
    const Vector3 place = blade.matrix.translation();
    // Halving y tilts the normal further, which makes slopes stand out: a y of 0.8 becomes 0.55,
    // while level ground keeps 1. The shader multiplies the sunlight by this y.
    blade.normal = Normalize(terrain.GetNormalAt(place.x, place.z) * Vector3{1, 0.5f, 1});
  }
  BuildVertices();
}

void GrassField::DropToGround(WorldBase& ground) {
  const BoundingBox bounds = ground.GetBoundingBox();
  for (Blade& blade : blades_) {
    const GroundPoint place = GroundPoint::Below(blade.matrix.translation());
    // The segment spans the whole height of the ground, so a blade below the surface is lifted
    // onto it. Without a hit the blade stays where it is.
    const float fall =
        ground.IntersectSegment(place.AtHeight(bounds.max.y), place.AtHeight(bounds.min.y));
    if (fall < kNoHit) blade.matrix.set_translation(place.AtHeight(bounds.max.y - fall));
  }
  BuildVertices();
}

void GrassField::SetUniforms() {
  const GrassBladeShape& shape = settings.shape;
  // Wrapped to one turn, so that the phase stays small enough for a float to be precise. The sine
  // is unaffected: 5 seconds at 0.3 make 1.5 turns, passed on as 0.5.
  const float cycle = std::fmod(ClockSeconds() * settings.wave_freq, 1.0);
  program_.Set("lightDiffuse", GetSunlightOnGround());
  program_.Set("ambientLight",
               settings.is_lit ? Rgb(GetDxDevice().GetAmbient()) : Vector3{1, 1, 1});
  program_.Set("waveDir", {settings.wave_dir.x, 0, settings.wave_dir.y});
  program_.Set("wavePhase", {cycle * 2 * kPi});
  // Lets the shader turn v into 1 at the tip and 0 at the root, wherever the rectangle lies in the
  // texture. An origin of 0.25 and a size of 0.5 give {2, 1.5}: the tip's v of 0.25 yields 1, the
  // root's 0.75 yields 0. The size must not be 0.
  program_.Set("uvTransform", {1 / shape.uv_size.y, shape.uv_origin.y / shape.uv_size.y + 1});
}

void GrassField::Render() {
  drawn_count_ = 0;
  if (blades_.empty() || !ViewCamera::Current()) return;
  RebuildTree();
  DxDevice& device = GetDxDevice();
  const DxStateGuard outer_states;
  device.SetRenderState(RenderState::kCullBackFaces, false);
  SetUniforms();
  device.SetVertexProgram(&program_);

  const ViewCamera camera = CameraWithinFog();
  const int per_tank = BladesPerTank();
  tree_.VisitWhere([&](const BoundingBox& box) { return camera.IsBoxVisible(box); },
                   [&](const PartitionNode<Blade>& node) {
                     for (const Blade* blade : node.objects) {
                       // In a field of stars, 3640 to a tank, blade 3700 is number 60 of tank 1
                       // and its quads start at 180.
                       const int index = blade - blades_.data();
                       tanks_[index / per_tank].AddQuads(index % per_tank * quads_per_blade_,
                                                         quads_per_blade_);
                     }
                     drawn_count_ += node.objects.size();
                     return true;
                   });
  // AddQuads draws only when a batch is full; the rest goes out here, while the vertex program is
  // still set.
  for (DxGrassVertexTank& tank : tanks_) tank.Draw();
  device.SetVertexProgram(nullptr);
}

const GrassField::Blade* GrassField::PickBlade(Vector3 from, Vector3 to) {
  RebuildTree();
  const Blade* nearest = nullptr;
  const auto distance = [&](const Blade* blade) {
    // Measured to the blade's own position, not to the point where the segment enters its box.
    return blade ? Distance(from, blade->matrix.translation()) : kNoHit;
  };
  tree_.VisitSegment(from, to, [&](const PartitionNode<Blade>& node) {
    for (const Blade* blade : node.objects) {
      if (blade->box.IntersectsSegment(from, to) && distance(blade) < distance(nearest)) {
        nearest = blade;
      }
    }
    return true;
  });
  return nearest;
}

template <typename Test>
int GrassField::CutWhere(Test meets) {
  int count = 0;
  for (Blade& blade : blades_) {
    if (blade.box.IsEmpty() || !meets(blade.box)) continue;
    // The blade stays in blades_, since removing it would shift the later ones away from their
    // places in the tanks.
    blade.box.Reset();
    is_tree_outdated_ = true;
    ++count;
  }
  return count;
}

int GrassField::CutInSphere(Vector3 center, float radius) {
  return CutWhere([&](const BoundingBox& blade) {
    // Limiting the centre to the box gives the box's nearest point. A centre inside it is at
    // distance 0, so even a radius of 0 cuts.
    return Distance(center, ComponentMin(ComponentMax(center, blade.min), blade.max)) <= radius;
  });
}

int GrassField::CutInBox(const BoundingBox& box) {
  return CutWhere([&](const BoundingBox& blade) { return blade.Overlaps(box); });
}

std::vector<Matrix> GrassField::LiveMatrices() const {
  std::vector<Matrix> matrices;
  for (const Blade& blade : blades_) {
    if (!blade.box.IsEmpty()) matrices.push_back(blade.matrix);
  }
  return matrices;
}

ResourceStats GrassField::GetResourceStats() const {
  ResourceStats stats{.other_bytes = static_cast<int>(std::span(blades_).size_bytes())};
  for (const DxGrassVertexTank& tank : tanks_) stats += tank.GetResourceStats();
  return stats;
}

std::optional<std::vector<Matrix>> ReadBladeFile(std::string_view bytes) {
  BinaryReader reader(bytes);
  std::vector<Matrix> matrices = reader.ReadArray<Matrix>(reader.Read<uint32_t>());
  if (!reader.ok() || matrices.empty()) return {};
  return matrices;
}

std::string WriteBladeFile(std::span<const Matrix> matrices) {
  BinaryWriter writer;
  writer.WriteCount<uint32_t>(matrices.size());
  writer.WriteArray(matrices);
  return writer.bytes();
}

}  // namespace quorli
