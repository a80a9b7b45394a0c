#include "kit/graphics/shapes.h"

#include <cmath>

namespace quorli {
namespace {

// To both sides of an edge, so that it takes a pixel.
constexpr float kFade = 0.5f;

struct Edge {
  Vertex from;
  Vertex to;
  Vertex normal;  // outwards, of length 1
};

Vertex operator+(Vertex a, Vertex b) { return {a.x + b.x, a.y + b.y}; }
Vertex operator*(Vertex v, float factor) { return {v.x * factor, v.y * factor}; }

Vertex Direction(Vertex from, Vertex to) {
  const float length = std::hypot(to.x - from.x, to.y - from.y);
  return length > 0 ? Vertex{(to.x - from.x) / length, (to.y - from.y) / length} : Vertex{1, 0};
}

std::vector<Edge> FindEdges(std::span<const Vertex> corners) {
  std::vector<Edge> edges;
  edges.reserve(corners.size());
  float area = 0;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vertex from = corners[i];
    const Vertex to = corners[(i + 1) % corners.size()];
    const Vertex direction = Direction(from, to);
    edges.push_back({from, to, {direction.y, -direction.x}});
    area += from.x * to.y - to.x * from.y;
  }
  if (area < 0) {
    for (Edge& edge : edges) edge.normal = edge.normal * -1;
  }
  return edges;
}

bool IsWhole(float value) { return value == std::floor(value); }

// Whether the edge, moved outwards by a distance, runs between two rows or columns of pixels.
bool IsSharp(const Edge& edge, float distance) {
  return (edge.from.y == edge.to.y && IsWhole(edge.from.y + edge.normal.y * distance)) ||
         (edge.from.x == edge.to.x && IsWhole(edge.from.x + edge.normal.x * distance));
}

// The corners after all edges were moved outwards: by the distance, and those that aren't sharp
// there by the fade as well.
std::vector<Vertex> MoveEdges(std::span<const Edge> edges, float distance, float fade) {
  const auto way = [=](const Edge& edge) {
    return IsSharp(edge, distance) ? distance : distance + fade;
  };
  std::vector<Vertex> corners;
  corners.reserve(edges.size());
  const Edge* before = &edges.back();
  for (const Edge& edge : edges) {
    const Vertex a = before->normal;
    const Vertex b = edge.normal;
    const float way_a = way(*before);
    const float way_b = way(edge);
    const float turn = a.x * b.y - a.y * b.x;
    if (std::abs(turn) > 0.5f) {
      corners.push_back(edge.from + Vertex{(way_a * b.y - way_b * a.y) / turn,
                                           (way_b * a.x - way_a * b.x) / turn});
    } else {
      // On a curve and at a needle's point the moved edges meet far away.
      corners.push_back(edge.from + (a * way_a + b * way_b) * 0.5f);
    }
    before = &edge;
  }
  return corners;
}

// The band between two outlines along one edge.
void AddBand(std::span<const Vertex> a, std::span<const Vertex> b, bool b_is_clear, size_t edge,
             Shape& shape) {
  const size_t next = (edge + 1) % a.size();
  shape.insert(shape.end(), {{a[edge]},
                             {a[next]},
                             {b[edge], b_is_clear},
                             {b[edge], b_is_clear},
                             {a[next]},
                             {b[next], b_is_clear}});
}

void AddFades(std::span<const Edge> edges, float distance, std::span<const Vertex> full,
              std::span<const Vertex> clear, Shape& shape) {
  for (size_t i = 0; i < edges.size(); ++i) {
    if (!IsSharp(edges[i], distance)) AddBand(full, clear, true, i, shape);
  }
}

// Lines of an even width can't lie evenly about the middle of a pixel: they take the next one too.
Vertex ShiftOf(int width) { return width % 2 == 0 ? Vertex{0.5f, 0.5f} : Vertex{}; }

}  // namespace

void FillShape(std::span<const Vertex> corners, Shape& shape) {
  if (corners.size() < 3) return;
  const std::vector<Edge> edges = FindEdges(corners);
  const std::vector<Vertex> inner = MoveEdges(edges, 0, -kFade);
  for (size_t i = 2; i < inner.size(); ++i) {
    shape.insert(shape.end(), {{inner[0]}, {inner[i - 1]}, {inner[i]}});
  }
  AddFades(edges, 0, inner, MoveEdges(edges, 0, kFade), shape);
}

void LineShape(Vertex from, Vertex to, int width, Shape& shape) {
  const Vertex along = Direction(from, to) * 0.5f;
  const Vertex across = Vertex{-along.y, along.x} * static_cast<float>(width);
  const Vertex shift = ShiftOf(width);
  const Vertex aside{std::abs(along.y) * 2 * shift.x, std::abs(along.x) * 2 * shift.y};
  const Vertex start = from + aside + along * -1;
  const Vertex end = to + aside + along;
  const Vertex corners[] = {start + across, end + across, end + across * -1, start + across * -1};
  FillShape(corners, shape);
}

void OutlineShape(std::span<const Vertex> corners, int width, Shape& shape) {
  if (corners.size() < 3) return;
  std::vector<Edge> edges = FindEdges(corners);
  for (Edge& edge : edges) {
    edge.from = edge.from + ShiftOf(width);
    edge.to = edge.to + ShiftOf(width);
  }
  const float half = static_cast<float>(width) * 0.5f;
  const std::vector<Vertex> outer = MoveEdges(edges, half, -kFade);
  const std::vector<Vertex> inner = MoveEdges(edges, -half, kFade);
  for (size_t i = 0; i < edges.size(); ++i) AddBand(outer, inner, false, i, shape);
  AddFades(edges, half, outer, MoveEdges(edges, half, kFade), shape);
  AddFades(edges, -half, inner, MoveEdges(edges, -half, -kFade), shape);
}

}  // namespace quorli
