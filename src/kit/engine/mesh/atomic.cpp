#include "kit/engine/mesh/atomic.h"

#include <algorithm>

#include "kit/engine/world/world_builder.h"

namespace quorli {
namespace {

constexpr size_t kTrianglesPerCollisionSector = 100;

// Reports the triangles that pass the test, which sees them in the mesh's own space.
template <typename Test>
bool ReportTriangles(const MeshBuffer& mesh, const Matrix& world, const TriangleCallback& callback,
                     Test test) {
  bool found = false;
  for (size_t i = 0; i < mesh.triangle_count(); ++i) {
    const Triangle local = mesh.GetCorners(i);
    if (!test(local)) continue;
    const Triangle placed = TransformTriangle(local, world);
    callback(placed, placed.Normal());
    found = true;
  }
  return found;
}

NearestHit FindNearestHit(const MeshBuffer& mesh, Vector3 start, Vector3 end) {
  NearestHit nearest{start, end};
  for (size_t i = 0; i < mesh.triangle_count(); ++i) nearest.Test(mesh.GetCorners(i));
  return nearest;
}

std::array<Edge2D, 3> EdgesBelow(const Triangle& t) {
  return {Edge2D::Below(t.a, t.b), Edge2D::Below(t.b, t.c), Edge2D::Below(t.c, t.a)};
}

bool SegmentCrossesTriangle(const std::array<Edge2D, 3>& edges, const Edge2D& segment) {
  return std::ranges::any_of(edges, [&](const Edge2D& edge) {
    return edge.LineValue(segment.start) * edge.LineValue(segment.end()) < 0 &&
           segment.LineValue(edge.start) * segment.LineValue(edge.end()) < 0;
  });
}

// Whichever way the triangle faces.
bool IsStrictlyInside(const std::array<Edge2D, 3>& edges, GroundPoint point) {
  const auto [lowest, highest] = std::minmax(
      {edges[0].LineValue(point), edges[1].LineValue(point), edges[2].LineValue(point)});
  return lowest > 0 || highest < 0;
}

}  // namespace

Atomic::Atomic() = default;
Atomic::~Atomic() = default;

std::unique_ptr<Atomic> Atomic::Clone() const {
  auto copy = std::make_unique<Atomic>();
  copy->geometry_ = geometry_;
  copy->morph_state_ = morph_state_;
  if (skeleton_) copy->skeleton_ = std::make_unique<SkeletonInstance>();
  return copy;
}

void Atomic::SetGeometry(RefPtr<DcGeometry> geometry) {
  if (geometry_ == geometry) return;
  geometry_ = std::move(geometry);
  morph_state_.reset();
  if (skeleton_) skeleton_->Clear();
  ForgetPlacedTriangles();
}

void Atomic::SetFrame(Frame* frame) {
  if (frame_ == frame) return;
  frame_ = frame;
  if (skeleton_) {
    skeleton_->Clear();
  } else if (frame && frame->root().first_child()) {
    skeleton_ = std::make_unique<SkeletonInstance>();
  }
  ForgetPlacedTriangles();
}

void Atomic::ForgetPlacedTriangles() {
  boundary_edges_.reset();
  collision_world_ = nullptr;
}

bool Atomic::EnableMorph() {
  if (!geometry_ || geometry_->morph_target_count() < 2) return false;
  if (!morph_state_) morph_state_.emplace();
  return true;
}

bool Atomic::BindSkeleton(Frame* root) {
  if (!root) root = frame_;
  return root && skeleton_ && skeleton_->Bind(*root, geometry_ ? geometry_->skin() : nullptr);
}

const MeshBuffer* Atomic::GetPlacedMesh() const {
  return geometry_ && frame_ ? geometry_->mesh() : nullptr;
}

void Atomic::Render(MaterialSpan shown) {
  if (!GetPlacedMesh()) return;
  if (skeleton_ && geometry_->skin()) {
    const BoneMatrices bones = skeleton_->bone_matrices();
    if (bones.empty() || !geometry_->DrawSkinned(bones, shown)) {
      geometry_->Draw(frame_->world, shown);
    }
  } else if (morph_state_) {
    geometry_->DrawMorphedMesh(frame_->world, morph_state_->a, morph_state_->b, morph_state_->blend,
                               shown);
  } else {
    geometry_->Draw(frame_->world, shown);
  }
}

Atomic::Shape Atomic::GetShape() const {
  if (!geometry_) return {};
  if (morph_state_) {
    const Shape shape{geometry_->GetMorphTarget(morph_state_->a),
                      geometry_->GetMorphTarget(morph_state_->b), morph_state_->blend};
    if (shape.a && shape.b) return shape;
  }
  return {geometry_->GetMorphTarget(0)};
}

BoundingBox Atomic::GetBoundingBox() const {
  const auto [a, b, blend] = GetShape();
  if (!b) return a ? a->bounding_box() : BoundingBox{};
  return {Lerp(a->bounding_box().min, b->bounding_box().min, blend),
          Lerp(a->bounding_box().max, b->bounding_box().max, blend)};
}

BoundingSphere Atomic::GetBoundingSphere() const {
  const auto [a, b, blend] = GetShape();
  if (!b) return a ? a->bounding_sphere() : BoundingSphere{};
  return {Lerp(a->bounding_sphere().center, b->bounding_sphere().center, blend),
          Lerp(a->bounding_sphere().radius, b->bounding_sphere().radius, blend)};
}

BoundingBox Atomic::GetWorldBoundingBox() const {
  return frame_ ? TransformBox(GetBoundingBox(), frame_->world) : BoundingBox{};
}

BoundingSphere Atomic::GetWorldBoundingSphere() const {
  const BoundingSphere sphere = GetBoundingSphere();
  if (!frame_ || sphere.IsEmpty()) return {};
  const Matrix& world = frame_->world;
  const float scale = (Length(world.row(0)) + Length(world.row(1)) + Length(world.row(2))) / 3;
  return {world.TransformPoint(sphere.center), sphere.radius * scale};
}

bool Atomic::ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) const {
  if (collision_world_) return collision_world_->ForEachTriangleInBox(box, callback);
  const MeshBuffer* mesh = GetPlacedMesh();
  return mesh && ReportTriangles(*mesh, frame_->world, callback, [&](const Triangle& triangle) {
           return box.OverlapsTriangle(TransformTriangle(triangle, frame_->world));
         });
}

bool Atomic::ForEachTriangleInSphere(Vector3 center, float radius,
                                     const TriangleCallback& callback) const {
  if (collision_world_) return collision_world_->ForEachTriangleInSphere(center, radius, callback);
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return false;
  const Matrix& world = frame_->world;
  const BoundingSphere local{world.Inverse().TransformPoint(center), radius / Length(world.row(0))};
  return ReportTriangles(*mesh, world, callback, [&](const Triangle& triangle) {
    return local.OverlapsTriangle(triangle);
  });
}

bool Atomic::ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                      const TriangleCallback& callback) const {
  if (collision_world_) return collision_world_->ForEachTriangleOnSegment(start, end, callback);
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return false;
  const Matrix to_local = frame_->world.Inverse();
  start = to_local.TransformPoint(start);
  end = to_local.TransformPoint(end);
  return ReportTriangles(*mesh, frame_->world, callback, [&](const Triangle& triangle) {
    Vector3 point;
    return CollisionTriangle(triangle).IntersectSegment(start, end, point);
  });
}

float Atomic::IntersectSegment(Vector3 start, Vector3 end, Triangle* hit) const {
  if (collision_world_) return collision_world_->IntersectSegment(start, end, hit);
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return kNoHit;
  const Matrix to_local = frame_->world.Inverse();
  NearestHit nearest =
      FindNearestHit(*mesh, to_local.TransformPoint(start), to_local.TransformPoint(end));
  nearest.triangle = TransformTriangle(nearest.triangle, frame_->world);
  return nearest.Report(hit);
}

float Atomic::IntersectSegmentSkinned(BoneMatrices bones, Vector3 start, Vector3 end,
                                      Triangle* hit) const {
  if (!GetPlacedMesh() || !geometry_->skin()) return IntersectSegment(start, end, hit);
  const auto posed = MakeRef<MeshBuffer>();
  if (!geometry_->mesh()->CopyTo(*posed) || !geometry_->SkinToMesh(bones, *posed)) return kNoHit;
  return FindNearestHit(*posed, start, end).Report(hit);
}

bool Atomic::BuildBoundaryEdges() {
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return false;
  std::vector<Edge2D> open_edges;
  const std::vector<int32_t> neighbors = mesh->BuildAdjacency(MeshBuffer::kWeldTolerance);
  for (size_t edge = 0; edge < neighbors.size(); ++edge) {
    if (neighbors[edge] >= 0) continue;
    const Triangle placed = TransformTriangle(mesh->GetCorners(edge / 3), frame_->world);
    open_edges.push_back(EdgesBelow(placed)[edge % 3]);
  }
  boundary_edges_ = std::move(open_edges);
  return true;
}

int Atomic::IntersectBoundaryEdges(Vector3 start, Vector3 end, std::vector<GroundPoint>& points) {
  if (!boundary_edges_ && !BuildBoundaryEdges()) return 0;
  const Edge2D segment = Edge2D::Below(start, end);
  int count = 0;
  for (const Edge2D& edge : *boundary_edges_) {
    const float slant = Cross(edge.direction, segment.direction);
    if (slant == 0) continue;
    const float along_edge = Cross(segment.direction, edge.start - segment.start) / slant;
    const float along_segment = Cross(edge.direction, edge.start - segment.start) / slant;
    // A corner belongs to the edge that ends in it.
    if (!(along_edge > 0 && along_edge <= 1 && along_segment >= 0 && along_segment <= 1)) continue;
    const GroundPoint crossing = edge.At(along_edge);
    const auto is_farther = [&](GroundPoint point) {
      return Distance(segment.start, point) > Distance(segment.start, crossing);
    };
    points.insert(std::ranges::find_if(points, is_farther), crossing);
    ++count;
  }
  return count;
}

SegmentContact Atomic::ClassifySegment(Vector3 start, Vector3 end) const {
  SegmentContact contact;
  const MeshBuffer* mesh = GetPlacedMesh();
  const Edge2D segment = Edge2D::Below(start, end);
  for (size_t i = 0; mesh && i < mesh->triangle_count(); ++i) {
    const auto edges = EdgesBelow(TransformTriangle(mesh->GetCorners(i), frame_->world));
    contact.crosses_edge |= SegmentCrossesTriangle(edges, segment);
    contact.starts_inside |= IsStrictlyInside(edges, segment.start);
    contact.ends_inside |= IsStrictlyInside(edges, segment.end());
  }
  return contact;
}

bool Atomic::BuildCollisionWorld() {
  collision_world_ = nullptr;
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return false;
  WorldBuilderMesh placed;
  for (size_t v = 0; v < mesh->vertex_count(); ++v) {
    placed.positions.push_back(frame_->world.TransformPoint(mesh->GetPosition(v)));
  }
  placed.triangles = mesh->GetTriangles();
  placed.materials.emplace_back();
  WorldBuilder builder(0);
  builder.AddMesh(std::move(placed));
  builder.Build(kTrianglesPerCollisionSector);

  auto world = MakeRef<DcWorld>();
  if (!DcWorldSerializer(*world).ReadRoot(builder.WriteRoot().value_or(""))) return false;
  collision_world_ = std::move(world);
  return true;
}

}  // namespace quorli
