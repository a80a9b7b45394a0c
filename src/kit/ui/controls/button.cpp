#include "kit/ui/controls/button.h"

#include <algorithm>

namespace quorli {

KW_Button::KW_Button() {
  tab_stop_ = true;
  font_.align = down_font_.align = HorizontalAlign::kCenter;
}

void KW_Button::VisitProperties(PropertyVisitor& visitor) {
  KW_Label::VisitProperties(visitor);
  visitor.Visit("Color", color_);
  visitor.VisitChoice("BevelStyle", bevel_, {"BEVEL_NONE", "BEVEL_RAISED", "BEVEL_FLAT"});
  visitor.Visit("Flat", flat_);
  visitor.Visit("Selectable", selectable_);
  visitor.Visit("Down", down_);
  visitor.Visit("UseDownFont", use_down_font_);
  visitor.Visit("DownFont", down_font_);
  visitor.Visit("SoundName", click_sound_);
  visitor.Visit("OnSoundName", enter_sound_);
  visitor.Visit("DownSoundName", down_sound_);
  visitor.Visit("UpSoundName", up_sound_);
}

void KW_Button::OnPropertiesLoaded() {
  padding_ = std::max(padding_, 0);
  font_.align = down_font_.align = HorizontalAlign::kCenter;
  KW_Label::OnPropertiesLoaded();
}

// --- Input ---

bool KW_Button::OnMouseDown(MouseButton button, int x, int y) {
  if (button == MouseButton::kLeft && !selectable_) down_ = true;
  PlaySound(down_sound_.path);
  return KW_Label::OnMouseDown(button, x, y);
}

bool KW_Button::OnMouseMove(int x, int y) {
  if (pressed_ && !selectable_) down_ = IsInside(x, y);
  return KW_Label::OnMouseMove(x, y);
}

void KW_Button::OnMouseUp(MouseButton button, int x, int y, bool cancelled) {
  if (cancelled || !IsInside(x, y)) {
    LetGo();
  } else {
    if (button == MouseButton::kLeft) down_ = selectable_ && !down_;
    PlaySound(up_sound_.path);
  }
  KW_Label::OnMouseUp(button, x, y, cancelled);
}

void KW_Button::OnMouseEnter() {
  PlaySound(enter_sound_.path);
  KW_Label::OnMouseEnter();
}

void KW_Button::OnMouseLeave() {
  LetGo();
  KW_Label::OnMouseLeave();
}

void KW_Button::OnClick() {
  PlaySound(click_sound_);
  KW_Label::OnClick();
}

// --- Drawing ---

void KW_Button::Draw() {
  DrawBackground();
  DrawBevel();
  KW_Label::Draw();
}

void KW_Button::DrawBackground() {
  canvas_.color = color_;
  canvas_.MoveTo(0, 0);
  canvas_.FillRect(width(), height());
}

void KW_Button::DrawBevel() {
  if (flat_ || color_.a <= 0 || bevel_ == Bevel::kNone) return;
  canvas_.MoveTo(0, 0);
  if (bevel_ == Bevel::kFlat) {
    canvas_.color = {0, 0, 0, 0.9f * color_.a};
    canvas_.FrameRect(width(), height());
  } else {
    canvas_.color = color_;
    canvas_.DrawBevel(width(), height(), /*lowered=*/down_);
  }
}

void KW_Button::DrawCaption() {
  const float opacity = canvas_.opacity;
  if (!enabled()) canvas_.opacity *= 0.5f;
  if (IsSunk()) canvas_.SetBounds(bounds().MovedBy(1, 1));
  DrawLines(down_ && use_down_font_ ? down_font_ : font_);
  canvas_.SetBounds(bounds());
  canvas_.opacity = opacity;
}

// --- KW_BitButton ---

void KW_BitButton::VisitProperties(PropertyVisitor& visitor) {
  KW_Button::VisitProperties(visitor);
  visitor.Visit("Glyph", glyph_);
  visitor.Visit("DownGlyph", down_glyph_);
  visitor.Visit("DisableGlyph", disable_glyph_);
  visitor.Visit("EnterGlyph", enter_glyph_);
}

void KW_BitButton::DrawBackground() {
  KW_Button::DrawBackground();
  canvas_.MoveTo(0, 0);
  if (down() && down_glyph_.bitmap) return canvas_.DrawImage(down_glyph_);
  const KW_Image* image = &glyph_;
  if (!enabled()) {
    image = &disable_glyph_;
  } else if (hovered()) {
    image = &enter_glyph_;
  }
  if (IsSunk()) canvas_.MoveTo(1, 1);
  canvas_.DrawImage(image->bitmap ? *image : glyph_);
}

}  // namespace quorli
