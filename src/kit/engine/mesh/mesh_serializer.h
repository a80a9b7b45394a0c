#pragma once

#include "kit/engine/mesh/chunk_serializer.h"
#include "kit/engine/mesh/clump.h"

namespace quorli {

// A mesh file holds a clump: its frame tree, and its atomics with their geometries. The children of
// a frame come back in reverse order. Atomics find their frames by name.
class DcMeshSerializer : public ChunkSerializer {
 public:
  // Which frames are nested in a frame's chunk.
  enum FrameLinks { kHasSibling = 1, kHasChild = 2 };

  explicit DcMeshSerializer(Clump& clump)
      : ChunkSerializer({"DcMeshSerializer", ChunkId::kMeshFile, "1.1"}), clump_(clump) {}

 private:
  bool ReadBody(ChunkReader& file) override;  // mesh_reader.cpp
  void WriteBody(ChunkWriter& out) override;  // mesh_writer.cpp

  Clump& clump_;
};

}  // namespace quorli
