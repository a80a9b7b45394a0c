/*
 * Fills the placeholder of an empty list from a message, places it by its centre, and keeps it in
 * front of its parent.
 */
#include "app/core/list/no_data_ui.h"

#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"

namespace quorli {

void NoDataUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
}

// A hidden screen isn't raised with its parent, and would come back behind it.
void NoDataUI::OnVisibleChanged(bool visible) {
  // Nothing is raised while the parent is missing or hidden itself.
  if (visible && parent() && parent()->IsVisible()) BringToFront(parent());
}

void NoDataUI::SetMessage(const NoDataMessage& message) {
  auto* const panel = project().Find<KW_BitPanel>("PicturePanel");
  // "empty_box" becomes "img/empty_box.png".
  panel->glyph().bitmap = BitmapCache::Get().Find("img/" + message.picture + ".png");
  project().Find<KW_Label>("TitleLabel")->SetCaption(message.title);
  project().Find<KW_Label>("HintLabel")->SetCaption(message.hint);
}

void NoDataUI::CenterAt(int x, int y) {
  // A position is the top left corner: 200 by 100 pixels around (300, 400) start at (200, 350).
  SetPosition(x - client_size().width / 2, y - client_size().height / 2);
}

}  // namespace quorli
