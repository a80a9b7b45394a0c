/*
 * Draws one geometry at the place of its frame and answers box, sphere and segment queries against
 * it. Geometry, frame and skeleton decide how it is drawn: skinned, morphed or rigid. The queries
 * work on the geometry's mesh, moved by the frame's world matrix, and either walk its triangles or
 * ask the collision world, which BuildCollisionWorld makes from that mesh. Apart from
 * IntersectSegmentSkinned they ignore the pose and the morph. SetGeometry and SetFrame drop
 * whatever depended on the old value.
 */
#include "kit/engine/mesh/atomic.h"

#include <algorithm>

#include "kit/engine/world/world_builder.h"

namespace quorli {
namespace {

constexpr size_t kTrianglesPerCollisionSector = 100;

// Tests the triangles one by one. Mesh and segment must be in the same space, which is also the
// space of the result.
NearestHit FindNearestHit(const MeshBuffer& mesh, Vector3 start, Vector3 end) {
  NearestHit nearest{start, end};
  for (size_t i = 0; i < mesh.triangle_count(); ++i) nearest.Test(mesh.GetCorners(i));
  return nearest;
}

}  // namespace

Atomic::Atomic() = default;
Atomic::~Atomic() = default;

std::unique_ptr<Atomic> Atomic::Clone() const {
  auto copy = std::make_unique<Atomic>();
  copy->geometry_ = geometry_;
  copy->morph_state_ = morph_state_;
  // The new instance is unbound, as the old binding belongs to another tree of frames. The
  // collision world isn't taken over either, so the copy tests triangle by triangle until it
  // builds its own.
  if (skeleton_) copy->skeleton_ = std::make_unique<SkeletonInstance>();
  return copy;
}

void Atomic::SetGeometry(RefPtr<DcGeometry> geometry) {
  if (geometry_ == geometry) return;
  geometry_ = std::move(geometry);
  // The morph state holds indices into the old geometry's targets, and the collision world holds
  // the old mesh's triangles, so neither may outlive the change.
  morph_state_.reset();
  if (skeleton_) skeleton_->Clear();
  collision_world_ = nullptr;
}

void Atomic::SetFrame(Frame* frame) {
  if (frame_ == frame) return;
  frame_ = frame;
  // An existing instance is kept and only unbound. The collision world stays valid, because it
  // lies in mesh space and doesn't depend on the frame.
  if (skeleton_) {
    skeleton_->Clear();
  } else if (frame && frame->root().first_child()) {
    skeleton_ = std::make_unique<SkeletonInstance>();
  }
}

bool Atomic::HasOwnShape() const {
  // A morph state counts even while its blend is 0. Clump::DrawAll uses this to decide which
  // atomics can't be drawn as plain instances.
  return morph_state_ || (skeleton_ && geometry_ && geometry_->skin());
}

bool Atomic::EnableMorph() {
  if (!geometry_ || geometry_->morph_target_count() < 2) return false;
  // A second call keeps the current targets and blend.
  if (!morph_state_) morph_state_.emplace();
  return true;
}

bool Atomic::BindSkeleton(Frame* root) {
  if (!root) root = frame_;
  return root && skeleton_ && skeleton_->Bind(*root, geometry_ ? geometry_->skin() : nullptr);
}

const MeshBuffer* Atomic::GetPlacedMesh() const {
  // Callers take a non-null result as proof that geometry_ and frame_ may both be dereferenced.
  return geometry_ && frame_ ? geometry_->mesh() : nullptr;
}

void Atomic::Render(MaterialSpan shown) {
  if (!GetPlacedMesh()) return;
  // A skin takes precedence over a morph. The skinned draw gets no frame matrix, since the bones
  // place the vertices; without bones, or when that draw fails, the mesh is drawn rigidly at its
  // frame.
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
    // If either index has no target, the shape falls back to target 0 alone, with `b` null.
    if (shape.a && shape.b) return shape;
  }
  return {geometry_->GetMorphTarget(0)};
}

BoundingBox Atomic::GetBoundingBox() const {
  const auto [a, b, blend] = GetShape();
  if (!b) return a ? a->bounding_box() : BoundingBox{};
  // A point blended between one in each box stays inside the blended box while the blend is from 0
  // to 1. Minimums of -2 and -4 with a blend of 0.25 give -2.5.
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
  return frame_ ? TransformSphere(GetBoundingSphere(), frame_->world) : BoundingSphere{};
}

template <typename Test>
bool Atomic::ReportTriangles(const BoundingBox& box, const Test& test,
                             const TriangleCallback& callback) const {
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return false;
  bool found = false;
  const auto offer = [&](const Triangle& triangle) {
    const Triangle placed = TransformTriangle(triangle, frame_->world);
    // The test runs on the placed triangle even after the tree's search, because the box turned
    // into mesh space may take in more than the original did. Without a collision world the box
    // isn't used and the test alone decides.
    if (!test(placed)) return;
    callback(placed, placed.Normal());
    found = true;
  };
  if (collision_world_) {
    collision_world_->ForEachTriangleInBox(
        TransformBox(box, frame_->world.Inverse()),
        [&](const Triangle& triangle, const Vector3&) { offer(triangle); });
  } else {
    for (size_t i = 0; i < mesh->triangle_count(); ++i) offer(mesh->GetCorners(i));
  }
  return found;
}

bool Atomic::ForEachTriangleInBox(const BoundingBox& box, const TriangleCallback& callback) const {
  return ReportTriangles(
      box, [&](const Triangle& triangle) { return box.OverlapsTriangle(triangle); }, callback);
}

bool Atomic::ForEachTriangleInSphere(Vector3 center, float radius,
                                     const TriangleCallback& callback) const {
  const BoundingSphere sphere{center, radius};
  // The box just encloses the sphere: radius 2 around (5, 0, 0) gives (3, -2, -2) to (7, 2, 2).
  const Vector3 reach{radius, radius, radius};
  return ReportTriangles(
      {center - reach, center + reach},
      [&](const Triangle& triangle) { return sphere.OverlapsTriangle(triangle); }, callback);
}

bool Atomic::ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                      const TriangleCallback& callback) const {
  const auto is_hit = [&](const Triangle& triangle) {
    Vector3 point;
    return CollisionTriangle(triangle).IntersectSegment(start, end, point);
  };
  // The segment may run in either direction along an axis, so the box takes the smaller and larger
  // coordinates.
  return ReportTriangles({ComponentMin(start, end), ComponentMax(start, end)}, is_hit, callback);
}

// The segment goes into the mesh's own space, and what it hits comes back.
float Atomic::IntersectSegment(Vector3 start, Vector3 end, Triangle* hit) const {
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return kNoHit;
  const Matrix to_mesh = frame_->world.Inverse();
  const Vector3 from = to_mesh.TransformPoint(start);
  const Vector3 to = to_mesh.TransformPoint(end);
  Triangle triangle;
  const float distance = collision_world_ ? collision_world_->IntersectSegment(from, to, &triangle)
                                          : FindNearestHit(*mesh, from, to).Report(&triangle);
  // kNoHit is a marker and not a length, so it must be returned before the scaling below.
  if (distance == kNoHit) return kNoHit;
  if (hit) *hit = TransformTriangle(triangle, frame_->world);
  // The distance was measured in mesh space. If the frame doubles sizes, a segment 10 long is 5
  // long there, and a hit at 2 is reported as 2 * (10 / 5) = 4.
  return distance * (Distance(start, end) / Distance(from, to));
}

float Atomic::IntersectSegmentSkinned(BoneMatrices bones, Vector3 start, Vector3 end,
                                      Triangle* hit) const {
  if (!GetPlacedMesh() || !geometry_->skin()) return IntersectSegment(start, end, hit);
  // Skinning writes into a copy, because other atomics may share the geometry's mesh. The posed
  // vertices are tested against the world segment directly, without the frame's matrix or the
  // collision world.
  const auto posed = MakeRef<MeshBuffer>();
  if (!geometry_->mesh()->CopyTo(*posed) || !geometry_->SkinToMesh(bones, *posed)) return kNoHit;
  return FindNearestHit(*posed, start, end).Report(hit);
}

void Atomic::AddTo(GroundCover& cover) const {
  const MeshBuffer* mesh = GetPlacedMesh();
  for (size_t i = 0; mesh && i < mesh->triangle_count(); ++i) {
    cover.Add(TransformTriangle(mesh->GetCorners(i), frame_->world));
  }
}

bool Atomic::BuildCollisionWorld() {
  // Cleared first, so after a failed build the queries go back to testing each triangle.
  collision_world_ = nullptr;
  const MeshBuffer* mesh = GetPlacedMesh();
  if (!mesh) return false;
  WorldBuilderMesh source;
  // Positions keep their order, because the triangles refer to them by index.
  for (size_t v = 0; v < mesh->vertex_count(); ++v) {
    source.positions.push_back(mesh->GetPosition(v));
  }
  source.triangles = mesh->GetTriangles();
  source.materials.emplace_back();
  WorldBuilder builder(0);
  builder.AddMesh(std::move(source));
  builder.Build(kTrianglesPerCollisionSector);

  auto world = MakeRef<DcWorld>();
  // The builder's result is passed on in its file form, in memory. The member is set only once the
  // world has been read successfully.
  if (!DcWorldSerializer(*world).ReadRoot(builder.WriteRoot().value_or(""))) return false;
  collision_world_ = std::move(world);
  return true;
}

}  // namespace quorli
