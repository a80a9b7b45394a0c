#include "kit/ui/controls/picture.h"

#include <algorithm>

namespace quorli {

void KW_Picture::VisitProperties(PropertyVisitor& visitor) {
  KW_FrameAnimation::VisitProperties(visitor);
  visitor.Visit("Glyph", glyph_);
  visitor.Visit("Columns", columns_);
  visitor.Visit("Rows", rows_);
}

void KW_Picture::OnPropertiesLoaded() {
  constexpr int kMaxCells = 10'000;  // on each axis
  columns_ = std::clamp(columns_, 1, kMaxCells);
  rows_ = std::clamp(rows_, 1, kMaxCells);
  LimitFrames(columns_ * rows_);
}

KW_Image KW_Picture::GetCellImage(int index) const {
  KW_Image cell = glyph_;
  if (frame_count() == 0) return cell;
  cell.uv.width /= static_cast<float>(columns_);
  cell.uv.height /= static_cast<float>(rows_);
  cell.uv.x += static_cast<float>(index % columns_) * cell.uv.width;
  cell.uv.y += static_cast<float>(index / columns_) * cell.uv.height;
  return cell;
}

}  // namespace quorli
