/*
 * Keeps a terrain's heights as 16-bit samples and derives heights, normals, triangles and segment
 * hits from them. Lookups limit a place to the grid before they turn it into a sample or cell,
 * which is how places beyond the border get the border's values. Intersect clips the segment to
 * the ground, then walks from cell to cell and tests the two triangles of each.
 * ForEachTriangleUnder takes its triangles from the same method, so both work on one surface.
 */
#include "kit/engine/nature/height_field.h"

#include <cmath>
#include <cstring>

#include "kit/engine/nature/terrain_layer.h"

namespace quorli {
namespace {

// Unlike std::clamp, this turns NaN into 0.
float Limit(float value, float most) { return std::fmin(std::fmax(value, 0), most); }

// Edges count, generously: a segment must not slip through between two triangles.
std::optional<float> Crossing(const Triangle& triangle, Vector3 start, Vector3 end) {
  constexpr float kTolerance = 1e-3f;
  const Vector3 normal = Cross(triangle.b - triangle.a, triangle.c - triangle.a);
  const float approach = Dot(normal, end - start);
  if (approach == 0) return {};
  const float fraction = Dot(normal, triangle.a - start) / approach;
  if (!(fraction >= 0 && fraction <= 1)) return {};
  const Vector3 point = Lerp(start, end, fraction);
  const auto is_inside = [&](Vector3 from, Vector3 to) {
    // Seen from above, the cross product is the opposite corner's weight at the point times
    // normal.y. The tolerance thus scales with the triangle: a weight of -0.0005 still passes.
    // This needs a normal that points up.
    return Cross(to - from, point - from).y >= -kTolerance * normal.y;
  };
  if (!is_inside(triangle.a, triangle.b) || !is_inside(triangle.b, triangle.c) ||
      !is_inside(triangle.c, triangle.a)) {
    return {};
  }
  return fraction;
}

}  // namespace

HeightField::HeightField(int size_x, int size_z)
    : size_x_(size_x), size_z_(size_z), samples_(size_t{size_x + 1u} * (size_z + 1), 0x8000) {}

std::optional<HeightField> HeightField::Read(std::string_view dib, int size_x, int size_z) {
  if (std::min(size_x, size_z) < 1 || std::max(size_x, size_z) > kMaxSide) return {};
  const std::optional<DibFile> file = DibFile::Parse(dib);
  const size_t row_bytes = size_x * sizeof(uint16_t);
  if (!file || file->data.size() < row_bytes * size_z) return {};

  // The file lacks the last column and the last row, which repeat their neighbours.
  HeightField field(size_x, size_z);
  for (int z = 0; z <= size_z; ++z) {
    uint16_t* row = &field.samples_[field.IndexOf({0, z})];
    // With 2 x 2 samples in the file, the rows 1 2 and 3 4 become 1 2 2, 3 4 4 and 3 4 4.
    std::memcpy(row, &file->data[std::min(z, size_z - 1) * row_bytes], row_bytes);
    row[size_x] = row[size_x - 1];
  }
  return field;
}

Point HeightField::NearestSample(float x, float z) const {
  // Limited before the cast, which is undefined for a float that no int can hold. The added half
  // then rounds: with 4 cells, 0.4 gives 1.6 and so sample 2.
  return {static_cast<int>(Limit(x * longer_side(), size_x_) + 0.5f),
          static_cast<int>(Limit(z * longer_side(), size_z_) + 0.5f)};
}

Point HeightField::CellAt(float x, float z) const {
  // One less than for samples, so that with 4 cells a place of 1 falls into cell 3.
  return {static_cast<int>(Limit(x * longer_side(), size_x_ - 1)),
          static_cast<int>(Limit(z * longer_side(), size_z_ - 1))};
}

void HeightField::SetHeight(Point sample, float height) {
  samples_[IndexOf(sample)] = Limit(height, 1) * kFullHeight;
}

float HeightField::InterpolatedHeight(float x, float z) const {
  // Blends all four corners, so it can differ from the triangles that Intersect tests: with one
  // corner at 1 and the others at 0 the middle is 0.25, while a diagonal through the high corner
  // passes it at 0.5.
  const Point cell = CellAt(x, z);
  const float across = Limit(x * longer_side() - cell.x, 1);
  const auto along_row = [&](int row) {
    return Lerp(HeightOf({cell.x, row}), HeightOf({cell.x + 1, row}), across);
  };
  return Lerp(along_row(cell.y), along_row(cell.y + 1), Limit(z * longer_side() - cell.y, 1));
}

Vector3 HeightField::NormalOf(Point sample, Vector3 scale) const {
  const auto at = [&](int dx, int dz) -> int { return samples_[IndexOf(sample + Point{dx, dz})]; };
  const auto column = [&](int dx) { return at(dx, -1) + 2 * at(dx, 0) + at(dx, 1); };
  const auto row = [&](int dz) { return at(-1, dz) + 2 * at(0, dz) + at(1, dz); };
  const float unit = scale.y / kFullHeight;
  // A column's weights add up to 4 and the outer columns lie two cells apart, so x is 8 times the
  // fall per cell, and y is 8 cell widths to match. Ground that rises by 1 over cells of 10 gives
  // -8 and 80.
  return {(column(-1) - column(1)) * unit, 4 * (scale.x + scale.z), (row(-1) - row(1)) * unit};
}

// The diagonal alternates from row to row, as in the strip that is drawn.
std::array<Triangle, 2> HeightField::TrianglesOf(Point cell) const {
  const auto corner = [&](int dx, int dz) {
    const Point sample = cell + Point{dx, dz};
    const float side = longer_side();
    return Vector3{sample.x / side, HeightOf(sample), sample.y / side};
  };
  const Vector3 c0 = corner(0, 0), c1 = corner(0, 1), c2 = corner(1, 0), c3 = corner(1, 1);
  // Both splits wind their corners so that the normals point up, which Crossing relies on.
  if (cell.y % 2 == 0) return {{{c0, c1, c3}, {c0, c3, c2}}};
  return {{{c0, c1, c2}, {c1, c3, c2}}};
}

void HeightField::ForEachTriangleUnder(const BoundingBox& box,
                                       const std::function<void(const Triangle&)>& visit) const {
  // CellAt would move a box beside the ground to the border cells, so it is turned away here.
  // Height plays no part.
  if (!box.Overlaps({{0, -FLT_MAX, 0}, {extent_x(), FLT_MAX, extent_z()}})) return;
  const Point first = CellAt(box.min.x, box.min.z);
  const Point last = CellAt(box.max.x, box.max.z);
  for (int z = first.y; z <= last.y; ++z) {
    for (int x = first.x; x <= last.x; ++x) {
      for (const Triangle& triangle : TrianglesOf({x, z})) visit(triangle);
    }
  }
}

// Walks through exactly the cells that the segment passes over.
std::optional<HeightField::Hit> HeightField::Intersect(
    Vector3 start, Vector3 end, const std::function<bool(Vector3)>& is_solid) const {
  const auto part = ClipToGround(start, end, extent_x(), extent_z());
  if (!part) return {};
  const Vector3 entry = Lerp(start, end, part->first);
  const Vector3 exit = Lerp(start, end, part->second);
  const Vector3 direction = end - start;
  const Point last = CellAt(exit.x, exit.z);

  for (Point cell = CellAt(entry.x, entry.z);;) {
    std::optional<Hit> nearest;
    for (const Triangle& triangle : TrianglesOf(cell)) {
      const std::optional<float> fraction = Crossing(triangle, start, end);
      if (!fraction || (nearest && nearest->fraction <= *fraction)) continue;
      if (is_solid(Lerp(start, end, *fraction))) nearest = {*fraction, triangle};
    }
    // The cells come in the order of the segment, so the first one with a solid hit ends the walk.
    if (nearest || cell == last) return nearest;

    const auto leaves_at = [&](int index, int axis) {
      // The border ahead is the cell's far one when the direction is positive. In cell 1 of 4 that
      // is 0.5, which a start of 0.3 and a direction of 0.8 reach at 0.25.
      const float border = static_cast<float>(index + (direction[axis] > 0)) / longer_side();
      return (border - start[axis]) / direction[axis];
    };
    // An axis that has arrived isn't stepped again, so the walk can't miss the last cell, and
    // leaves_at is asked only while both axes still have to move.
    if (cell.y == last.y || (cell.x != last.x && leaves_at(cell.x, 0) < leaves_at(cell.y, 2))) {
      cell.x += last.x > cell.x ? 1 : -1;
    } else {
      cell.y += last.y > cell.y ? 1 : -1;
    }
  }
}

std::optional<std::pair<float, float>> ClipToGround(Vector3 start, Vector3 end, float width,
                                                    float depth) {
  if (!IsFinite(end - start)) return {};
  float first = 0;
  float last = 1;
  for (const auto& [axis, size] : {std::pair(0, width), std::pair(2, depth)}) {
    const float way = end[axis] - start[axis];
    if (way == 0) {
      if (start[axis] < 0 || start[axis] > size) return {};
      continue;
    }
    // Going from -1 to 3 across a width of 1, the segment enters at 0.25 and leaves at 0.5. What
    // remains is the overlap of both axes.
    const auto [enters, leaves] = std::minmax({-start[axis] / way, (size - start[axis]) / way});
    first = std::max(first, enters);
    last = std::min(last, leaves);
  }
  if (first > last) return {};
  return std::pair(first, last);
}

}  // namespace quorli
