/*
 * Records the triangles and labels of a panel and replays them on each Draw until the picture is
 * cleared. All triangles lie in one list, which the layers divide into consecutive runs, each with
 * its own clip rectangle and one label on top. Adding a label ends a layer and opens the next, so
 * things appear in the order in which they were added.
 */
#include "app/screens/stock/chart/panel_picture.h"

#include "kit/graphics/canvas.h"

namespace quorli {

// The new rectangle is cut to the current one, so a nested scope can only narrow it. Scopes must
// end in reverse order, as each restores what it found.
ClipScope::ClipScope(const Rect& area) : outer_(GetRenderDevice()->GetClipRect()) {
  Rect inner = area.Intersect(outer_);
  if (inner.IsEmpty()) inner = {};
  GetRenderDevice()->SetClipRect(&inner);
}

ClipScope::~ClipScope() { GetRenderDevice()->SetClipRect(&outer_); }

void PanelPicture::Draw(const Rect& area, const ChartViewport& viewport, const KW_Font& font,
                        const std::function<void()>& paint) {
  // Only the place and the viewport are compared. After a change of the rows' data or the font,
  // the caller has to call Clear.
  if (area != area_ || viewport != viewport_) Clear();
  area_ = area;
  viewport_ = viewport;
  if (layers_.empty()) {
    // AddLabel needs an open layer. This first one also marks the picture as filled, even if
    // `paint` adds nothing.
    SetClip(std::nullopt);
    paint();
  }

  Canvas canvas;
  canvas.font = font;
  canvas.font.align = HorizontalAlign::kCenter;
  canvas.font.vertical_align = VerticalAlign::kMiddle;
  for (size_t i = 0; i < layers_.size(); ++i) {
    const Layer& layer = layers_[i];
    // A layer ends where the next begins: starts of 0, 6 and 18 among 18 vertices give runs of 6,
    // 12 and 0.
    const size_t end = i + 1 < layers_.size() ? layers_[i + 1].first_vertex : triangles_.size();
    const ClipScope clip(layer.clip.value_or(GetRenderDevice()->GetClipRect()));
    GetRenderDevice()->DrawColoredVertices(
        std::span(triangles_).subspan(layer.first_vertex, end - layer.first_vertex),
        Primitive::kTriangles);
    canvas.font.color = layer.color;
    canvas.MoveTo(layer.center.x, layer.center.y);
    canvas.TextOut(layer.label);
  }
}

void PanelPicture::Clear() {
  layers_.clear();
  triangles_.clear();
}

void PanelPicture::SetClip(const std::optional<Rect>& clip) {
  layers_.push_back({.clip = clip, .first_vertex = triangles_.size()});
}

void PanelPicture::AddRibbon(std::span<const ColoredVertex> vertices, size_t row_length) {
  // Vertex i is the last corner of a cell, together with its left neighbour and the two above
  // them. The first vertex of a row has no left neighbour and is skipped. Four vertices in rows of
  // 2 give one cell, so two triangles.
  for (size_t i = row_length + 1; i < vertices.size(); ++i) {
    if (i % row_length == 0) continue;
    const auto &a = vertices[i - row_length - 1], &b = vertices[i - row_length],
               &c = vertices[i - 1], &d = vertices[i];
    triangles_.insert(triangles_.end(), {a, b, c, c, b, d});
  }
}

void PanelPicture::AddTriangles(std::span<const ColoredVertex> vertices) {
  triangles_.insert(triangles_.end(), vertices.begin(), vertices.end());
}

void PanelPicture::AddBar(const Rect& bar, const Color& color) {
  const auto left = static_cast<float>(bar.left), top = static_cast<float>(bar.top),
             right = static_cast<float>(bar.right), bottom = static_cast<float>(bar.bottom);
  const PackedColor packed = PackColor(color);
  AddRibbon({{{{left, top}, packed},
              {{right, top}, packed},
              {{left, bottom}, packed},
              {{right, bottom}, packed}}},
            2);
}

void PanelPicture::AddLabel(Point center, std::string_view label, const Color& color) {
  Layer& layer = layers_.back();
  layer.label = label;
  layer.center = center;
  layer.color = color;
  // What follows goes over this label, under the same clip. `layer` must not be used afterwards,
  // since the vector may have moved its elements.
  SetClip(layer.clip);
}

}  // namespace quorli
