/*
 * Reads and writes a world as nested chunks: materials, vertex tanks, and a tree of sectors with
 * their face tanks. The two directions mirror each other field by field, so a change to one needs
 * the same change in the other. Reading fills a geometry of its own, checks its indices after the
 * last chunk, and only then hands it to the world, so that a failed read leaves the world as it
 * was. Writing also works from plain material records, without a world.
 */
#include "kit/engine/world/world_serializer.h"

#include <algorithm>

namespace quorli {
namespace {

using Chunk = ChunkWriter::Chunk;

// The flags come from the set and hold for each of its tanks. A channel that they lack takes no
// space in the file and stays empty here.
bool ReadVertexTank(ChunkReader& parent, uint32_t flags, VertexTank& tank) {
  auto in = parent.ReadChunk(ChunkId::kVertexTank, "vertex tank");
  if (!in) return false;
  const size_t count = in->Read<uint16_t>();
  tank.material = in->Read<uint16_t>();
  if (count == 0) return in->Report("No vertices in vertex tank.");
  // Once a read has failed, the chain of && below leaves out the remaining channels, so the report
  // names the first one that broke.
  const auto read = [&]<typename T>(bool is_there, std::vector<T>& values, const char* name) {
    if (is_there) values = in->ReadArray<T>(count);
    return in->ok() || in->Report(std::string("Read vertex tank's ") + name + " failed.");
  };
  return read(true, tank.positions, "positions") &&
         read(flags & kGeometryNormals, tank.normals, "normals") &&
         read(flags & kGeometryColors, tank.colors, "colors") &&
         read(flags & kGeometryTexCoords0, tank.tex_coords[0], "uv#0") &&
         read(flags & kGeometryTexCoords1, tank.tex_coords[1], "uv#1");
}

bool ReadVertexTankSet(ChunkReader& parent, SectorGeometry& geometry) {
  auto in = parent.ReadChunk(ChunkId::kVertexTankSet, "vertex-tank set");
  if (!in) return false;
  const size_t count = in->Read<uint16_t>();
  geometry.flags = in->Read<uint16_t>();
  // Checks the header before its count drives the loop.
  if (!in->Check()) return false;
  std::vector<VertexTank>& tanks = geometry.vertex_tanks;
  // Starts afresh, so a second set in the file replaces the first instead of adding to it.
  for (tanks.clear(); tanks.size() < count;) {
    if (!ReadVertexTank(*in, geometry.GetChannelFlags(), tanks.emplace_back())) return false;
  }
  return true;
}

bool ReadFaceTank(ChunkReader& parent, FaceTank& faces) {
  auto in = parent.ReadChunk(ChunkId::kFaceTank, "face-tank");
  if (!in) return false;
  faces.vertex_tank = in->Read<uint16_t>();
  const size_t count = in->Read<uint16_t>();
  // Apart from being useless, an empty tank would break AreIndicesValid, which takes the maximum
  // of the indices and needs at least one.
  if (count == 0) return in->Report("No faces in the face tank.");
  // The file counts faces, not indices: 20 faces are followed by 60 indices.
  faces.indices = in->ReadArray<uint16_t>(count * 3);
  return in->ok() || in->Report("Read face tank's indices failed.");
}

// A count of zero is fine here, as sectors that were cut have no faces of their own.
bool ReadFaceTankSet(ChunkReader& parent, std::vector<FaceTank>& tanks) {
  auto in = parent.ReadChunk(ChunkId::kFaceTankSet, "face-tank set");
  if (!in) return false;
  for (const size_t count = in->Read<uint16_t>(); tanks.size() < count;) {
    if (!ReadFaceTank(*in, tanks.emplace_back())) return false;
  }
  return in->Check();
}

bool ReadSector(ChunkReader& parent, std::unique_ptr<SectorNode>& sector, int depth) {
  auto in = parent.ReadChunk(ChunkId::kSector, "world sector");
  if (!in) return false;
  // The root has depth 0. The limit bounds the recursion, whose depth the file would otherwise
  // decide.
  if (depth > SectorNode::kMaxDepth) return in->Refuse("depth");
  sector = std::make_unique<SectorNode>();
  sector->split_axis = in->Read<uint8_t>();
  const int child_bits = in->Read<uint8_t>();
  auto box = in->ReadChunk(ChunkId::kSectorBox, "bbox");
  if (!box) return false;
  sector->box = box->Read<BoundingBox>();
  if (!box->Check() || !ReadFaceTankSet(*in, sector->face_tanks)) return false;
  for (int side = 0; side < 2; ++side) {
    // Bit 0 stands for the first child and bit 1 for the second: with 2, the one sector that
    // follows becomes children[1].
    if (child_bits >> side & 1 && !ReadSector(*in, sector->children[side], depth + 1)) return false;
  }
  return true;
}

// The chunks come in any order, so this waits for all of them.
bool AreIndicesValid(const SectorGeometry& geometry, int material_count) {
  const std::vector<VertexTank>& tanks = geometry.vertex_tanks;
  bool valid = std::ranges::all_of(
      tanks, [&](const VertexTank& tank) { return tank.material < material_count; });
  geometry.root->VisitAll([&](const SectorNode& sector) {
    for (const auto& [tank, indices] : sector.face_tanks) {
      // The order matters: the tank's number is checked before it is used to look up the tank.
      // Comparing with the positions is enough, since ReadVertexTank reads the other channels with
      // the same count.
      valid &= tank < tanks.size() && std::ranges::max(indices) < tanks[tank].positions.size();
    }
  });
  return valid;
}

// The reader learns from the flags which channels follow, and from the number of positions how
// long they are. So a channel in the flags must have one entry per position, and one that isn't
// must be empty.
void WriteVertexTankSet(ChunkWriter& out, const SectorGeometry& geometry) {
  const Chunk chunk(out, ChunkId::kVertexTankSet);
  out.WriteCount<uint16_t>(geometry.vertex_tanks.size());
  out.WriteCount<uint16_t>(geometry.flags);
  for (const VertexTank& tank : geometry.vertex_tanks) {
    const Chunk tank_chunk(out, ChunkId::kVertexTank);
    out.WriteCount<uint16_t>(tank.positions.size());
    out.WriteCount<uint16_t>(tank.material);
    out.WriteArray(tank.positions);
    out.WriteArray(tank.normals);
    out.WriteArray(tank.colors);
    for (const std::vector<TexCoord>& set : tank.tex_coords) out.WriteArray(set);
  }
}

void WriteFaceTankSet(ChunkWriter& out, std::span<const FaceTank> tanks) {
  const Chunk chunk(out, ChunkId::kFaceTankSet);
  out.WriteCount<uint16_t>(tanks.size());
  for (const FaceTank& faces : tanks) {
    const Chunk tank_chunk(out, ChunkId::kFaceTank);
    out.Write(faces.vertex_tank);
    // Indices come in threes, so 60 of them are written as 20 faces.
    out.WriteCount<uint16_t>(faces.indices.size() / 3);
    out.WriteArray(faces.indices);
  }
}

// Writes a sector before its children and the first child before the second, the order in which
// ReadSector takes them. The bits are 0 for a leaf and 3 for a sector with both children.
void WriteSector(ChunkWriter& out, const SectorNode& sector) {
  const Chunk chunk(out, ChunkId::kSector);
  out.Write(sector.split_axis);
  out.Write<uint8_t>((sector.children[0] ? 1 : 0) | (sector.children[1] ? 2 : 0));
  out.WriteValueChunk(ChunkId::kSectorBox, sector.box);
  WriteFaceTankSet(out, sector.face_tanks);
  for (const auto& child : sector.children) {
    if (child) WriteSector(out, *child);
  }
}

}  // namespace

bool DcWorldSerializer::ReadBody(ChunkReader& file) {
  auto in = file.ReadChunk(ChunkId::kWorld, "world");
  if (!in) return false;
  // Starts as an empty set, not as nothing: a file without materials can still be read, but then
  // AreIndicesValid refuses it if it has a vertex tank.
  std::optional<OwnedMaterials> materials(std::in_place);
  SectorGeometry geometry;
  // AreIndicesValid visits the root, so there has to be one even if the file holds no sector.
  geometry.root = std::make_unique<SectorNode>();
  while (in->remaining() > 0) {
    bool ok;
    switch (in->PeekChunkId()) {
      case ChunkId::kMaterialSet:
        materials = ReadMaterialSet(*in, /*with_light_maps=*/false);
        ok = materials.has_value();
        break;
      case ChunkId::kVertexTankSet:
        ok = ReadVertexTankSet(*in, geometry);
        break;
      case ChunkId::kSector:
        ok = ReadSector(*in, geometry.root, 0);
        break;
      default:
        // Chunks of other kinds are passed over, so they don't make the file unreadable.
        ok = in->SkipChunk();
    }
    if (!ok) return false;
  }
  if (!AreIndicesValid(geometry, materials->size())) return in->Refuse("index");
  world_.Assign(std::move(*materials), std::move(geometry));
  return true;
}

void DcWorldSerializer::WriteBody(ChunkWriter& out) {
  WriteWorld(out, DescribeMaterials(world_.materials()), world_.geometry());
}

void DcWorldSerializer::WriteWorld(ChunkWriter& out, std::span<const MaterialRecord> materials,
                                   const SectorGeometry& geometry) {
  const Chunk chunk(out, ChunkId::kWorld);
  WriteMaterialSet(out, materials);
  WriteVertexTankSet(out, geometry);
  // A builder that was cleared or hasn't built yet has no root; its file then has no sector.
  if (geometry.root) WriteSector(out, *geometry.root);
}

}  // namespace quorli
