#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "app/screens/stock/chart/panel_picture.h"
#include "app/stock/chart/scales.h"
#include "kit/graphics/canvas.h"

namespace quorli {

// Converts design pixels to window pixels; at least one.
int ScaleLength(int design_pixels);

// Adds values to a picture, against a vertical scale: lines, grid and labels. An x is counted from
// the left edge of the area. Labels stand outside it, values to the right and times below.
class PanelPainter {
 public:
  // The area is in window pixels. The font is that of the labels.
  PanelPainter(PanelPicture& picture, const Rect& area, const ValueScale& scale,
               const KW_Font& font);

  PanelPicture& picture() const { return picture_; }
  const Rect& area() const { return area_; }
  const ValueScale& scale() const { return scale_; }
  // In the window.
  float GetY(float value) const;
  Vertex GetPoint(float x, float value) const {
    return {static_cast<float>(area_.left) + x, GetY(value)};
  }

  void DrawGridLine(float value, std::string_view label) const;
  void DrawGridLine(float value, std::string_view label, const Color& color,
                    const Color& plate) const;
  // Divides the scale into equal steps; `format` returns the label of a value.
  void DrawGrid(int steps, auto format) const {
    for (int step = 0; step <= steps; ++step) {
      const float value = scale_.GetValueAt(static_cast<float>(step) / static_cast<float>(steps));
      DrawGridLine(value, format(value));
    }
  }
  void DrawTimeLine(float x) const;
  // Skips a label that would touch an earlier one. The most important ones go first.
  void DrawTimeLabel(float x, std::string_view label);
  // In a corner of the area, for a second scale.
  void DrawInnerLabel(float value, std::string_view label, const Color& color) const;

  // A smooth line through points of the window, which are ordered from left to right.
  void DrawLine(std::span<const Vertex> points, const Color& color) const;
  // A bar on whole pixels, centred on x, and at least one pixel high.
  void DrawBar(float x, int width, float from, float to, const Color& color) const;

  enum class Extreme { kHigh, kLow };
  // A framed price above or below a value.
  void DrawMark(Extreme extreme, float x, float value, std::string_view label) const;

  // The parts of the cross-hair.
  void DrawCrossColumn(float x) const;
  void DrawTimeTag(float x, std::string_view label) const;
  void DrawCrossRow(float value, std::string_view label) const;

 protected:
  int GetColumn(float x) const;

 private:
  int GetRow(float value) const;
  // The box around a label, at the origin.
  Rect Measure(std::string_view label) const;
  Rect CenterInside(const Rect& box, float x) const;
  Rect PlaceInGutter(float value, std::string_view label) const;
  void DrawLabel(const Rect& box, std::string_view label, const Color& color,
                 const Color& plate) const;

  PanelPicture& picture_;
  const Rect area_;
  const ValueScale scale_;
  Canvas canvas_;  // measures the labels
  std::vector<Rect> time_labels_;
};

}  // namespace quorli
