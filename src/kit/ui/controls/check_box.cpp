#include "kit/ui/controls/check_box.h"

#include <algorithm>
#include <array>

namespace quorli {

void KW_CheckBox::SetCaption(std::string_view caption) {
  if (caption_ == caption) return;
  caption_ = caption;
  caption_is_measured_ = false;
}

void KW_CheckBox::VisitProperties(PropertyVisitor& visitor) {
  KW_Panel::VisitProperties(visitor);
  visitor.Visit("Caption", caption_);
  visitor.Visit("Font", font_);
  visitor.Visit("MarkColor", mark_color_);
  visitor.Visit("Checked", checked_);
  visitor.Visit("UseCheckedFont", use_checked_font_);
  visitor.Visit("CheckedFont", checked_font_);
  visitor.VisitLength("CaptionPadding", caption_padding_);
  visitor.Visit("OnUncheckedSound", unchecked_sound_);
  visitor.Visit("OnCheckedSound", checked_sound_);
}

void KW_CheckBox::Rescale(float scale) {
  caption_padding_ = ScaleLength(caption_padding_, scale);
  caption_is_measured_ = false;
}

Rect KW_CheckBox::CaptionPlace() {
  if (!caption_is_measured_) {
    canvas_.SetFont(font_);
    caption_size_ = caption_.empty() ? Size{} : canvas_.TextExtent(caption_);
    caption_is_measured_ = true;
  }
  return Rect::At(width() + caption_padding_, (height() - caption_size_.height) / 2,
                  caption_size_.width, caption_size_.height);
}

KW_Control* KW_CheckBox::HitTest(int x, int y) {
  const Point point{x - left(), y - top()};
  const Rect caption = CaptionPlace();
  const int end = caption_.empty() ? width() : caption.right;
  const bool in_box_rows = point.y >= 0 && point.y < height();
  const bool in_caption_rows = point.y >= caption.top && point.y < caption.bottom;
  return point.x >= 0 && point.x < end && (in_box_rows || in_caption_rows) ? this : nullptr;
}

void KW_CheckBox::OnClick() {
  checked_ = !checked_;
  PlaySound(checked_ ? checked_sound_.path : unchecked_sound_.path);
  KW_Panel::OnClick();
}

void KW_CheckBox::Draw() {
  DrawBox();
  if (checked_) DrawMark();
  if (!caption_.empty()) DrawCaption();
}

void KW_CheckBox::DrawMark() {
  const auto at = [this](float x, float y) {
    return Point{static_cast<int>(static_cast<float>(width()) * x),
                 static_cast<int>(static_cast<float>(height()) * y)};
  };
  canvas_.color = mark_color_;
  canvas_.FillPolygon(std::array{at(0, 0.5f), at(0, 0.56f), at(0.3f, 1), at(0.3f, 0.7f)});
  canvas_.FillPolygon(std::array{at(1, 0.06f), at(1, 0), at(0.3f, 0.7f), at(0.3f, 1)});
}

void KW_CheckBox::DrawCaption() {
  const Rect place = CaptionPlace();
  canvas_.SetFont(checked_ && use_checked_font_ ? checked_font_ : font_);
  canvas_.font.align = HorizontalAlign::kLeft;
  canvas_.font.vertical_align = VerticalAlign::kAuto;
  // Whoever draws the control has clipped it to the box.
  const Rect clip = canvas_.GetClipRect();
  const bool ends_with_box = clip.right <= width() + 1 && clip.bottom <= height() + 1;
  if (ends_with_box) {
    canvas_.SetClipRect(Rect{width(), place.top, place.right, std::max(height(), place.bottom)});
  }
  canvas_.MoveTo(place.left, place.top);
  canvas_.TextOut(caption_);
  if (ends_with_box) canvas_.SetClipRect(clip);
}

// --- KW_BitCheckBox ---

void KW_BitCheckBox::VisitProperties(PropertyVisitor& visitor) {
  KW_CheckBox::VisitProperties(visitor);
  visitor.Visit("Box", box_);
  visitor.Visit("Mark", mark_);
  visitor.Visit("ApplyColor", apply_color_);
}

void KW_BitCheckBox::DrawBox() {
  if (!box_.bitmap) return KW_CheckBox::DrawBox();
  canvas_.color = color();
  canvas_.MoveTo(0, 0);
  canvas_.DrawImage(box_, apply_color_);
}

void KW_BitCheckBox::DrawMark() {
  if (!mark_.bitmap) return KW_CheckBox::DrawMark();
  canvas_.color = mark_color_;
  canvas_.MoveTo(0, 0);
  canvas_.DrawImage(mark_, apply_color_);
}

}  // namespace quorli
