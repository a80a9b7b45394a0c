#include "app/screens/stock/chart/panel_painter.h"

#include <algorithm>
#include <cmath>

#include "kit/ui/look.h"

namespace quorli {
namespace {

void Fill(const Rect& rect, const Color& color) {
  RenderDevice& device = *GetRenderDevice();
  device.SetColor(PackColor(color));
  device.FillRect(rect.left, rect.top, rect.width(), rect.height());
}

Vertex GetNormal(Vertex from, Vertex to) {
  const float dx = to.x - from.x, dy = to.y - from.y;
  const float length = std::max(std::sqrt(dx * dx + dy * dy), 0.001f);
  return {-dy / length, dx / length};
}

struct Joint {
  Vertex point;
  Vertex normal;
};

// A sharp turn has a joint for each of its two segments, so that the line keeps its width there.
std::vector<Joint> GetJoints(std::span<const Vertex> points) {
  constexpr float kGentleTurn = 0.7f;  // a cosine
  std::vector<Joint> joints{{points[0], GetNormal(points[0], points[1])}};
  for (size_t i = 1; i < points.size(); ++i) {
    const Vertex in = GetNormal(points[i - 1], points[i]);
    const Vertex out = i + 1 < points.size() ? GetNormal(points[i], points[i + 1]) : in;
    const float cosine = in.x * out.x + in.y * out.y;
    if (cosine > kGentleTurn) {
      joints.push_back({points[i], {(in.x + out.x) / (1 + cosine), (in.y + out.y) / (1 + cosine)}});
    } else {
      joints.insert(joints.end(), {{points[i], in}, {points[i], out}});
    }
  }
  return joints;
}

}  // namespace

ClipScope::ClipScope(const Rect& area) : outer_(GetRenderDevice()->GetClipRect()) {
  Rect inner = area.Intersect(outer_);
  if (inner.IsEmpty()) inner = {};
  GetRenderDevice()->SetClipRect(&inner);
}

ClipScope::~ClipScope() { GetRenderDevice()->SetClipRect(&outer_); }

int ScaleLength(int design_pixels) {
  const float pixels = static_cast<float>(design_pixels) * GetRenderDevice()->GetTextScale();
  return std::max(static_cast<int>(pixels + 0.5f), 1);
}

PanelPainter::PanelPainter(const Rect& area, const ValueScale& scale, const KW_Font& font)
    : area_(area), scale_(scale) {
  canvas_.font = font;
  canvas_.font.align = HorizontalAlign::kCenter;
  canvas_.font.vertical_align = VerticalAlign::kMiddle;
}

float PanelPainter::GetY(float value) const {
  // What lies far outside must still fit into an integer.
  const float depth = std::clamp(scale_.GetDepth(value), -100.0f, 100.0f);
  return static_cast<float>(area_.top) + depth * static_cast<float>(area_.height());
}

int PanelPainter::GetColumn(float x) const { return area_.left + static_cast<int>(std::floor(x)); }

int PanelPainter::GetRow(float value) const { return static_cast<int>(std::lround(GetY(value))); }

// --- Labels ---

Rect PanelPainter::Measure(std::string_view label) const {
  const Size text = canvas_.TextExtent(label);
  return Rect::At(0, 0, text.width + 2 * ScaleLength(6), text.height);
}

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
  if (plate.a > 0) Fill(box, plate);
  canvas_.font.color = color;
  canvas_.MoveTo((box.left + box.right) / 2, (box.top + box.bottom) / 2);
  canvas_.TextOut(label);
}

void PanelPainter::DrawGridLine(float value, std::string_view label) const {
  DrawGridLine(value, label, look::kFlat, look::kClear);
}

void PanelPainter::DrawGridLine(float value, std::string_view label, const Color& color,
                                const Color& plate) const {
  Fill(Rect::At(area_.left, GetRow(value), area_.width(), 1), look::kLine);
  DrawLabel(PlaceInGutter(value, label), label, color, plate);
}

void PanelPainter::DrawTimeLine(float x) const {
  Fill(Rect::At(GetColumn(x), area_.top, 1, area_.height()), look::kLine);
}

void PanelPainter::DrawTimeLabel(float x, std::string_view label) {
  const Rect box = CenterInside(Measure(label), x).MovedBy(0, area_.bottom + ScaleLength(4));
  if (box.left < time_labels_end_) return;
  time_labels_end_ = box.right;
  DrawLabel(box, label, look::kFlat, look::kClear);
}

void PanelPainter::DrawInnerLabel(float value, std::string_view label, const Color& color) const {
  const Rect box = Measure(label);
  const int top = std::max(std::min(GetRow(value), area_.bottom - box.height()), area_.top + 1);
  DrawLabel(box.MovedBy(area_.left, top), label, color, look::kCard.WithAlpha(0.8f));
}

void PanelPainter::DrawMark(Extreme extreme, float x, float value, std::string_view label) const {
  const bool is_high = extreme == Extreme::kHigh;
  const Rect box = CenterInside(Measure(label), x);
  const int top = is_high ? GetRow(value) - box.height() - 2 : GetRow(value) + 2;
  const Rect place =
      box.MovedBy(0, std::max(std::min(top, area_.bottom - box.height()), area_.top));
  Fill(place, is_high ? look::kUp : look::kDown);
  DrawLabel(place.Inset(1), label, look::kInk, look::kCard);
}

// --- Lines and bars ---

// Three strips side by side: a solid one, and on either side one that fades out within a pixel.
void PanelPainter::DrawLine(std::span<const Vertex> points, const Color& color) const {
  if (points.size() < 2) return;
  const float core = std::max(GetRenderDevice()->GetTextScale() - 0.5f, 0.1f);
  const float offsets[] = {-core - 1, -core, core, core + 1};
  const PackedColor solid = PackColor(color), clear = PackColor(color.WithAlpha(0));
  const PackedColor colors[] = {clear, solid, solid, clear};
  const std::vector<Joint> joints = GetJoints(points);
  std::vector<ColoredVertex> strip(2 * joints.size());
  for (size_t first_edge = 0; first_edge < 3; ++first_edge) {
    for (size_t i = 0; i < strip.size(); ++i) {
      const size_t edge = first_edge + i % 2;
      const auto [point, normal] = joints[i / 2];
      strip[i] = {{point.x + normal.x * offsets[edge], point.y + normal.y * offsets[edge]},
                  colors[edge]};
    }
    GetRenderDevice()->DrawColoredVertices(strip, Primitive::kTriangleStrip);
  }
}

void PanelPainter::DrawBar(float x, int width, float from, float to, const Color& color) const {
  const int top = GetRow(std::max(from, to)), bottom = GetRow(std::min(from, to));
  Fill(Rect::At(GetColumn(x) - width / 2, top, width, std::max(bottom - top, 1)), color);
}

// --- The cross-hair ---

void PanelPainter::DrawCrossColumn(float x) const {
  Fill(Rect::At(GetColumn(x), area_.top, 1, area_.height()), look::kFlat);
}

void PanelPainter::DrawTimeTag(float x, std::string_view label) const {
  const Rect box = CenterInside(Measure(label), x).MovedBy(0, area_.bottom + ScaleLength(4));
  DrawLabel(box, label, look::kWhite, look::kDeep);
}

void PanelPainter::DrawCrossRow(float value, std::string_view label) const {
  Fill(Rect::At(area_.left, GetRow(value), area_.width(), 1), look::kFlat);
  DrawLabel(PlaceInGutter(value, label), label, look::kWhite, look::kDeep);
}

}  // namespace quorli
