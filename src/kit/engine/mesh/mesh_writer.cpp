/*
 * Writes a clump as nested chunks: the frame tree first, then the atomics, each with a reference
 * to its frame and its geometry. NumberAmbiguousFrames has to run before both, because a frame and
 * the atomics on it must carry the same number. A chunk stays open as long as its Chunk object
 * lives, so scopes and the order of destruction shape the nesting. Writing can change the
 * geometries: morph targets make their vertex copies and fill in empty bounds on the way.
 */
#include <algorithm>
#include <deque>
#include <map>

#include "kit/base/text_convert.h"
#include "kit/engine/mesh/material_chunks.h"
#include "kit/engine/mesh/mesh_serializer.h"

namespace quorli {
namespace {

using Chunk = ChunkWriter::Chunk;

// Atomics find their frames by name. Those whose frame has none, or shares it, need a number that
// no other frame has.
using FrameNumbers = std::map<const Frame*, int>;

// Names are counted in lower case, so "Arm" and "arm" count as shared. If the highest id in the
// tree is 7 and both carry atomics, they get 8 and 9.
FrameNumbers NumberAmbiguousFrames(const Clump& clump) {
  std::map<std::string, int> bearers;
  int last_id = 0;
  clump.root().ForEach([&](const Frame& frame) {
    ++bearers[LowerAscii(frame.name)];
    last_id = std::max(last_id, frame.id);
    return true;
  });
  FrameNumbers numbers;
  for (const auto& atomic : clump.atomics()) {
    const Frame* frame = atomic->frame();
    // Several atomics on one frame share the number that the first of them brought about.
    if (!frame || numbers.contains(frame)) continue;
    // The root never gets a new number: without a name it goes by its own id, and with one it goes
    // by name even if another frame shares it.
    if (frame == &clump.root()) {
      if (frame->name.empty()) numbers[frame] = frame->id;
    } else if (frame->name.empty() || bearers[LowerAscii(frame->name)] > 1) {
      numbers[frame] = ++last_id;
    }
  }
  return numbers;
}

// With its siblings, each in the chunk of the one before, and all their descendants.
void WriteFrames(ChunkWriter& out, const Frame& first, const FrameNumbers& numbers) {
  std::vector<const Frame*> row;
  // A deque doesn't move its elements when it grows at the end, so the open chunks stay where they
  // are.
  std::deque<Chunk> chunks;
  for (const Frame* frame = &first; frame; frame = frame->next_sibling()) {
    row.push_back(frame);
    chunks.emplace_back(out, ChunkId::kFrame);
    const auto number = numbers.find(frame);
    out.WriteCount<uint16_t>(number != numbers.end() ? number->second : frame->id);
    out.WriteString(frame->name);
    out.Write(frame->local);
    out.Write<uint8_t>((frame->next_sibling() ? DcMeshSerializer::kHasSibling : 0) |
                       (frame->first_child() ? DcMeshSerializer::kHasChild : 0));
  }
  // Works from the innermost sibling outwards. For siblings A, B and C the headers go out in that
  // order, then C's children, the end of C, B's children, the end of B, and so on. Recursion thus
  // deepens with the levels of the tree, not with the length of a row.
  for (; !row.empty(); row.pop_back(), chunks.pop_back()) {
    if (const Frame* child = row.back()->first_child()) WriteFrames(out, *child, numbers);
  }
}

void WriteFaces(ChunkWriter& out, const MeshBuffer& mesh) {
  const Chunk chunk(out, ChunkId::kFaces);
  out.WriteCount<uint32_t>(mesh.triangle_count());
  out.Write<uint8_t>(mesh.index_buffer().is_32_bit());
  out.WriteArray(mesh.attributes());
  out.WriteArray(mesh.index_buffer().bytes());
}

void WriteMorphTarget(ChunkWriter& out, MorphTarget& target) {
  const Chunk chunk(out, ChunkId::kMorphTarget);
  out.Write<uint8_t>(!target.GetNormals().empty());
  out.WriteArray(target.GetPositions());
  out.WriteArray(target.GetNormals());
  // Only empty bounds are computed, so bounds that were set by hand are written as they are.
  if (target.bounding_sphere().IsEmpty()) target.CalcBoundingSphere();
  if (target.bounding_box().IsEmpty()) target.CalcBoundingBox();
  out.WriteValueChunk(ChunkId::kBoundingSphere, target.bounding_sphere());
  out.WriteValueChunk(ChunkId::kBoundingBox, target.bounding_box());
}

void WriteMorphTargetSet(ChunkWriter& out, const DcGeometry& geometry) {
  const Chunk chunk(out, ChunkId::kMorphTargetSet);
  out.WriteCount<uint16_t>(geometry.morph_target_count());
  for (size_t i = 0; MorphTarget* target = geometry.GetMorphTarget(i); ++i) {
    WriteMorphTarget(out, *target);
  }
}

void WriteSkinInfo(ChunkWriter& out, const Skin& skin) {
  const Chunk chunk(out, ChunkId::kSkinInfo);
  out.WriteCount<uint16_t>(skin.bones().size());
  for (const SkinBone& bone : skin.bones()) {
    const Chunk bone_chunk(out, ChunkId::kVertexWeights);
    out.WriteString(bone.name);
    out.WriteCount<uint32_t>(bone.influences.size());
    // All vertices come before all weights, in the same order: influences (3, 0.5) and (7, 1) are
    // written as 3, 7, 0.5, 1.
    for (const SkinInfluence& influence : bone.influences) out.Write(influence.vertex);
    for (const SkinInfluence& influence : bone.influences) out.Write(influence.weight);
    out.Write(bone.offset);
  }
}

void WriteGeometry(ChunkWriter& out, DcGeometry& geometry) {
  const Chunk chunk(out, ChunkId::kGeometry);
  out.WriteCount<uint32_t>(geometry.vertex_count());
  out.WriteCount<uint32_t>(geometry.triangle_count());
  out.WriteCount<uint16_t>(geometry.flags());
  if (!geometry.materials().empty()) WriteMaterialSet(out, DescribeMaterials(geometry.materials()));
  WriteFaces(out, *geometry.mesh());
  if (!geometry.GetColors().empty()) {
    const Chunk colors(out, ChunkId::kVertexColors);
    out.WriteArray(geometry.GetColors());
  }
  if (geometry.GetTexCoordSetCount() > 0) {
    const Chunk coords(out, ChunkId::kTexCoords);
    out.Write<uint8_t>(geometry.GetTexCoordSetCount());
    for (int set = 0; set < 2; ++set) out.WriteArray(geometry.GetTexCoords(set));
  }
  WriteMorphTargetSet(out, geometry);
  if (geometry.skin()) WriteSkinInfo(out, *geometry.skin());
}

}  // namespace

void DcMeshSerializer::WriteBody(ChunkWriter& out) {
  const Chunk chunk(out, ChunkId::kClump);
  const FrameNumbers numbers = NumberAmbiguousFrames(clump_);
  WriteFrames(out, clump_.root(), numbers);
  out.WriteCount<uint16_t>(clump_.atomics().size());
  for (const auto& atomic : clump_.atomics()) {
    const Chunk atomic_chunk(out, ChunkId::kAtomic);
    const auto number = numbers.find(atomic->frame());
    // An atomic without a frame is not in the map either, so it must be told apart here. It gets
    // an empty name and the number 0.
    const bool is_named = atomic->frame() && number == numbers.end();
    out.WriteString(is_named ? atomic->frame()->name : "");
    out.WriteCount<uint16_t>(number != numbers.end() ? number->second : 0);
    // WriteFaces dereferences the mesh, so a geometry without one is left out.
    if (atomic->geometry() && atomic->geometry()->mesh()) WriteGeometry(out, *atomic->geometry());
  }
}

}  // namespace quorli
