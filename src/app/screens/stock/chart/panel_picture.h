#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/stock/chart/chart_viewport.h"
#include "kit/graphics/font.h"
#include "kit/graphics/render_device.h"

namespace quorli {

// Keeps all drawing inside a rectangle of the window while it exists.
class ClipScope {
 public:
  explicit ClipScope(const Rect& area);
  ~ClipScope();
  ClipScope(const ClipScope&) = delete;

 private:
  const Rect outer_;
};

// The triangles and labels of a panel, which are worked out once and drawn many times.
class PanelPicture {
 public:
  // Draws the picture. `paint` fills it after Clear, and when the panel's place or the rows in view
  // have changed.
  void Draw(const Rect& area, const ChartViewport& viewport, const KW_Font& font,
            const std::function<void()>& paint);
  void Clear();

  // What is added from now on is cut off outside the rectangle.
  void SetClip(const std::optional<Rect>& clip);
  // The vertices come in rows of that length. Each row is joined to the next.
  void AddRibbon(std::span<const ColoredVertex> vertices, size_t row_length);
  void AddTriangles(std::span<const ColoredVertex> vertices);
  void AddBar(const Rect& bar, const Color& color);
  void AddLabel(Point center, std::string_view label, const Color& color);

 private:
  // The triangles from `first_vertex` to the next layer's, and a label on them.
  struct Layer {
    std::optional<Rect> clip = {};
    size_t first_vertex = 0;
    std::string label = {};
    Point center = {};
    Color color = {};
  };

  std::vector<Layer> layers_;
  std::vector<ColoredVertex> triangles_;
  Rect area_;
  ChartViewport viewport_;
};

}  // namespace quorli
