/*
 * Loads a clump from nested chunks: a tree of frames first, then a counted list of atomics.
 * ReadBody drives it: ReadFrame builds the tree, and ReadAtomic looks up its frame there and
 * passes any geometry to ReadGeometry, which creates the arrays and has ReadGeometryPart pick a
 * reader for each nested chunk. The readers share the position of the ChunkReader they are given,
 * so fields must be read in the order of the file. A null or false result ends the load, and the
 * clump is changed only after everything has been read.
 */
#include <algorithm>

#include "kit/engine/mesh/material_chunks.h"
#include "kit/engine/mesh/mesh_serializer.h"

namespace quorli {
namespace {

// Bounds the recursion of ReadFrame. The root has depth 0, so depth 1024 still loads and 1025 is
// refused. Siblings are read in a loop and add no depth.
constexpr int kMaxFrameDepth = 1024;

// Reads a frame with its descendants. Its following siblings, each in the chunk of the one before,
// are appended to the parent first.
std::unique_ptr<Frame> ReadFrame(ChunkReader& outer, Frame* parent, int depth) {
  // A frame whose chunk is still being read. The reader is kept because the chunk of the frame's
  // child follows that of its sibling.
  struct OpenFrame {
    ChunkReader in;
    std::unique_ptr<Frame> frame;
    bool has_child;
  };
  std::vector<OpenFrame> row;
  for (bool has_next = true; has_next;) {
    auto in = (row.empty() ? outer : row.back().in).ReadChunk(ChunkId::kFrame, "frame");
    if (!in) return nullptr;
    auto frame = std::make_unique<Frame>();
    frame->id = in->Read<uint16_t>();
    frame->name = in->ReadString();
    frame->local = in->Read<Matrix>();
    const uint8_t links = in->Read<uint8_t>();
    if (!in->ok() || depth > kMaxFrameDepth) {
      in->Refuse(in->ok() ? "depth" : "TM");
      return nullptr;
    }
    has_next = links & DcMeshSerializer::kHasSibling;
    row.push_back({*in, std::move(frame), (links & DcMeshSerializer::kHasChild) != 0});
  }

  // Works back from the last sibling, as each child can be read only after the sibling chunk
  // before it. If A holds B and B holds C, the parent gets C, then B, and the caller adds the
  // returned A last.
  for (;; row.pop_back()) {
    auto& [in, frame, has_child] = row.back();
    if (has_child) {
      std::unique_ptr<Frame> child = ReadFrame(in, frame.get(), depth + 1);
      if (!child) return nullptr;
      frame->AddChild(std::move(child));
    }
    // The name is bound to a member of the row, not to a local variable, so the move must be
    // explicit.
    if (row.size() == 1) return std::move(frame);
    // A sibling of the root has no parent to own it, so it is dropped with its descendants, after
    // these have been read.
    if (parent) {
      parent->AddChild(std::move(frame));
    } else {
      in.Report("Sibling frame ignored (no parent frame).");
    }
  }
}

bool ReadMaterials(ChunkReader& parent, DcGeometry& geometry) {
  std::optional<OwnedMaterials> materials = ReadMaterialSet(parent, true);
  if (!materials) return false;
  for (size_t i = 0; i < materials->size(); ++i) {
    // Fills the slots the geometry already has and adds one only when the index runs past them.
    if (!geometry.GetMaterial(i)) geometry.AddMaterials(1);
    geometry.SetMaterial(i, std::move((*materials)[i]));
  }
  return true;
}

bool ReadFaces(ChunkReader& parent, DcGeometry& geometry) {
  auto in = parent.ReadChunk(ChunkId::kFaces, "faces");
  if (!in) return false;
  if (in->Read<uint32_t>() != geometry.triangle_count()) return in->Refuse("face count");
  const bool is_32_bit = in->Read<uint8_t>() != 0;
  // The materials of all triangles come before the first corner.
  in->ReadInto(geometry.GetTriangleMaterials());
  for (TriangleIndices& corners : geometry.GetTriangles()) {
    for (uint32_t& vertex : corners) {
      vertex = is_32_bit ? in->Read<uint32_t>() : in->Read<uint16_t>();
      // With 100 vertices, 99 is the highest index that passes.
      if (vertex >= geometry.vertex_count()) return in->Refuse("vertex index");
    }
  }
  return in->Check();
}

bool ReadVertexColors(ChunkReader& parent, DcGeometry& geometry) {
  auto in = parent.ReadChunk(ChunkId::kVertexColors, "vertex color");
  if (!in) return false;
  // The flags the geometry was created with must have given it room for colours.
  if (geometry.GetColors().empty()) return in->Refuse("geometry flags");
  in->ReadInto(geometry.GetColors());
  return in->Check();
}

bool ReadTexCoords(ChunkReader& parent, DcGeometry& geometry) {
  auto in = parent.ReadChunk(ChunkId::kTexCoords, "texture coordinates");
  if (!in) return false;
  if (in->Read<uint8_t>() != geometry.GetTexCoordSetCount()) return in->Refuse("set count");
  for (int set = 0; set < 2; ++set) in->ReadInto(geometry.GetTexCoords(set));
  return in->Check();
}

bool ReadMorphTarget(ChunkReader& parent, MorphTarget& target) {
  auto in = parent.ReadChunk(ChunkId::kMorphTarget, "morph target");
  if (!in) return false;
  const bool has_normals = in->Read<uint8_t>() != 0;
  target.Lock();
  in->ReadInto(target.GetPositions());
  if (has_normals) {
    // Read even when the geometry keeps no normals, so that the reader stands at the bounds
    // afterwards.
    const std::vector<Vector3> normals = in->ReadArray<Vector3>(target.GetPositions().size());
    if (!target.GetNormals().empty()) std::ranges::copy(normals, target.GetNormals().begin());
  }
  target.Unlock();
  if (!in->Check()) return false;

  BoundingBox box;
  BoundingSphere sphere;
  // The bounds are optional and may come in either order. Another kind of chunk leaves both unset.
  while (in->remaining() > 0) {
    const ChunkId id = in->PeekChunkId();
    auto bounds = in->ReadChunk(id, id == ChunkId::kBoundingSphere ? "bsphere" : "bbox");
    if (!bounds) return false;
    if (id == ChunkId::kBoundingBox) box = bounds->Read<BoundingBox>();
    if (id == ChunkId::kBoundingSphere) sphere = bounds->Read<BoundingSphere>();
    if (!bounds->Check()) return false;
  }
  // Bounds that are still empty are computed from the target, so this must follow the reading of
  // its positions.
  box.IsEmpty() ? target.CalcBoundingBox() : target.SetBoundingBox(box);
  sphere.IsEmpty() ? target.CalcBoundingSphere() : target.SetBoundingSphere(sphere);
  return true;
}

bool ReadMorphTargetSet(ChunkReader& parent, DcGeometry& geometry) {
  auto in = parent.ReadChunk(ChunkId::kMorphTargetSet, "morph-target set");
  if (!in) return false;
  const size_t count = in->Read<uint16_t>();
  if (count == 0) return in->Refuse("target count");
  for (size_t i = 0; i < count; ++i) {
    if (!geometry.GetMorphTarget(i)) geometry.AddMorphTargets(1);
    if (!ReadMorphTarget(*in, *geometry.GetMorphTarget(i))) return false;
  }
  return true;
}

bool ReadBone(ChunkReader& parent, Skin& skin, size_t index) {
  auto in = parent.ReadChunk(ChunkId::kVertexWeights, "vertex-weight");
  if (!in) return false;
  SkinBone bone{in->ReadString()};
  // All vertex numbers come first, then all weights. With 2 influences the order is count, vertex,
  // vertex, weight, weight; the whole array is read before the loop takes its first weight.
  for (const uint32_t vertex : in->ReadArray<uint32_t>(in->Read<uint32_t>())) {
    bone.influences.push_back({vertex, in->Read<float>()});
  }
  bone.offset = in->Read<Matrix>();
  if (!in->Check()) return false;
  if (bone.influences.empty()) in->Report("Zero influence of skin bone.");
  return skin.SetBone(index, std::move(bone)) || in->Refuse("vertex index");
}

bool ReadSkinInfo(ChunkReader& parent, DcGeometry& geometry) {
  auto in = parent.ReadChunk(ChunkId::kSkinInfo, "SkinInfo");
  if (!in) return false;
  const size_t count = in->Read<uint16_t>();
  if (count == 0) return in->Report("Zero bones of SkinInfo.");
  if (count > Skin::kMaxBones) return in->Refuse("bone count");
  // Built apart from the geometry, which gets the skin only when all bones have been read.
  Skin skin;
  skin.Allocate(geometry.vertex_count(), count);
  for (size_t i = 0; i < count; ++i) {
    if (!ReadBone(*in, skin, i)) return false;
  }
  geometry.SetSkin(std::move(skin));
  return true;
}

bool ReadGeometryPart(ChunkReader& in, DcGeometry& geometry) {
  // Peeking leaves the chunk in place for the chosen reader to open.
  switch (in.PeekChunkId()) {
    case ChunkId::kMaterialSet:
      return ReadMaterials(in, geometry);
    case ChunkId::kFaces:
      return ReadFaces(in, geometry);
    case ChunkId::kVertexColors:
      return ReadVertexColors(in, geometry);
    case ChunkId::kTexCoords:
      return ReadTexCoords(in, geometry);
    case ChunkId::kMorphTargetSet:
      return ReadMorphTargetSet(in, geometry);
    case ChunkId::kSkinInfo:
      return ReadSkinInfo(in, geometry);
    default:
      return in.Refuse("nested chunk");
  }
}

bool ReadGeometry(ChunkReader& parent, DcGeometry& geometry) {
  // What a vertex and a face take in the file at the least.
  constexpr size_t kVertexSize = 12;
  constexpr size_t kFaceSize = 10;

  auto in = parent.ReadChunk(ChunkId::kGeometry, "geometry");
  if (!in) return false;
  const size_t vertex_count = in->Read<uint32_t>();
  const size_t face_count = in->Read<uint32_t>();
  const uint32_t flags = in->Read<uint16_t>();
  // Checked before anything is allocated, so a false count can't ask for huge arrays. For 100
  // vertices and 50 faces, at least 1200 + 500 = 1700 bytes must remain.
  if (vertex_count == 0 || face_count == 0 ||
      vertex_count * kVertexSize + face_count * kFaceSize > in->remaining()) {
    return in->Refuse("vertex/face count");
  }
  if (!geometry.Create(vertex_count, face_count, flags)) {
    return in->Report("create geometry failed.");
  }
  geometry.Lock();
  while (in->remaining() > 0) {
    if (!ReadGeometryPart(*in, geometry)) return false;
  }
  geometry.Unlock();
  return true;
}

std::unique_ptr<Atomic> ReadAtomic(ChunkReader& parent, Frame& root) {
  auto in = parent.ReadChunk(ChunkId::kAtomic, "atomic");
  if (!in) return nullptr;
  const std::string frame_name = in->ReadString();
  const int frame_id = in->Read<uint16_t>();
  // An atomic whose chunk ends after the frame id has no geometry, and is still loaded.
  auto geometry = in->remaining() > 0 ? MakeRef<DcGeometry>() : nullptr;
  if (!in->Check() || (geometry && !ReadGeometry(*in, *geometry))) return nullptr;

  Frame* frame = nullptr;
  // The name takes precedence; the id is tried when the name is empty or not found. The root is
  // compared separately from the search below it.
  if (!frame_name.empty()) frame = frame_name == root.name ? &root : root.FindByName(frame_name);
  if (!frame) frame = frame_id == root.id ? &root : root.FindById(frame_id);
  if (!frame) in->Report("Atomic has no frame.");
  if (geometry) {
    // Needs the frame found above and the skin read with the geometry, so it comes after both. The
    // arrays are freed last.
    geometry->GetMorphTarget(0)->FitBoundsToSkin(frame);
    geometry->FreeArrays();
  } else {
    in->Report("Atomic has no geometry.");
  }
  auto atomic = std::make_unique<Atomic>();
  atomic->SetFrame(frame);
  atomic->SetGeometry(std::move(geometry));
  return atomic;
}

}  // namespace

bool DcMeshSerializer::ReadBody(ChunkReader& file) {
  auto in = file.ReadChunk(ChunkId::kClump, "clump");
  std::unique_ptr<Frame> root = in ? ReadFrame(*in, nullptr, 0) : nullptr;
  if (!root) return false;
  root->UpdateWorld();
  const size_t count = in->Read<uint16_t>();
  if (!in->Check()) return false;
  // Declared after the root, so that on failure the atomics go before the frames they point to.
  std::vector<std::unique_ptr<Atomic>> atomics;
  while (atomics.size() < count) {
    if (!atomics.emplace_back(ReadAtomic(*in, *root))) return false;
  }
  // Moving the root leaves the frames where they are in memory, so the atomics' pointers to them
  // stay valid.
  clump_.SetFrame(std::move(root));
  for (auto& atomic : atomics) clump_.AddAtomic(std::move(atomic));
  return true;
}

}  // namespace quorli
