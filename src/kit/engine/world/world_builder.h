#pragma once

#include <vector>

#include "kit/engine/world/world_serializer.h"

namespace quorli {

using WorldBuilderMaterial = MaterialRecord;

// In world coordinates. Triangles whose material isn't listed are left out.
struct WorldBuilderMesh : TriangleMesh {
  std::vector<WorldBuilderMaterial> materials;
};

// Makes a world file from meshes: AddMesh, Build, and then SaveFile or WriteRoot. It can't read.
class WorldBuilder : public ChunkSerializer {
 public:
  // The world's GeometryFlags. Channels that a mesh lacks become up, white and zero.
  explicit WorldBuilder(uint32_t flags);

  // False for a mesh that isn't valid.
  bool AddMesh(WorldBuilderMesh mesh);
  // Halves every sector that holds more triangles than the threshold, as long as that can part
  // them. Returns the number of sectors.
  int Build(size_t threshold);
  void Clear(bool also_meshes);

 private:
  struct BuilderTriangle;

  bool ReadBody(ChunkReader&) override { return false; }
  void WriteBody(ChunkWriter& out) override;

  // Moves the mesh's triangles of one material into new vertex tanks.
  void SplitMaterial(const WorldBuilderMesh& mesh, int material,
                     std::vector<BuilderTriangle>& triangles);
  // Returns the number of an equal material, or else of a new one.
  int AddMaterial(const WorldBuilderMaterial& material);
  static int BuildNode(SectorNode& node, std::span<BuilderTriangle> triangles, size_t threshold,
                       int depth);
  static void FillLeaf(SectorNode& leaf, std::span<const BuilderTriangle> triangles);

  std::vector<WorldBuilderMesh> meshes_;
  std::vector<WorldBuilderMaterial> materials_;
  SectorGeometry geometry_;
};

}  // namespace quorli
