#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "kit/engine/math/vector.h"

namespace quorli {

enum class VertexUsage {
  kPosition = 0,
  kBlendWeights = 1,
  kBlendIndices = 2,
  kNormal = 3,
  kColor = 4,
  kTexCoord = 7,  // The n-th such element is coordinate set n.
};

// kColor is a PackedColor: the bytes R, G, B, A.
enum class VertexType { kFloat1, kFloat2, kFloat3, kFloat4, kColor, kBytes4, kShort2, kShort4 };

struct DxVertexElement {
  VertexUsage usage;
  VertexType type;

  friend bool operator==(const DxVertexElement&, const DxVertexElement&) = default;
};

// The elements of a vertex in memory order, without gaps.
using DxVertexDeclaration = std::vector<DxVertexElement>;
using VertexElements = std::span<const DxVertexElement>;

// In bytes; 0 for an unknown type, and for a vertex that has one.
int GetVertexTypeSize(VertexType type);
int GetVertexSize(VertexElements declaration);
inline int GetVertexElementCount(VertexElements declaration) { return declaration.size(); }

struct VertexElementPlace {
  int index;
  int offset;
};
std::optional<VertexElementPlace> FindVertexElement(VertexElements declaration, VertexUsage usage,
                                                    int from_index = 0);

enum class PrimitiveType {
  kPointList,
  kLineList,
  kLineStrip,
  kTriangleList,
  kTriangleStrip,
  kTriangleFan,
};

// The vertices or indices that so many primitives take.
int64_t GetPrimitiveVertexCount(PrimitiveType type, int count);

// The vertex of sprites, particles, shadows and other unlit geometry.
struct DxColorVertex {
  Vector3 position;
  PackedColor color = 0xFFFFFFFF;
  Vector2<float> uv;

  static constexpr DxVertexElement kDeclaration[] = {{VertexUsage::kPosition, VertexType::kFloat3},
                                                     {VertexUsage::kColor, VertexType::kColor},
                                                     {VertexUsage::kTexCoord, VertexType::kFloat2}};
};

struct DxLitVertex {
  Vector3 position;
  Vector3 normal;
  Vector2<float> uv;

  static constexpr DxVertexElement kDeclaration[] = {{VertexUsage::kPosition, VertexType::kFloat3},
                                                     {VertexUsage::kNormal, VertexType::kFloat3},
                                                     {VertexUsage::kTexCoord, VertexType::kFloat2}};
};

}  // namespace quorli
