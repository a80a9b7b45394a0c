#pragma once

#include "kit/engine/world/dc_world.h"

namespace quorli {

// A world file holds the materials, the vertex tanks and the tree of sectors.
class DcWorldSerializer : public ChunkSerializer {
 public:
  static constexpr Format kFormat{"DcWorldSerializer", ChunkId::kWorldFile, "1.0"};

  explicit DcWorldSerializer(DcWorld& world) : ChunkSerializer(kFormat), world_(world) {}

  static void WriteWorld(ChunkWriter& out, std::span<const MaterialRecord> materials,
                         const SectorGeometry& geometry);

 private:
  bool ReadBody(ChunkReader& file) override;
  void WriteBody(ChunkWriter& out) override;

  DcWorld& world_;
};

}  // namespace quorli
