#pragma once

#include "app/screens/stock/chart/chart_view.h"
#include "app/screens/stock/chart/panel_picture.h"

namespace quorli {

// Where a chart's rows are drawn.
struct ChartPanel {
  // Calls `paint` only when the picture is out of date.
  void Draw(const std::function<void()>& paint) const {
    picture.Draw(area, view.viewport, font, paint);
  }

  const ChartView& view;  // has rows
  Rect area;
  const KW_Font& font;
  PanelPicture& picture;
};

}  // namespace quorli
