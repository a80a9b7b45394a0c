/*
 * Draws one list item by lending it the layout's controls. A control is given the item's text,
 * state or document and drawn at the place the list works out for it, then serves the next item in
 * the same way. Null controls are passed over, except by DrawBackground, which needs its panel.
 */
#include "app/core/list/item_painter.h"

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/list/item_list.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/html/html_viewer.h"

namespace quorli {

Rect ItemPainter::GetPlace(const KW_Control& control) const {
  return list_.GetPlace(item_, control);
}

void ItemPainter::DrawBackground(KW_BitPanel* panel) const {
  const Color color = panel->color();
  // With alpha 0 the panel still draws its picture. A press on one of the item's buttons leaves
  // the colour out too. It is put back below, since other items share the panel.
  if (pressed_part_ != kWholeItem) panel->SetColor(color.WithAlpha(0));
  DrawIn(*panel, list_.GetPlace(item_));
  panel->SetColor(color);
}

void ItemPainter::Draw(KW_Control* control) const {
  if (!control) return;
  const Rect place = GetPlace(*control);
  DrawAt(*control, place.left, place.top);
}

void ItemPainter::DrawText(KW_Label* label, std::string_view text) const {
  if (!label || text.empty()) return;
  label->SetCaption(text);
  Draw(label);
}

void ItemPainter::DrawText(KW_Button* plate, std::string_view text) const {
  if (!plate || text.empty()) return;
  plate->SetCaption(text);
  Draw(plate);
}

void ItemPainter::DrawButton(KW_Button* button, int part) const {
  if (!button) return;
  button->SetDown(part == pressed_part_);
  Draw(button);
  // The button is shared, so a state left down would show in the next item.
  button->SetDown(false);
}

void ItemPainter::DrawPicture(KW_BitPanel* panel, Bitmap* picture) const {
  if (!panel) return;
  Bitmap* const shape = panel->glyph().bitmap;
  const float opacity = panel->opacity();
  if (!DrawBitmapInRect(GetPlace(*panel), picture, shape, opacity, Fit::kFill)) Draw(panel);
}

void ItemPainter::DrawHTML(KW_HTMLViewer* viewer, HTMLDocument& document) const {
  if (!viewer) return;
  const Rect place = GetPlace(*viewer);
  // Lent before the bounds are set, because their height is that of the content.
  const KW_HTMLViewer::Loan loan(*viewer, document);
  viewer->SetBounds(Rect::At(place.left, place.top, viewer->width(), viewer->content_height()));
  viewer->Draw();
}

}  // namespace quorli
