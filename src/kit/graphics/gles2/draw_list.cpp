/*
 * Collects the triangles of a frame into few batches and finds out where a frame differs from an
 * earlier one. Add clips the triangles and lets FindBatch choose a batch that they can join
 * without changing what covers what. After painting, Finish lets the textures go but leaves ids
 * and vertices, from which Repeats compares whole frames and FindChanges compares them tile by
 * tile. Reset empties the list yet keeps its batches in memory, so fields of a reused batch hold
 * old values until they are set again.
 */
#include "kit/graphics/gles2/draw_list.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <functional>
#include <string_view>

namespace quorli {
namespace {

// Looking further back costs more than another draw call.
constexpr size_t kBatchesToSearch = 64;
// A frame is compared with the last one in squares of this side.
constexpr int kTileSide = 64;

struct Bounds {
  float left, top, right, bottom;
};

// Needs at least one vertex, because the first one is the starting value.
Bounds FindBounds(std::span<const DrawVertex> vertices) {
  Bounds bounds{vertices[0].x, vertices[0].y, vertices[0].x, vertices[0].y};
  for (const DrawVertex& vertex : vertices.subspan(1)) {
    bounds.left = std::min(bounds.left, vertex.x);
    bounds.top = std::min(bounds.top, vertex.y);
    bounds.right = std::max(bounds.right, vertex.x);
    bounds.bottom = std::max(bounds.bottom, vertex.y);
  }
  return bounds;
}

// For positions in the window, which are never negative.
int RoundDown(float value) { return static_cast<int>(value); }
// The cast cuts off the fraction, so 3.2 becomes 3 and then 4, while 3.0 stays 3.
int RoundUp(float value) {
  const int whole = static_cast<int>(value);
  return static_cast<float>(whole) < value ? whole + 1 : whole;
}

// Right and bottom are exclusive: rectangles that merely share an edge do not overlap.
bool Overlap(const Rect& a, const Rect& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

bool Contains(const Rect& outer, const Rect& inner) {
  return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
         outer.bottom >= inner.bottom;
}

// Treats the four bytes alike, so their order does not matter. The 0.5 rounds to the nearest
// value: from 0 to 255 at t = 0.25 gives 64.25, which is stored as 64.
PackedColor MixColors(PackedColor a, PackedColor b, float t) {
  PackedColor mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const float from = static_cast<float>(a >> shift & 0xFF);
    const float to = static_cast<float>(b >> shift & 0xFF);
    mixed |= static_cast<PackedColor>(from + (to - from) * t + 0.5f) << shift;
  }
  return mixed;
}

DrawVertex Mix(const DrawVertex& a, const DrawVertex& b, float t) {
  const auto mix = [t](float from, float to) { return from + (to - from) * t; };
  return {mix(a.x, b.x),
          mix(a.y, b.y),
          mix(a.u, b.u),
          mix(a.v, b.v),
          mix(a.mask_u, b.mask_u),
          mix(a.mask_v, b.mask_v),
          MixColors(a.color, b.color, t)};
}

// A triangle that loses its corners at four edges has at most seven.
struct Polygon {
  DrawVertex corners[7];
  int count = 0;

  void Add(const DrawVertex& corner) { corners[count++] = corner; }
};

// Keeps the side of the limit where sign * coordinate is the smaller one.
Polygon CutAt(const Polygon& polygon, float DrawVertex::* coordinate, float limit, float sign) {
  Polygon kept;
  for (int i = 0; i < polygon.count; ++i) {
    const DrawVertex& a = polygon.corners[i];
    const DrawVertex& b = polygon.corners[(i + 1) % polygon.count];
    const float a_inside = sign * (limit - a.*coordinate);
    const float b_inside = sign * (limit - b.*coordinate);
    if (a_inside >= 0) kept.Add(a);
    // Both comparisons are strict: a corner exactly on the limit is kept as it is and must not
    // appear a second time as a cut.
    if ((a_inside > 0 && b_inside < 0) || (a_inside < 0 && b_inside > 0)) {
      // Always from the inner to the outer end, so that neighbours meet in the very same point.
      DrawVertex cut = a_inside > 0 ? Mix(a, b, a_inside / (a_inside - b_inside))
                                    : Mix(b, a, b_inside / (b_inside - a_inside));
      // Removes the rounding error of the mix, so the point lies exactly on the edge of the clip.
      cut.*coordinate = limit;
      kept.Add(cut);
    }
  }
  return kept;
}

bool IsInside(const Bounds& bounds, const Bounds& limits) {
  return bounds.left >= limits.left && bounds.right <= limits.right && bounds.top >= limits.top &&
         bounds.bottom <= limits.bottom;
}

// Cuts only where the triangle's own bounds say that it is needed.
void CutTriangle(std::span<const DrawVertex> corners, const Bounds& limits,
                 std::vector<DrawVertex>& result) {
  const Bounds bounds = FindBounds(corners);
  if (IsInside(bounds, limits)) {
    result.insert(result.end(), corners.begin(), corners.end());
    return;
  }
  Polygon polygon{{corners[0], corners[1], corners[2]}, 3};
  if (bounds.left < limits.left) polygon = CutAt(polygon, &DrawVertex::x, limits.left, -1);
  if (bounds.right > limits.right) polygon = CutAt(polygon, &DrawVertex::x, limits.right, 1);
  if (bounds.top < limits.top) polygon = CutAt(polygon, &DrawVertex::y, limits.top, -1);
  if (bounds.bottom > limits.bottom) polygon = CutAt(polygon, &DrawVertex::y, limits.bottom, 1);
  // The cut polygon is still convex, so a fan from its first corner fills it: four corners give 0
  // 1 2 and 0 2 3. With fewer than three corners nothing is added.
  for (int i = 2; i < polygon.count; ++i) {
    result.insert(result.end(), {polygon.corners[0], polygon.corners[i - 1], polygon.corners[i]});
  }
}

size_t Hash(std::span<const std::byte> bytes) {
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

uint64_t IdOf(const std::shared_ptr<GLTexture>& texture) { return texture ? texture->id : 0; }

}  // namespace

// Batches of kept triangles take in nothing, as their vertices are shared and constant. The last
// step runs only when the textures differ, so at least one of them exists and the pointers that it
// follows are not null.
bool DrawList::Batch::Accepts(const DrawSource& other) const {
  if (kept || other.mask != source.mask || other.ignores_alpha != source.ignores_alpha)
    return false;
  if (other.texture == source.texture) return true;
  // Plain shapes are drawn with the white in the corner of any page of texts.
  return (!other.texture && source.texture->has_white_corner) ||
         (!source.texture && other.texture->has_white_corner);
}

// The bounds are a quick first test. They may enclose much empty space between distant shapes, so
// only the single areas decide.
bool DrawList::Batch::Touches(const Rect& area) const {
  return Overlap(bounds_, area) &&
         std::any_of(areas_.begin(), areas_.end(),
                     [&area](const Rect& drawn) { return Overlap(drawn, area); });
}

// Selects whole triangles by their bounds and does not cut them, so the result can reach beyond
// the area. The painter's scissor rectangle trims the rest.
void DrawList::Batch::CopyTriangles(const Rect& area, std::vector<DrawVertex>& result) const {
  if (!Overlap(bounds_, area)) return;
  if (Contains(area, bounds_)) {
    result.insert(result.end(), GetVertices().begin(), GetVertices().end());
    return;
  }
  const auto left = static_cast<float>(area.left), top = static_cast<float>(area.top),
             right = static_cast<float>(area.right), bottom = static_cast<float>(area.bottom);
  for (size_t i = 0; i < GetVertices().size(); i += 3) {
    const auto corners = std::span(GetVertices()).subspan(i, 3);
    const Bounds bounds = FindBounds(corners);
    if (bounds.left < right && bounds.right > left && bounds.top < bottom && bounds.bottom > top)
      result.insert(result.end(), corners.begin(), corners.end());
  }
}

void DrawList::Clear(PackedColor color) {
  Reset();
  clear_color_ = color;
}

// Expects three vertices for each triangle, since a group that fits into the clip is copied as it
// is. The batch is chosen for the visible area of the whole group, not for each triangle.
void DrawList::Add(const DrawSource& source, std::span<const DrawVertex> triangles,
                   const Rect& clip) {
  if (triangles.size() < 3 || clip.IsEmpty()) return;
  const Bounds bounds = FindBounds(triangles);
  const Bounds limits{static_cast<float>(clip.left), static_cast<float>(clip.top),
                      static_cast<float>(clip.right), static_cast<float>(clip.bottom)};
  const bool visible = bounds.left < limits.right && bounds.right > limits.left &&
                       bounds.top < limits.bottom && bounds.bottom > limits.top;
  if (!visible) return;

  const Rect area{RoundDown(std::max(bounds.left, limits.left)),
                  RoundDown(std::max(bounds.top, limits.top)),
                  RoundUp(std::min(bounds.right, limits.right)),
                  RoundUp(std::min(bounds.bottom, limits.bottom))};
  // The reference points into batches_ and holds only until another batch is added. The batch may
  // also stay empty, when the bounds reach into the clip but no triangle does.
  std::vector<DrawVertex>& vertices = FindBatch(source, area).vertices;
  if (IsInside(bounds, limits)) {
    vertices.insert(vertices.end(), triangles.begin(), triangles.end());
    return;
  }
  for (size_t i = 0; i + 2 < triangles.size(); i += 3)
    CutTriangle(triangles.subspan(i, 3), limits, vertices);
}

std::shared_ptr<const KeptTriangles> DrawList::Keep(std::span<const DrawVertex> triangles,
                                                    const Rect& clip) {
  // A temporary list does the clipping. One Add makes at most one batch, so the first holds
  // everything; if nothing is visible, the result is empty but not null.
  DrawList list;
  list.Add({}, triangles, clip);
  auto kept = std::make_shared<KeptTriangles>();
  if (list.count_ > 0) *kept = {std::move(list.batches_[0].vertices), list.batches_[0].bounds_};
  return kept;
}

void DrawList::Add(std::shared_ptr<const KeptTriangles> kept) {
  Batch& batch = AddBatch(kept->area);
  batch.areas_.push_back(kept->area);
  // A reused batch still carries the ids of an earlier frame, which would spoil the comparisons.
  batch.texture_id_ = batch.mask_id_ = 0;
  batch.kept = std::move(kept);
}

// Takes the next batch left over from earlier frames, with the memory of its vectors, before it
// adds a new one. Growing batches_ moves the batches, so older references become invalid.
DrawList::Batch& DrawList::AddBatch(const Rect& area) {
  if (count_ == batches_.size()) batches_.emplace_back();
  Batch& batch = batches_[count_++];
  batch.bounds_ = area;
  return batch;
}

// Goes back from the newest batch. Joining an earlier one means being drawn before all batches
// after it, so the search ends at the first that does not fit and overlaps the area. With 100
// batches it looks at the indices 99 down to 36.
DrawList::Batch& DrawList::FindBatch(const DrawSource& source, const Rect& area) {
  Batch* found = nullptr;
  const size_t oldest = count_ > kBatchesToSearch ? count_ - kBatchesToSearch : 0;
  for (size_t i = count_; i > oldest && !found; --i) {
    Batch& batch = batches_[i - 1];
    // Asked before Touches, because overlapping the batch that is joined does no harm: new
    // triangles go to its end and are still drawn over its older ones.
    if (batch.Accepts(source)) {
      found = &batch;
    } else if (batch.Touches(area)) {
      break;
    }
  }
  if (!found) {
    found = &AddBatch(area);
    found->source = source;
  }
  // A batch of plain shapes takes on the texture of the first textured group that joins it.
  if (!found->source.texture) found->source.texture = source.texture;
  found->texture_id_ = IdOf(found->source.texture);
  found->mask_id_ = IdOf(found->source.mask);
  // What is drawn pixel by pixel looks the same with the smoother sampling of its neighbours.
  found->source.sampling = std::max(found->source.sampling, source.sampling);
  // Looks only at the last area, which is cheap and keeps the list short when details are drawn
  // inside a shape just added.
  if (found->areas_.empty() || !Contains(found->areas_.back(), area)) {
    found->areas_.push_back(area);
  }
  Rect& bounds = found->bounds_;
  bounds = {std::min(bounds.left, area.left), std::min(bounds.top, area.top),
            std::max(bounds.right, area.right), std::max(bounds.bottom, area.bottom)};
  return *found;
}

void DrawList::Finish() {
  for (size_t i = 0; i < count_; ++i) {
    batches_[i].source.texture = nullptr;
    batches_[i].source.mask = nullptr;
  }
}

// Kept triangles are compared by pointer alone. They are constant, and the finished list still
// owns its share, so the same address means the same triangles.
bool DrawList::Repeats(const DrawList& finished) const {
  const auto same = [](const Batch& now, const Batch& before) {
    return now.texture_id_ == before.texture_id_ && now.mask_id_ == before.mask_id_ &&
           now.source.sampling == before.source.sampling &&
           now.source.ignores_alpha == before.source.ignores_alpha && now.kept == before.kept &&
           now.vertices.size() == before.vertices.size() &&
           (now.vertices.empty() ||  // kept ones
            std::memcmp(now.vertices.data(), before.vertices.data(),
                        now.vertices.size() * sizeof(DrawVertex)) == 0);
  };
  return clear_color_ == finished.clear_color_ &&
         std::equal(batches().begin(), batches().end(), finished.batches().begin(),
                    finished.batches().end(), same);
}

// For each tile of the window, a number that stands for all that is drawn there, in its order.
std::vector<size_t> DrawList::HashTiles(Size tiles) const {
  constexpr size_t kFactor = 0x9E3779B97F4A7C15u;
  std::vector<size_t> hashes(static_cast<size_t>(tiles.width) * tiles.height,
                             clear_color_.value_or(0));
  for (const Batch& batch : batches()) {
    const uint64_t source[] = {batch.texture_id_, batch.mask_id_,
                               static_cast<uint64_t>(batch.source.sampling),
                               batch.source.ignores_alpha};
    const size_t source_hash = Hash(std::as_bytes(std::span(source)));
    for (size_t i = 0; i < batch.GetVertices().size(); i += 3) {
      const auto corners = std::span(batch.GetVertices()).subspan(i, 3);
      const size_t triangle_hash = source_hash ^ Hash(std::as_bytes(corners));
      const Bounds bounds = FindBounds(corners);
      // A triangle counts for each tile that its bounds reach: from 60 to 130 it marks the rows 0,
      // 1 and 2, since 2 * 64 is below 130 and 3 * 64 is not.
      for (int y = RoundDown(bounds.top) / kTileSide; y * kTileSide < bounds.bottom; ++y) {
        for (int x = RoundDown(bounds.left) / kTileSide; x * kTileSide < bounds.right; ++x) {
          size_t& hash = hashes[static_cast<size_t>(y) * tiles.width + x];
          // Multiplying after each step makes the order count, so two triangles that swap places
          // give another number.
          hash = (hash ^ triangle_hash) * kFactor;
        }
      }
    }
  }
  return hashes;
}

// Returns at most one rectangle for each row of tiles, from its first to its last changed tile. If
// tiles 2 and 5 differ, the row spans 128 to 384 pixels, including the unchanged tiles between.
// Whole tiles are returned, so a rectangle can reach past the window: a width of 1000 gives 16
// tiles, or 1024 pixels.
std::vector<Rect> DrawList::FindChanges(const DrawList& finished, Size window) const {
  const Size tiles{(window.width + kTileSide - 1) / kTileSide,
                   (window.height + kTileSide - 1) / kTileSide};
  const std::vector<size_t> now = HashTiles(tiles), before = finished.HashTiles(tiles);
  std::vector<Rect> changes;
  for (int y = 0; y < tiles.height; ++y) {
    // Left is beyond right at first, so the row counts as empty until a tile differs.
    Rect row{tiles.width, y, 0, y + 1};
    for (int x = 0; x < tiles.width; ++x) {
      const size_t tile = static_cast<size_t>(y) * tiles.width + x;
      if (now[tile] != before[tile]) row = {std::min(row.left, x), y, x + 1, y + 1};
    }
    if (row.IsEmpty()) continue;
    const Rect area{row.left * kTileSide, row.top * kTileSide, row.right * kTileSide,
                    row.bottom * kTileSide};
    Rect* const above = changes.empty() ? nullptr : &changes.back();
    // Extends the rectangle above if it has the same sides and ends where this row begins.
    if (above && *above == Rect{area.left, above->top, area.right, area.top}) {
      above->bottom = area.bottom;
    } else {
      changes.push_back(area);
    }
  }
  return changes;
}

void DrawList::Reset() {
  for (size_t i = 0; i < count_; ++i) {
    batches_[i].source = {};
    batches_[i].kept = nullptr;
    // Clearing keeps the capacity, so the next frame can fill the batch without asking for memory
    // again.
    batches_[i].vertices.clear();
    batches_[i].areas_.clear();
  }
  count_ = 0;
  clear_color_.reset();
}

}  // namespace quorli
