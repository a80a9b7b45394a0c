/*
 * Turns meshes into a tree of sectors whose leaves list their faces by vertex tank, and writes it
 * as a world. Build first copies the triangles into vertex tanks, one mesh and material at a time,
 * and then cuts the list of them in halves until a share is small enough for a leaf. The cuts
 * reorder that one list in place, and the tree's nodes work on spans of it. Leaves measure their
 * own boxes, which parents merge on the way back up. The meshes outlast a build, so it can be
 * repeated with another threshold.
 */
#include "kit/engine/world/world_builder.h"

#include <algorithm>
#include <unordered_map>

namespace quorli {
namespace {

// The halves of a sector overlap by this much on either side of the cut.
constexpr float kCutOverlap = 0.1f;
// Triangles that this many cuts didn't part lie in one column.
constexpr int kMaxCuts = 40;
// ReadSector refuses a deeper tree, so a world with more cuts couldn't be read back.
static_assert(kMaxCuts <= SectorNode::kMaxDepth);

// Appends one entry to the positions and to each channel in the flags, so that these stay equally
// long and one index serves them all.
void CopyVertex(const VertexArrays& mesh, uint32_t vertex, uint32_t flags, VertexArrays& tank) {
  const auto copy = [&]<typename T>(const std::vector<T>& from, std::vector<T>& to, T fallback) {
    to.push_back(from.empty() ? fallback : from[vertex]);
  };
  tank.positions.push_back(mesh.positions[vertex]);
  if (flags & kGeometryNormals) copy(mesh.normals, tank.normals, Vector3{0, 1, 0});
  if (flags & kGeometryColors) copy(mesh.colors, tank.colors, PackedColor{0xFFFFFFFF});
  for (int set = 0; set < 2; ++set) {
    if (flags & (kGeometryTexCoords0 << set)) {
      copy(mesh.tex_coords[set], tank.tex_coords[set], TexCoord{});
    }
  }
}

}  // namespace

// The corners decide the side of a cut; the indices count within the vertex tank of that number.
struct WorldBuilder::BuilderTriangle {
  Triangle corners;
  std::array<uint16_t, 3> indices;
  uint16_t tank;
};

WorldBuilder::WorldBuilder(uint32_t flags) : ChunkSerializer(DcWorldSerializer::kFormat) {
  geometry_.flags = flags;
}

bool WorldBuilder::AddMesh(WorldBuilderMesh mesh) {
  if (!mesh.IsValid()) return false;
  // Triangles without an entry get material 0, and surplus entries are dropped.
  mesh.triangle_materials.resize(mesh.triangles.size());
  meshes_.push_back(std::move(mesh));
  return true;
}

void WorldBuilder::Clear(bool also_meshes) {
  if (also_meshes) meshes_.clear();
  materials_.clear();
  geometry_.vertex_tanks.clear();
  geometry_.root.reset();
}

int WorldBuilder::Build(size_t threshold) {
  Clear(false);
  std::vector<BuilderTriangle> triangles;
  BoundingBox box;
  for (const WorldBuilderMesh& mesh : meshes_) {
    for (size_t m = 0; m < mesh.materials.size(); ++m) SplitMaterial(mesh, m, triangles);
    for (const Vector3 position : mesh.positions) box.AddPoint(position);
  }
  geometry_.root = std::make_unique<SectorNode>();
  // The margin gives even a flat world some depth to cut. It doesn't last: BuildNode and FillLeaf
  // fit the box to the triangles.
  geometry_.root->box = {box.min - Vector3{1, 1, 1}, box.max + Vector3{1, 1, 1}};
  return BuildNode(*geometry_.root, triangles, threshold, 0);
}

int WorldBuilder::AddMaterial(const WorldBuilderMaterial& material) {
  const size_t index = std::ranges::find(materials_, material) - materials_.begin();
  if (index == materials_.size()) materials_.push_back(material);
  return index;
}

void WorldBuilder::SplitMaterial(const WorldBuilderMesh& mesh, int material,
                                 std::vector<BuilderTriangle>& triangles) {
  std::vector<VertexTank>& tanks = geometry_.vertex_tanks;
  std::unordered_map<uint32_t, uint16_t> places;  // Of the mesh's vertices in the last tank.
  for (size_t t = 0; t < mesh.triangles.size(); ++t) {
    if (mesh.triangle_materials[t] != material) continue;
    // A triangle can bring three new vertices, so there must be room for three before its first
    // corner; that keeps its corners in one tank. A vertex that is used before and after a change
    // of tanks is copied into both. A tank starts with a triangle at hand, so none stays empty,
    // which ReadVertexTank would refuse.
    if (places.empty() || places.size() + 3 > VertexTank::kMaxVertices) {
      places.clear();
      tanks.emplace_back().material = AddMaterial(mesh.materials[material]);
    }
    const TriangleIndices& corners = mesh.triangles[t];
    BuilderTriangle& triangle = triangles.emplace_back();
    triangle.corners = {mesh.positions[corners[0]], mesh.positions[corners[1]],
                        mesh.positions[corners[2]]};
    triangle.tank = tanks.size() - 1;
    for (int k = 0; k < 3; ++k) {
      // The size is taken before the insertion, so a new vertex gets the place at which CopyVertex
      // appends it: 0, then 1, and so on.
      const auto [place, is_new] = places.emplace(corners[k], places.size());
      if (is_new) CopyVertex(mesh, corners[k], geometry_.GetChannelFlags(), tanks.back());
      triangle.indices[k] = place->second;
    }
  }
}

// Counts the node and its descendants. If one side of a cut is empty, the node has a single child
// and the search goes on in a smaller box; the depth limit ends this for triangles that lie on top
// of each other, whose leaf may then exceed the threshold.
int WorldBuilder::BuildNode(SectorNode& node, std::span<BuilderTriangle> triangles,
                            size_t threshold, int depth) {
  if (triangles.size() <= threshold || depth == kMaxCuts) {
    FillLeaf(node, triangles);
    return 1;
  }
  // split_axis tells how the node was cut from its parent, so its own cut takes the other one of x
  // and z.
  const int axis = node.split_axis == 0 ? 2 : 0;
  std::array halves = {node.box, node.box};
  // For a box from 0 to 10 the halves reach from 0 to 5.1 and from 4.9 to 10.
  halves[0].max[axis] = node.box.center()[axis] + kCutOverlap;
  halves[1].min[axis] = node.box.center()[axis] - kCutOverlap;
  // A triangle across the cut goes to the first half.
  const auto second = std::stable_partition(triangles.begin(), triangles.end(), [&](const auto& t) {
    return halves[0].OverlapsTriangle(t.corners);
  });
  const std::span<BuilderTriangle> shares[] = {{triangles.begin(), second},
                                               {second, triangles.end()}};
  int node_count = 1;
  node.box.Reset();
  for (int side = 0; side < 2; ++side) {
    if (shares[side].empty()) continue;
    SectorNode& child = *(node.children[side] = std::make_unique<SectorNode>());
    child.split_axis = axis;
    child.box = halves[side];
    node_count += BuildNode(child, shares[side], threshold, depth + 1);
    // Merged after the recursion, when the child's box has shrunk from its half to its triangles.
    node.box.Merge(child.box);
  }
  return node_count;
}

void WorldBuilder::FillLeaf(SectorNode& leaf, std::span<const BuilderTriangle> triangles) {
  leaf.box.Reset();
  // The triangles of a tank are still one run of the list.
  std::vector<FaceTank>& tanks = leaf.face_tanks;
  for (const auto& [corners, indices, tank] : triangles) {
    for (const Vector3 point : {corners.a, corners.b, corners.c}) leaf.box.AddPoint(point);
    if (tanks.empty() || tanks.back().vertex_tank != tank ||
        tanks.back().indices.size() == FaceTank::kMaxFaces * 3) {
      tanks.push_back({tank});
    }
    tanks.back().indices.insert(tanks.back().indices.end(), indices.begin(), indices.end());
  }
}

void WorldBuilder::WriteBody(ChunkWriter& out) {
  DcWorldSerializer::WriteWorld(out, materials_, geometry_);
}

}  // namespace quorli
