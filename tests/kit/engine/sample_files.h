#pragma once

// One small file of each of the engine's binary formats, spelled out without its writers. The tests
// and the fuzzers start from them.

#include <cstdint>
#include <initializer_list>
#include <string>

namespace quorli::sample_files {

template <typename T>
std::string Values(std::initializer_list<T> values) {
  return {reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(T)};
}
inline constexpr auto U8 = Values<uint8_t>;
inline constexpr auto U16 = Values<uint16_t>;
inline constexpr auto I32 = Values<int32_t>;
inline constexpr auto F32 = Values<float>;

inline std::string Text(const std::string& text) { return U16({uint16_t(text.size())}) + text; }
inline std::string Chunk(uint16_t id, const std::string& body) {
  return U16({id}) + I32({int32_t(body.size())}) + body;
}
inline std::string Root(uint16_t id, const std::string& version) {
  return U16({id}) + I32({4}) + Text(version);
}
inline std::string Translation(float x, float y, float z) {
  return F32({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1});
}
inline std::string FrameChunk(uint16_t id, const std::string& name, float x, uint8_t links,
                              const std::string& nested = "") {
  return Chunk(0x1004, U16({id}) + Text(name) + Translation(x, 0, 0) + U8({links}) + nested);
}
// One orange, shiny material.
inline std::string MaterialSet(const std::string& maps = "") {
  const std::string colors = F32({1, 0.5, 0, 1, 0.25, 0.25, 0.25, 20, 1, 1, 1, 0, 0, 0});
  return Chunk(0x1005, U16({1}) + Chunk(0x1006, colors + maps));
}
inline std::string DiffuseMap(const std::string& name, float u_offset = 0,
                              const std::string& more = "") {
  return Chunk(0x1015, Text(name) + U8({1, 0, 0}) + F32({1, 0, 0, 1, u_offset, 0}) + more);
}

// A level triangle at the height y, facing up.
inline std::string Corners(float y) { return F32({0, y, 0, 0, y, 4, 4, y, 0}); }

inline std::string MorphTargetChunk(float y) {
  return Chunk(0x100E, U8({1}) + Corners(y) + F32({0, 1, 0, 0, 1, 0, 0, 1, 0}) +
                           Chunk(0x1014, F32({2, y, 2, 3})) +
                           Chunk(0x1013, F32({0, y, 0, 4, y, 4})));
}

struct MeshParts {
  std::string frames = FrameChunk(0, "root", 0, 2, FrameChunk(1, "arm", 10, 0));
  std::string counts = I32({3, 1});
  std::string materials = MaterialSet();
  std::string faces = Chunk(0x1008, I32({1}) + U8({0}) + I32({0}) + U16({0, 1, 2}));
  std::string shapes = Chunk(0x100D, U16({2}) + MorphTargetChunk(0) + MorphTargetChunk(8));
  std::string skin = {};
};

// The triangle on the frame "arm", with every channel but the second coordinates.
inline std::string Mesh(const MeshParts& parts = {}) {
  const std::string geometry = parts.counts + U16({0x17}) + parts.materials + parts.faces +
                               Chunk(0x1009, U8({1, 2, 3, 255, 4, 5, 6, 255, 7, 8, 9, 254})) +
                               Chunk(0x100A, U8({1}) + F32({0, 0, 0, 1, 1, 0})) + parts.shapes +
                               parts.skin;
  const std::string atomic = Chunk(0x1003, Text("arm") + U16({0}) + Chunk(0x1007, geometry));
  return Root(0x1001, "1.1") + Chunk(0x1002, parts.frames + U16({1}) + atomic);
}

// The first vertex follows the root, the others the arm.
inline std::string SkinChunk(int32_t last_vertex = 2) {
  return Chunk(0x1011,
               U16({2}) +
                   Chunk(0x1012, Text("ARM") + I32({2, 1, last_vertex}) + F32({1, 1}) +
                                     Translation(0, 0, 0)) +
                   Chunk(0x1012, Text("root") + I32({1, 0}) + F32({1}) + Translation(10, 0, 0)));
}

// In two seconds the arm goes from (10, 0, 0) to (10, rise, 0).
inline std::string SkeletonAnimation(float rise = 6, float duration = 2) {
  const std::string keys =
      F32({0, 0, 0, 0, 1, 1, 1, 1, 10, 0, 0}) + F32({2, 0, 0, 0, -1, 1, 1, 1, 10, rise, 0});
  return Root(0x2001, "1.1") +
         Chunk(0x2002, F32({duration}) + U16({1}) +
                           Chunk(0x2003, Text("Arm") + U16({1}) + I32({2}) + keys));
}

// In two seconds the first texture moves by (1, 0).
inline std::string UVAnimation(uint8_t hold = 0) {
  const std::string keys = F32({0, 0, 0, 0, 1, 1, 1, 0, 0}) + F32({2, 0, 0, 0, 1, 1, 1, 1, 0});
  return Root(0x3001, "1.2") +
         Chunk(0x3002,
               F32({2}) + U16({1}) + Chunk(0x3003, U16({0, 0}) + U8({0, hold}) + I32({2}) + keys));
}

// The triangle at the height 1, in the second child of the root sector.
inline std::string World(const std::string& faces = U16({0, 1, 0, 1, 2})) {
  const std::string box = Chunk(0x4008, F32({0, 1, 0, 4, 1, 4}));
  const std::string leaf =
      Chunk(0x4003, U8({2, 0}) + box + Chunk(0x4006, U16({1}) + Chunk(0x4007, faces)));
  const std::string tank = Chunk(0x4005, U16({3, 0}) + Corners(1) + I32({-1, -1, -1}));
  return Root(0x4001, "1.0") +
         Chunk(0x4002, MaterialSet() + Chunk(0x4004, U16({1, 0x01}) + tank) +
                           Chunk(0x4003, U8({0, 2}) + box + Chunk(0x4006, U16({0})) + leaf));
}

// A square of two cells that rises along x, and a tree whose two halves list both.
inline std::string NavigationMesh() {
  const std::string leaf = I32({2, 0, 1}) + U8({0, 0});
  return I32({2}) + F32({0, 0, 0, 0, 0, 4, 4, 2, 0}) + F32({4, 2, 0, 0, 0, 4, 4, 2, 4}) +
         I32({-1, 1, -1, 0, -1, -1}) + U8({1}) + I32({0}) + U8({1}) + leaf + U8({1}) + leaf;
}

// 0 leads to 2 and 2 to 3; node 1 was removed.
inline std::string NavigationGraph() {
  return I32({4, 2}) + I32({0}) + F32({0, 0}) + I32({-1}) + F32({9, 9}) + I32({2}) + F32({3, 4}) +
         I32({3}) + F32({6, 4}) + I32({0, 2, 2, 3});
}

}  // namespace quorli::sample_files
