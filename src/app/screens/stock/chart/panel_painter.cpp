/*
 * Converts values and horizontal positions to window pixels and adds the resulting bars, ribbons
 * and labels to a PanelPicture, which draws them later. Heights go through the value scale, and
 * each label is measured first so that its box can be placed. A line is thinned out, given joints
 * with normals and then widened into a ribbon with soft edges. The boxes of time labels are
 * remembered, so the order in which those labels are added decides which of them appear.
 */
#include "app/screens/stock/chart/panel_painter.h"

#include <algorithm>
#include <cmath>

#include "kit/ui/look.h"

namespace quorli {
namespace {

// Gives the unit vector at a right angle to the segment: from (0, 0) to (3, 4) it is (-0.8, 0.6).
// The smallest length keeps two equal points from dividing by zero; their normal is zero.
Vertex GetNormal(Vertex from, Vertex to) {
  const float dx = to.x - from.x, dy = to.y - from.y;
  const float length = std::max(std::sqrt(dx * dx + dy * dy), 0.001f);
  return {-dy / length, dx / length};
}

// Leaves out the points that a straight line passes within a third of a pixel. They are ordered
// from left to right.
std::vector<Vertex> Simplify(std::span<const Vertex> points) {
  constexpr float kTolerance = 0.33f, kLargestSlope = 1e9;
  std::vector<Vertex> kept{points[0]};
  float lowest = -kLargestSlope, highest = kLargestSlope;  // those that pass all points since then
  for (size_t i = 1; i < points.size(); ++i) {
    const auto get_slope = [&](float shift) {
      const Vertex last = kept.back();
      // Points may share an x, so the distance has a lower limit that keeps the slope finite.
      return (points[i].y + shift - last.y) / std::max(points[i].x - last.x, 0.001f);
    };
    // A slope outside the range would miss a skipped point by more than the tolerance, so the
    // point before this one is kept and the range starts again. From (0, 0), the point (1, 0)
    // allows slopes of -0.33 to 0.33; (2, 1) needs 0.5, so (1, 0) is kept.
    if (const float slope = get_slope(0); slope < lowest || slope > highest) {
      kept.push_back(points[i - 1]);
      lowest = -kLargestSlope;
      highest = kLargestSlope;
    }
    // If a point was just kept, these slopes already start from it, since get_slope reads the end
    // of `kept`.
    lowest = std::max(lowest, get_slope(-kTolerance));
    highest = std::min(highest, get_slope(kTolerance));
  }
  // The end of the line is kept in any case, so at least two points come back, which GetJoints
  // needs for its first normal.
  kept.push_back(points.back());
  return kept;
}

// A point of the line and the direction in which the ribbon's edges are moved away from it. At a
// gentle turn the normal is a little longer than 1.
struct Joint {
  Vertex point;
  Vertex normal;
};

// A sharp turn has a joint for each of its two segments, so that the line keeps its width there.
std::vector<Joint> GetJoints(std::span<const Vertex> points) {
  constexpr float kGentleTurn = 0.7f;  // a cosine
  Vertex out = GetNormal(points[0], points[1]);
  std::vector<Joint> joints{{points[0], out}};
  for (size_t i = 1; i < points.size(); ++i) {
    const Vertex in = out;
    // The last point has no segment after it and keeps the normal of the one before.
    if (i + 1 < points.size()) out = GetNormal(points[i], points[i + 1]);
    const float cosine = in.x * out.x + in.y * out.y;
    if (cosine > kGentleTurn) {
      // Dividing by 1 + cosine makes the shared normal reach exactly 1 along both segments'
      // normals, so the width stays the same through the turn. With a cosine of 0.8 its length is
      // about 1.05. It would grow without limit as a turn gets sharper, hence the two joints
      // below.
      joints.push_back({points[i], {(in.x + out.x) / (1 + cosine), (in.y + out.y) / (1 + cosine)}});
    } else {
      joints.insert(joints.end(), {{points[i], in}, {points[i], out}});
    }
  }
  return joints;
}

}  // namespace

int ScaleLength(int design_pixels) {
  // Rounds to the nearest pixel: 6 at a scale of 1.25 is 7.5 and becomes 8.
  const float pixels = static_cast<float>(design_pixels) * GetRenderDevice()->GetTextScale();
  return std::max(static_cast<int>(pixels + 0.5f), 1);
}

PanelPainter::PanelPainter(PanelPicture& picture, const Rect& area, const ValueScale& scale,
                           const KW_Font& font)
    : picture_(picture), area_(area), scale_(scale) {
  canvas_.font = font;
}

float PanelPainter::GetY(float value) const {
  // What lies far outside must still fit into an integer.
  const float depth = std::clamp(scale_.GetDepth(value), -100.0f, 100.0f);
  // A depth of 0 is the top edge of the area and 1 the bottom edge.
  return static_cast<float>(area_.top) + depth * static_cast<float>(area_.height());
}

// Rounds down also left of the area, where a plain cast would round towards it: -0.4 belongs to
// column -1, not 0.
int PanelPainter::GetColumn(float x) const { return area_.left + static_cast<int>(std::floor(x)); }

int PanelPainter::GetRow(float value) const { return static_cast<int>(std::lround(GetY(value))); }

// --- Labels ---

Rect PanelPainter::Measure(std::string_view label) const {
  const Size text = canvas_.TextExtent(label);
  return Rect::At(0, 0, text.width + 2 * ScaleLength(6), text.height);
}

// Expects a box at the origin, as Measure returns it. In an area from 100 to 300, a box 40 wide
// around column 295 would start at 275 and is moved to 260. The left limit is applied last, so a
// label wider than the area starts at its left edge.
Rect PanelPainter::CenterInside(const Rect& box, float x) const {
  const int left = std::min(GetColumn(x) - box.width() / 2, area_.right - box.width());
  return box.MovedBy(std::max(left, area_.left), 0);
}

Rect PanelPainter::PlaceInGutter(float value, std::string_view label) const {
  const Rect box = Measure(label);
  return box.MovedBy(area_.right + ScaleLength(2), GetRow(value) - box.height() / 2);
}

void PanelPainter::DrawLabel(const Rect& box, std::string_view label, const Color& color,
                             const Color& plate) const {
  // The plate must be added first, because AddLabel closes the layer and draws its text over the
  // triangles in it.
  if (plate.a > 0) picture_.AddBar(box, plate);
  picture_.AddLabel({(box.left + box.right) / 2, (box.top + box.bottom) / 2}, label, color);
}

void PanelPainter::DrawGridLine(float value, std::string_view label) const {
  DrawGridLine(value, label, look::kFlat, look::kClear);
}

void PanelPainter::DrawGridLine(float value, std::string_view label, const Color& color,
                                const Color& plate) const {
  picture_.AddBar(Rect::At(area_.left, GetRow(value), area_.width(), 1), look::kLine);
  DrawLabel(PlaceInGutter(value, label), label, color, plate);
}

void PanelPainter::DrawTimeLine(float x) const {
  picture_.AddBar(Rect::At(GetColumn(x), area_.top, 1, area_.height()), look::kLine);
}

void PanelPainter::DrawTimeLabel(float x, std::string_view label) {
  const Rect box = CenterInside(Measure(label), x).MovedBy(0, area_.bottom + ScaleLength(4));
  const auto touches = [&](const Rect& other) {
    return box.left < other.right && other.left < box.right;
  };
  // Only the horizontal extent matters, since these labels share one row. Boxes of 0 to 40 and 40
  // to 80 may both stay. A skipped label is not remembered and so blocks no later one.
  if (std::ranges::any_of(time_labels_, touches)) return;
  time_labels_.push_back(box);
  DrawLabel(box, label, look::kFlat, look::kClear);
}

void PanelPainter::DrawInnerLabel(float value, std::string_view label, const Color& color) const {
  const Rect box = Measure(label);
  // Keeps the label inside the area; if the area is too low for it, the upper limit wins.
  const int top = std::max(std::min(GetRow(value), area_.bottom - box.height()), area_.top + 1);
  DrawLabel(box.MovedBy(area_.left, top), label, color, look::kCard.WithAlpha(0.8f));
}

void PanelPainter::DrawMark(Extreme extreme, float x, float value, std::string_view label) const {
  const bool is_high = extreme == Extreme::kHigh;
  const Rect box = CenterInside(Measure(label), x);
  const int top = is_high ? GetRow(value) - box.height() - 2 : GetRow(value) + 2;
  const Rect place =
      box.MovedBy(0, std::max(std::min(top, area_.bottom - box.height()), area_.top));
  // The frame is a full box in the mark's colour, of which the smaller plate leaves one pixel
  // visible all around.
  picture_.AddBar(place, is_high ? look::kUp : look::kDown);
  DrawLabel(place.Inset(1), label, look::kInk, look::kCard);
}

// --- Lines and bars ---

// Solid in the middle, and on either side it fades out within a pixel.
void PanelPainter::DrawLine(std::span<const Vertex> points, const Color& color) const {
  if (points.size() < 2) return;
  // Half the width of the solid part: 0.5 at a text scale of 1, so one solid pixel, and 1.5 at a
  // scale of 2, so three.
  const float core = std::max(GetRenderDevice()->GetTextScale() - 0.5f, 0.1f);
  const float offsets[] = {-core - 1, -core, core, core + 1};
  const PackedColor solid = PackColor(color), clear = PackColor(color.WithAlpha(0));
  const PackedColor colors[] = {clear, solid, solid, clear};
  std::vector<ColoredVertex> ribbon;
  for (const auto& [point, normal] : GetJoints(Simplify(points))) {
    for (size_t edge = 0; edge < std::size(offsets); ++edge) {
      ribbon.push_back(
          {{point.x + normal.x * offsets[edge], point.y + normal.y * offsets[edge]}, colors[edge]});
    }
  }
  // Each joint gave four vertices, one for each offset, and that is the row length.
  picture_.AddRibbon(ribbon, std::size(offsets));
}

void PanelPainter::DrawBar(float x, int width, float from, float to, const Color& color) const {
  // The ends may come in either order. Equal ones, as in a candle that closes where it opened,
  // still give a bar one pixel high.
  const int top = GetRow(std::max(from, to)), bottom = GetRow(std::min(from, to));
  picture_.AddBar(Rect::At(GetColumn(x) - width / 2, top, width, std::max(bottom - top, 1)), color);
}

// --- The cross-hair ---

void PanelPainter::DrawCrossColumn(float x) const {
  picture_.AddBar(Rect::At(GetColumn(x), area_.top, 1, area_.height()), look::kFlat);
}

void PanelPainter::DrawTimeTag(float x, std::string_view label) const {
  // Takes no part in the overlap check of DrawTimeLabel: the tag is neither skipped nor
  // remembered.
  const Rect box = CenterInside(Measure(label), x).MovedBy(0, area_.bottom + ScaleLength(4));
  DrawLabel(box, label, look::kWhite, look::kDeep);
}

void PanelPainter::DrawCrossRow(float value, std::string_view label) const {
  picture_.AddBar(Rect::At(area_.left, GetRow(value), area_.width(), 1), look::kFlat);
  DrawLabel(PlaceInGutter(value, label), label, look::kWhite, look::kDeep);
}

}  // namespace quorli
