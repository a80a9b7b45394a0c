/*
 * Keeps a world of triangles as a tree of sectors, draws it and answers geometric queries about
 * it. Drawing walks the sectors in view and queues their indices in one batch for each vertex
 * tank; a batch goes to the device when it is full, when the lights are about to change, or at the
 * end of the pass. Queries walk the same tree with box tests of their own and use neither batches
 * nor device. batches_ runs parallel to geometry_.vertex_tanks, and Assign keeps the two in step.
 */
#include "kit/engine/world/dc_world.h"

#include <algorithm>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/world/world_serializer.h"

namespace quorli {
bool DcWorld::CreateEmpty(const BoundingBox& box) {
  Clear();
  geometry_.root = std::make_unique<SectorNode>();
  geometry_.root->box = box;
  return true;
}

bool DcWorld::Load(const std::string& path) {
  Clear();
  if (path.empty()) return false;
  // The scope has to live until ReadRoot returns: the bare file name is read relative to the
  // file's directory, and textures are looked for there.
  const FileDirectoryScope scope(path);
  name_ = GetWorkingDirectory() + scope.file_name();
  const std::string bytes = ReadWholeFile(scope.file_name()).value_or("");
  DcWorldSerializer serializer(*this);
  if (serializer.IsOfFormat(bytes)) return serializer.ReadRoot(bytes);
  DebugLog("DcWorld: %s is missing or holds no world.", path.c_str());
  return false;
}

bool DcWorld::Save(const std::string& path) {
  return !path.empty() && DcWorldSerializer(*this).SaveFile(path);
}

void DcWorld::Assign(OwnedMaterials materials, SectorGeometry geometry) {
  materials_ = std::move(materials);
  geometry_ = std::move(geometry);
  // Fresh batches drop the buffers made from the old vertices; the next draw makes new ones. The
  // count has to match the tanks, since Queue indexes batches_ by tank number without a check.
  batches_.assign(geometry_.vertex_tanks.size(), {});
}

void DcWorld::Draw() { DrawSectors(kOpaque | kTranslucent); }

bool DcWorld::DrawPass(bool translucent) {
  return DrawSectors(translucent ? kTranslucent : kOpaque);
}

bool DcWorld::DrawSectors(int pass_mask) {
  const ViewCamera* camera = ViewCamera::Current();
  if (!geometry_.root || !camera) return false;
  // A translucent pass adds to the count of the opaque one before it: 500 triangles and then 20
  // give 520.
  if (pass_mask & kOpaque) drawn_triangles_ = 0;
  DxDevice& device = GetDxDevice();
  const bool is_lit = ApplyGeometryStates(geometry_.flags);
  if (is_lit) ApplyLights(GatherLights(geometry_.root->box.center(), 0));
  device.SetBlendFunc(BlendFactor::kSrcAlpha, BlendFactor::kInvSrcAlpha);

  const auto is_visible = [&](const BoundingBox& box) { return camera->IsBoxVisible(box); };
  // The owner's changes go into a clone, so materials_ keeps its own values. The batches point
  // into this clone, so all that is queued must be drawn before it goes out of scope.
  const OwnedMaterials shown = CloneMaterials(materials_);
  if (owner()) owner()->world_materials.ApplyTo(shown);
  geometry_.root->Visit(is_visible, [&](const SectorNode& sector) {
    if (is_lit && !sector.face_tanks.empty()) LightSector(sector);
    for (const FaceTank& faces : sector.face_tanks) {
      // Faces with an out-of-range number are skipped; a negative one turns into a huge size_t and
      // fails the same test.
      const size_t index = geometry_.vertex_tanks[faces.vertex_tank].material;
      if (index >= shown.size()) continue;
      const RenderMaterial& material = *shown[index];
      if (pass_mask & (material.IsTranslucent() ? kTranslucent : kOpaque)) Queue(faces, material);
    }
  });
  DrawBatches();
  device.SetRenderState(RenderState::kAlphaTest, false);
  device.SetRenderState(RenderState::kAlphaBlend, false);
  return true;
}

// The sphere around the sector's box has half the diagonal as its radius: a box of 6 by 8 by 0 has
// a diagonal of 10 and a radius of 5.
void DcWorld::LightSector(const SectorNode& sector) {
  const LightSet lights = GatherLights(sector.box.center(), Length(sector.box.size()) / 2);
  // The dry run returns 0 when these lights would change nothing. Sectors with equal lights then
  // share a batch instead of forcing a draw for each.
  if (ApplyLights(lights, /*dry_run=*/true) == 0) return;
  // What waits keeps the lights that it was queued under.
  DrawBatches();
  ApplyLights(lights);
}

// Cuts the indices to fit the batch. With 6000 waiting and 300 more to come, 144 fill it to 6144
// and are drawn with it, and 156 stay queued. The capacity is a multiple of three, so no triangle
// is split. A tank has one material, so a batch never mixes two.
void DcWorld::Queue(const FaceTank& faces, const RenderMaterial& material) {
  batches_[faces.vertex_tank].material = &material;
  std::vector<uint16_t>& queued = batches_[faces.vertex_tank].queued;
  for (std::span<const uint16_t> rest = faces.indices; !rest.empty();) {
    const size_t taken = std::min(rest.size(), IndexBatch::kCapacity - queued.size());
    queued.insert(queued.end(), rest.begin(), rest.begin() + taken);
    rest = rest.subspan(taken);
    if (queued.size() == IndexBatch::kCapacity) DrawBatch(faces.vertex_tank);
  }
}

void DcWorld::DrawBatches() {
  for (size_t tank = 0; tank < batches_.size(); ++tank) DrawBatch(tank);
}

// The batch gets its buffers only when both exist, so after a failure batch.vertices is still null
// and the next draw tries again.
bool DcWorld::CreateBuffers(const VertexTank& tank, IndexBatch& batch) const {
  RefPtr<DxVertexBuffer> vertices =
      MakeVertexBuffer(tank.positions.size(), MakeVertexLayout(tank.GetFlags()));
  RefPtr<DxIndexBuffer> indices = GetDxDevice().CreateIndexBuffer();
  if (!vertices || !indices->Create(nullptr, IndexBatch::kCapacity * sizeof(uint16_t),
                                    /*is_32_bit=*/false, /*dynamic=*/true)) {
    return false;
  }
  ScatterStrided(tank.positions, *vertices, VertexUsage::kPosition);
  ScatterStrided(tank.normals, *vertices, VertexUsage::kNormal);
  ScatterStrided(tank.colors, *vertices, VertexUsage::kColor);
  for (int set = 0; set < 2; ++set) {
    ScatterStrided(tank.tex_coords[set], *vertices, VertexUsage::kTexCoord, set);
  }
  batch.vertices = std::move(vertices);
  batch.indices = std::move(indices);
  return true;
}

void DcWorld::DrawBatch(size_t tank_index) {
  const VertexTank& tank = geometry_.vertex_tanks[tank_index];
  IndexBatch& batch = batches_[tank_index];
  if (!batch.queued.empty() && (batch.vertices || CreateBuffers(tank, batch))) {
    const std::span<const std::byte> bytes = std::as_bytes(std::span(batch.queued));
    // Discarding gives fresh memory, so the processor needn't wait while the device still reads
    // the indices of the draw before.
    std::ranges::copy(bytes, batch.indices->Lock(0, bytes.size(), LockMode::kDiscard).begin());
    batch.indices->Unlock();

    DxDevice& device = GetDxDevice();
    batch.material->Apply();
    device.SetRenderState(RenderState::kAlphaBlend, batch.material->IsTranslucent());
    device.SetTransformIdentity(TransformKind::kWorld);
    device.SetIndices(batch.indices.get());
    device.SetStreamSource(batch.vertices.get());
    device.DrawIndexedPrimitive(PrimitiveType::kTriangleList, 0, batch.queued.size() / 3);
    drawn_triangles_ += batch.queued.size() / 3;
  }
  // Cleared even if the buffers couldn't be made: a queue left full would give Queue no room, and
  // its loop would never end.
  batch.queued.clear();
}

void DcWorld::DrawSectorBoxes(PackedColor color, bool leaves_only) const {
  const ViewCamera* camera = ViewCamera::Current();
  if (!geometry_.root || !camera) return;
  std::vector<DxColorVertex> ends;
  const auto is_visible = [&](const BoundingBox& box) { return camera->IsBoxVisible(box); };
  geometry_.root->Visit(is_visible, [&](const SectorNode& sector) {
    if (leaves_only && (sector.children[0] || sector.children[1])) return;
    for (int corner = 0; corner < 8; ++corner) {
      // The bits of a corner number stand for the axes. An edge starts only at the end whose bit
      // is clear, so each is added once: corner 0 starts three, corner 7 none, twelve in all.
      for (const int axis_bit : {1, 2, 4}) {
        if (corner & axis_bit) continue;
        ends.push_back({GetBoxCorner(sector.box, corner), color, {}});
        ends.push_back({GetBoxCorner(sector.box, corner | axis_bit), color, {}});
      }
    }
  });
  DxDevice& device = GetDxDevice();
  RenderMaterial().SetupStages();
  device.SetRenderState(RenderState::kLighting, false);
  device.SetTransformIdentity(TransformKind::kWorld);
  device.DrawPrimitiveUP(PrimitiveType::kLineList, ends.data(), DxColorVertex::kDeclaration, 0,
                         ends.size() / 2);
}

template <typename BoxTest, typename Visitor>
void DcWorld::VisitTriangles(const BoxTest& box_test, const Visitor& visit) const {
  if (!geometry_.root) return;
  geometry_.root->Visit(box_test, [&](const SectorNode& sector) {
    for (const auto& [tank, indices] : sector.face_tanks) {
      const Vector3* points = geometry_.vertex_tanks[tank].positions.data();
      for (size_t i = 0; i < indices.size(); i += 3) {
        visit(Triangle{points[indices[i]], points[indices[i + 1]], points[indices[i + 2]]});
      }
    }
  });
}

template <typename BoxTest, typename TriangleTest>
bool DcWorld::ReportTriangles(const BoxTest& box_test, const TriangleTest& triangle_test,
                              const TriangleCallback& callback) const {
  bool found = false;
  VisitTriangles(box_test, [&](const Triangle& triangle) {
    if (!triangle_test(triangle)) return;
    callback(triangle, triangle.Normal());
    found = true;
  });
  return found;
}

float DcWorld::IntersectSegment(Vector3 start, Vector3 end, Triangle* hit) const {
  NearestHit nearest{start, end};
  const float length = Distance(start, end);
  // Once there is a hit, only the part of the segment before it counts: with a length of 100 and a
  // hit at 25, boxes are tested up to a quarter of the way. The distance is read anew for each
  // box, so the order of the sectors changes the work but not the result.
  const auto may_hold_nearer = [&](const BoundingBox& box) {
    const bool has_hit = nearest.distance < length;
    return Reaches(box, start, has_hit ? Lerp(start, end, nearest.distance / length) : end);
  };
  VisitTriangles(may_hold_nearer, [&](const Triangle& triangle) { nearest.Test(triangle); });
  return nearest.Report(hit);
}

bool DcWorld::ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                       const TriangleCallback& callback) const {
  const auto is_hit = [&](const Triangle& triangle) {
    Vector3 point;
    return CollisionTriangle(triangle).IntersectSegment(start, end, point);
  };
  return ReportTriangles([&](const BoundingBox& box) { return Reaches(box, start, end); }, is_hit,
                         callback);
}

bool DcWorld::ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) const {
  return ReportTriangles([&](const BoundingBox& sector) { return sector.Overlaps(box); },
                         [&](const Triangle& triangle) { return box.OverlapsTriangle(triangle); },
                         callback);
}

bool DcWorld::ForEachTriangleInSphere(Vector3 center, float radius,
                                      const TriangleCallback& callback) const {
  const BoundingSphere sphere{center, radius};
  return ReportTriangles(
      [&](const BoundingBox& sector) { return sector.OverlapsSphere(center, radius); },
      [&](const Triangle& triangle) { return sphere.OverlapsTriangle(triangle); }, callback);
}

BoundingBox DcWorld::GetBoundingBox() const {
  return geometry_.root ? geometry_.root->box : BoundingBox{{}, {}};
}

ResourceStats DcWorld::GetResourceStats() const {
  ResourceStats stats{.texture_bytes = GetTextureBytes(materials_), .other_bytes = sizeof *this};
  const int stride = GetVertexSize(MakeVertexLayout(geometry_.GetChannelFlags()));
  for (const VertexTank& tank : geometry_.vertex_tanks) {
    // Vertices count whether or not their buffers exist yet; index buffers count once a draw has
    // made them.
    stats.vertex_bytes += tank.positions.size() * stride;
  }
  for (const IndexBatch& batch : batches_) {
    if (batch.indices) stats.index_bytes += batch.indices->size();
  }
  if (!geometry_.root) return stats;
  geometry_.root->VisitAll([&](const SectorNode& sector) {
    stats.other_bytes += sizeof sector;
    for (const FaceTank& faces : sector.face_tanks) {
      stats.other_bytes += sizeof faces + faces.indices.size() * sizeof(uint16_t);
    }
  });
  return stats;
}

bool DcWorld::RemoveMaterials(size_t first, size_t count) {
  // Subtracting from the size avoids the overflow that first + count could have. Of 5 materials,
  // first 2 and count 4 fail because only 3 remain; first 5 and count 0 succeed and remove
  // nothing.
  if (first == 0 || first > materials_.size() || count > materials_.size() - first) return false;
  materials_.erase(materials_.begin() + first, materials_.begin() + first + count);
  return true;
}

}  // namespace quorli
