#include "app/screens/home/empty_page_ui.h"

#include "app/core/screen/main_frame_ui.h"
#include "kit/base/text_table.h"

namespace quorli {

void EmptyPageUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage(picture_, GetText(Text::NothingYet));
}

void EmptyPageUI::OnVisibleChanged(bool visible) {
  if (visible) {
    MainFrameUI::ShowTabBar(true);
    MainFrameUI::SetTitle(GetText(title_));
    MainFrameUI::ShowOptionButtons({OptionButton::kMenu});
  }
  CustomListUI::OnVisibleChanged(visible);
  if (visible) RefreshItems();
}

}  // namespace quorli
