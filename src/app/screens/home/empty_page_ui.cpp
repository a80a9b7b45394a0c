/*
 * Sets the picture and message of a list that stays empty, and refreshes it whenever it is shown.
 */
#include "app/screens/home/empty_page_ui.h"

#include "app/core/screen/main_frame_ui.h"
#include "kit/base/text_table.h"

namespace quorli {

void EmptyPageUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage(picture_, Text::NothingYet);
  WhenShown([this] { RefreshItems(); });
}

}  // namespace quorli
