#pragma once

#include <string_view>

#include "kit/base/geometry.h"

namespace quorli {

class Bitmap;
class HTMLDocument;
class ItemList;
class KW_BitPanel;
class KW_Button;
class KW_Control;
class KW_HTMLViewer;
class KW_Label;
class ListItem;

// Draws the layout's hidden controls at the place of one item. Those that the layout lacks are
// left out.
class ItemPainter {
 public:
  ItemPainter(const ItemList& list, const ListItem& item, int pressed_part)
      : list_(list), item_(item), pressed_part_(pressed_part) {}

  // Draws the panel at the item's height: its picture always, its colour only while pressed.
  void DrawBackground(KW_BitPanel* panel) const;
  void Draw(KW_Control* control) const;
  void DrawText(KW_Label* label, std::string_view text) const;
  void DrawText(KW_Button* plate, std::string_view text) const;
  // Down while it is pressed.
  void DrawButton(KW_Button* button, int part) const;
  // A picture in the shape of the panel's own one, which stands in while there is none.
  void DrawPicture(KW_BitPanel* panel, Bitmap* picture) const;
  void DrawHTML(KW_HTMLViewer* viewer, HTMLDocument& document) const;

  // Where a control is drawn, in the window.
  Rect GetPlace(const KW_Control& control) const;
  // kNoPart unless the finger rests on the item.
  int pressed_part() const { return pressed_part_; }

 private:
  const ItemList& list_;
  const ListItem& item_;
  const int pressed_part_;
};

}  // namespace quorli
