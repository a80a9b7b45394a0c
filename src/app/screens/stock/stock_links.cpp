/*
 * Collects the stocks that a post links to, places a box for each, and draws the boxes with name
 * and sparkline. Build has to run first, as it fixes font, places and height; Draw only shifts
 * those places by the origin.
 */
#include "app/screens/stock/stock_links.h"

#include <algorithm>
#include <filesystem>

#include "app/core/drawing.h"
#include "app/screens/stock/chart/panel_painter.h"
#include "app/stock/stock_center.h"
#include "app/stock/stock_preset.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/html/html_document.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

constexpr Size kSparkline{90, 48};
constexpr int kPadding = 10;
constexpr int kSparklineDays = 60;
constexpr size_t kMaxLinks = 12;

}  // namespace

void StockLinks::Build(std::span<const HTMLDocument* const> documents, int width,
                       const KW_Font& font) {
  *this = {};
  font_ = font;
  font_.vertical_align = VerticalAlign::kMiddle;
  for (const HTMLDocument* document : documents) {
    for (const HTMLRun* run : document->GetRuns()) {
      // Links beyond the twelfth stock are ignored. Codes are normalized before the comparison, so
      // two spellings of one stock share a box.
      if (!run->link.starts_with('#') || links_.size() == kMaxLinks) continue;
      const std::string code = NormalizeStockCode(run->link.substr(1));
      const std::optional<std::string> name = GetStockName(code);
      if (name && !std::ranges::count(links_, code, &StockLink::code))
        links_.push_back({code, *name, {}});
    }
  }

  Canvas canvas;
  canvas.font = font_;
  const int gap = ScaleLength(look::kGrid),
            box_height = ScaleLength(kSparkline.height + 2 * kPadding);
  Point next;
  for (StockLink& link : links_) {
    const int wanted =
        ScaleLength(kSparkline.width + 3 * kPadding) + canvas.TextExtent(link.name).width;
    // No box is wider than half a line, so two always fit: width 410 and gap 10 allow 200 each, at
    // 0 and 210. A third would start at 420 and wraps.
    const int box_width = std::min(wanted, (width - gap) / 2);
    // height_ already includes the gap below the line above.
    if (next.x + box_width > width) next = {0, height_};
    link.place = Rect::At(next.x, next.y, box_width, box_height);
    next.x += box_width + gap;
    height_ = link.place.bottom + gap;
  }
}

void StockLinks::Draw(Point origin) const {
  Canvas canvas;
  canvas.font = font_;
  for (const StockLink& link : links_) {
    const Rect box = link.place.MovedBy(origin.x, origin.y);
    DrawRoundRectPolygon(box, look::kLine, look::kCard, kSmallCorner);
    // A shortened box may be narrower than its name.
    const ClipScope clip(box.Inset(1));
    Rect picture = box.Inset(ScaleLength(kPadding));
    picture.right = picture.left + ScaleLength(kSparkline.width);
    if (HasStockService())
      GetStockCenter()->RequestCandleChart(link.code, kSparklineDays, /*use_max_age=*/true);
    std::error_code missing;
    // The picture may not be there yet, in which case only the name is drawn. The error code keeps
    // exists() from throwing.
    if (const std::string file = GetSparklinePath(link.code);
        std::filesystem::exists(file, missing)) {
      DrawBitmapInRect(picture, BitmapCache::Get().Find(file), nullptr, 1, Fit::kInside);
    }
    canvas.MoveTo(picture.right + ScaleLength(kPadding), (box.top + box.bottom) / 2);
    canvas.TextOut(link.name);
  }
}

}  // namespace quorli
