#include "kit/ui/controls/panel.h"

namespace quorli {

void KW_Panel::VisitProperties(PropertyVisitor& visitor) {
  KW_Control::VisitProperties(visitor);
  visitor.Visit("Color", color_);
  visitor.VisitChoice("BevelStyle", bevel_style_,
                      {"BEVEL_NONE", "BEVEL_RAISED", "BEVEL_LOWERED", "BEVEL_FLAT"});
}

void KW_Panel::Draw() {
  DrawBackground();
  DrawFrame();
  KW_Control::Draw();
}

void KW_Panel::DrawBackground() {
  if (color_.a <= 0) return;
  canvas_.color = color_;
  canvas_.MoveTo(0, 0);
  canvas_.FillRect(width(), height());
}

void KW_Panel::DrawFrame() {
  if (color_.a <= 0 || bevel_style_ == BevelStyle::kNone) return;
  canvas_.MoveTo(0, 0);
  if (bevel_style_ == BevelStyle::kFlat) {
    canvas_.color = {0, 0, 0, 0.8f * color_.a};
    canvas_.FrameRect(width(), height());
  } else {
    canvas_.color = color_;
    canvas_.DrawBevel(width(), height(), bevel_style_ == BevelStyle::kLowered);
  }
}

void KW_BitPanel::VisitProperties(PropertyVisitor& visitor) {
  KW_Panel::VisitProperties(visitor);
  visitor.Visit("Glyph", glyph_);
}

void KW_BitPanel::DrawBackground() {
  KW_Panel::DrawBackground();
  canvas_.MoveTo(0, 0);
  canvas_.DrawImage(glyph_);
}

}  // namespace quorli
