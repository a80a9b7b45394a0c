/*
 * Draws a caption from a strip of equal cells in a bitmap, where a character's place in
 * index_text_ tells its cell. CellSize takes the size on screen from the strip or, when stretched,
 * from the label, and AutoSize and DrawCaption build on it along the chosen orientation. Without a
 * bitmap both fall back on the plain label.
 */
#include "kit/ui/controls/bit_label.h"

#include <cmath>

#include "kit/graphics/bitmap.h"

namespace quorli {

void KW_BitLabel::VisitProperties(PropertyVisitor& visitor) {
  KW_Label::VisitProperties(visitor);
  visitor.Visit("IndexText", index_text_);
  visitor.Visit("Glyph", glyph_);
  visitor.VisitChoice("Align", align_, {"DA_LEFT/DA_TOP", "DA_RIGHT/DA_BOTTOM", "DA_CENTER"});
  visitor.VisitChoice("Orientation", orientation_, {"HORIZONTAL", "VERTICAL"});
  visitor.Visit("IndexTextPadding", overlap_);
}

void KW_BitLabel::Rescale(float scale) {
  overlap_ *= scale;
  KW_Label::Rescale(scale);
}

void KW_BitLabel::Update() {
  if (glyph_.bitmap) auto_wrap_ = auto_scale_ = false;
  KW_Label::Update();
}

// Unstretched, it needs a bitmap and a non-empty index_text_, which the callers check first. A
// strip of 100 by 20 for 0123456789 has cells of 10 by 20. Stretched, the caption 42 in a label of
// 60 by 30 gets cells of 30 by 30.
Vector2<float> KW_BitLabel::CellSize(bool stretched) const {
  Vector2<float> cell;
  float& along = IsHorizontal() ? cell.x : cell.y;
  if (stretched) {
    cell = {static_cast<float>(width()), static_cast<float>(height())};
    along /= static_cast<float>(caption_.size());
  } else {
    cell = {static_cast<float>(glyph_.bitmap->width()) * glyph_.uv.width,
            static_cast<float>(glyph_.bitmap->height()) * glyph_.uv.height};
    along /= static_cast<float>(index_text_.size());
  }
  return cell;
}

void KW_BitLabel::AutoSize() {
  if (!glyph_.bitmap) return KW_Label::AutoSize();
  if (!auto_size_ || caption_.empty() || index_text_.empty()) return;
  const Vector2<float> cell = CellSize(/*stretched=*/false);
  const auto count = static_cast<float>(caption_.size());
  SetSize(static_cast<int>(std::lround(cell.x * (IsHorizontal() ? count : 1))),
          static_cast<int>(std::lround(cell.y * (IsHorizontal() ? 1 : count))));
}

// The font's alignment places the cells across their line.
float KW_BitLabel::CrossPlace(float room) const {
  // The room is negative when a cell is larger than the label; centring then lets it stick out
  // evenly on both sides.
  bool at_end = font_.align == HorizontalAlign::kRight;
  bool in_middle = font_.align == HorizontalAlign::kCenter;
  if (IsHorizontal()) {
    at_end = font_.vertical_align == VerticalAlign::kBottom;
    in_middle = font_.vertical_align == VerticalAlign::kMiddle ||
                (font_.vertical_align == VerticalAlign::kAuto && in_middle);
  }
  if (at_end) return room;
  return in_middle ? room / 2 : 0;
}

void KW_BitLabel::DrawCaption() {
  if (!glyph_.bitmap) return KW_Label::DrawCaption();
  if (index_text_.empty()) return;
  const Vector2<float> cell = CellSize(glyph_.stretch);
  const float length = IsHorizontal() ? cell.x : cell.y;
  const float step = length - (glyph_.stretch ? 0 : overlap_);
  // The last cell counts in full: three cells of 10 with an overlap of 2 take 10 + 2 * 8 = 26, so
  // in 40 pixels centring starts at 7.
  const float total = length + step * static_cast<float>(caption_.size() - 1);
  const float room = static_cast<float>(IsHorizontal() ? width() : height()) - total;

  float along = 0;
  if (align_ == Align::kFar) along = room;
  if (align_ == Align::kCenter) along = room / 2;
  const float across = CrossPlace(IsHorizontal() ? static_cast<float>(height()) - cell.y
                                                 : static_cast<float>(width()) - cell.x);

  // A copy, because the loop shifts its uv from cell to cell while glyph_ must keep the whole
  // strip.
  KW_Image image = glyph_;
  float& uv_length = IsHorizontal() ? image.uv.width : image.uv.height;
  float& uv_start = IsHorizontal() ? image.uv.x : image.uv.y;
  const float first = uv_start;
  uv_length /= static_cast<float>(index_text_.size());
  for (const char character : caption_) {
    const size_t index = index_text_.find(character);
    if (index != std::string::npos) {
      uv_start = first + static_cast<float>(index) * uv_length;
      // Only the drawn place is rounded; along stays a float, so rounding errors don't add up.
      const auto x = static_cast<int>((IsHorizontal() ? along : across) + 0.5f);
      const auto y = static_cast<int>((IsHorizontal() ? across : along) + 0.5f);
      canvas_.MoveTo(x, y);
      canvas_.DrawImageSized(static_cast<int>(cell.x), static_cast<int>(cell.y), image);
    }
    // Advances for a character without a cell too, which leaves a gap in its place.
    along += step;
  }
}

}  // namespace quorli
