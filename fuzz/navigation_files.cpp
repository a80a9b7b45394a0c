/*
 * Reads the input as a navigation mesh and then, whatever came of that, as a navigation graph, and
 * runs walks, picks and path searches on each that could be read.
 */
#include "fuzz/sample_seed.h"
#include "kit/engine/navigation/nav_graph.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "tests/kit/engine/sample_files.h"

// Walks and searches end, however the cells and nodes are linked.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  NavMesh mesh;
  // An empty mesh has no nearest cell to dereference below, and no last one at CellCount() - 1.
  if (mesh.Read(MakeFuzzedFile(data, size, sample_files::NavigationMesh())) && mesh.CellCount()) {
    const Vector3 start{1, 0, 1};
    const NavMeshCell& cell = *mesh.FindNearestCell(start);
    Vector3 end{9, 0, 7};
    NavPath path;
    mesh.TestWalk(cell, start, end);
    mesh.FindPath(path, cell, start, *mesh.GetCell(mesh.CellCount() - 1), end);
    mesh.ResolveMove(start, cell, end);
    mesh.PickSegment({1, 9, 1}, {1, -9, 1}, end);
  }
  NavGraph graph(true);
  if (graph.Read(MakeFuzzedFile(data, size, sample_files::NavigationGraph()))) {
    std::vector<int> path;
    graph.FindPath(0, graph.node_count() - 1, path);
    graph.NodesByDistance({});
  }
  return 0;
}
