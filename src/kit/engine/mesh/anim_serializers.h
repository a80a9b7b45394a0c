#pragma once

#include "kit/engine/mesh/chunk_serializer.h"
#include "kit/engine/mesh/skeleton_anim.h"
#include "kit/engine/mesh/uv_anim.h"

namespace quorli {

// Both files hold the duration, a 16-bit count and that many track chunks. A track chunk holds what
// the track drives, a 32-bit count and the keys as they lie in memory.

class DcSkeletonAnimSerializer : public ChunkSerializer {
 public:
  explicit DcSkeletonAnimSerializer(SkeletonAnim& animation);

 private:
  bool ReadBody(ChunkReader& in) override;
  void WriteBody(ChunkWriter& out) override;

  SkeletonAnim& animation_;
};

class DcUVAnimSerializer : public ChunkSerializer {
 public:
  explicit DcUVAnimSerializer(UVAnim& animation);

 private:
  bool ReadBody(ChunkReader& in) override;
  void WriteBody(ChunkWriter& out) override;

  UVAnim& animation_;
};

}  // namespace quorli
