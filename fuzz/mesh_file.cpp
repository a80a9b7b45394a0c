/*
 * Reads a mesh made from the fuzzer's bytes and a sample, then puts a clone of it through
 * morphing, skinning, drawing, picking and writing. Input the reader refuses ends the run early.
 */
#include <cstdlib>

#include "fuzz/sample_seed.h"
#include "kit/engine/mesh/mesh_serializer.h"
#include "tests/kit/engine/sample_files.h"

// A mesh that was read can be copied, drawn, picked and written.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  using namespace sample_files;
  // Static, so the sample is built once and not for each input.
  static const std::string sample =
      Mesh({.materials = MaterialSet(DiffuseMap("") + DiffuseMap("", 1, Text("")) +
                                     Chunk(0x1016, Text("")) + Chunk(0x1017, U8({1}))),
            .skin = SkinChunk()});
  Clump clump;
  if (!DcMeshSerializer(clump).ReadRoot(MakeFuzzedFile(data, size, sample))) return 0;
  const std::unique_ptr<Clump> copy = clump.Clone();
  for (const auto& atomic : copy->atomics()) {
    atomic->EnableMorph();
    // Skinned picking needs the skeleton's matrices, so a part that can't be bound is passed over.
    if (!atomic->BindSkeleton(&copy->root())) continue;
    atomic->IntersectSegmentSkinned(atomic->skeleton()->bone_matrices(), {11, 9, 1}, {11, -9, 1});
  }
  copy->Render();
  copy->BuildCollisionWorlds(0, true);
  copy->IntersectSegment({11, 9, 1}, {11, -9, 1});
  if (!DcMeshSerializer(*copy).WriteRoot()) std::abort();
  return 0;
}
