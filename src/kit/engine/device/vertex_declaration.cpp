#include "kit/engine/device/vertex_declaration.h"

namespace quorli {

int GetVertexTypeSize(VertexType type) {
  constexpr int kSizes[] = {4, 8, 12, 16, 4, 4, 4, 8};
  const auto index = static_cast<size_t>(type);
  return index < std::size(kSizes) ? kSizes[index] : 0;
}

int GetVertexSize(VertexElements declaration) {
  int total = 0;
  for (const DxVertexElement& element : declaration) {
    const int size = GetVertexTypeSize(element.type);
    if (size == 0) return 0;
    total += size;
  }
  return total;
}

std::optional<VertexElementPlace> FindVertexElement(VertexElements declaration, VertexUsage usage,
                                                    int from_index) {
  int offset = 0;
  for (int index = 0; index < std::ssize(declaration); ++index) {
    if (index >= from_index && declaration[index].usage == usage) return {{index, offset}};
    offset += GetVertexTypeSize(declaration[index].type);
  }
  return {};
}

int64_t GetPrimitiveVertexCount(PrimitiveType type, int count) {
  switch (type) {
    case PrimitiveType::kPointList:
      return count;
    case PrimitiveType::kLineList:
      return int64_t{count} * 2;
    case PrimitiveType::kLineStrip:
      return int64_t{count} + 1;
    case PrimitiveType::kTriangleList:
      return int64_t{count} * 3;
    case PrimitiveType::kTriangleStrip:
    case PrimitiveType::kTriangleFan:
      return int64_t{count} + 2;
  }
  return 0;
}

}  // namespace quorli
