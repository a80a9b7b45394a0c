#include <cstdlib>

#include "fuzz/sample_seed.h"
#include "kit/engine/world/world_serializer.h"
#include "tests/kit/engine/sample_files.h"

// A world that was read answers queries, and what it writes reads back.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  DcWorld world;
  DcWorldSerializer file(world);
  if (!file.ReadRoot(MakeFuzzedFile(data, size, sample_files::World()))) return 0;
  world.IntersectSegment({1, 9, 1}, {1, -9, 1});
  world.ForEachTriangleInBox(world.GetBoundingBox(), [](const Triangle&, const Vector3&) {});
  if (!file.ReadRoot(file.WriteRoot().value())) std::abort();
  return 0;
}
