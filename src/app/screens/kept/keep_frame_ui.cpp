/*
 * Puts one list behind three tabs, each of which gives it another view style.
 */
#include "app/screens/kept/keep_frame_ui.h"

#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "app/screens/kept/keep_list_ui.h"

namespace quorli {

void KeepFrameUI::BindControls(ContextObjects& context) {
  ChildFrameUI::BindControls(context);
  list_ = &MakeChild<KeepListUI>(*this);
  for (int i = 0; i < GetPageCount(); ++i) AddPage(*list_);
  // The style's number serves as the page index here, and SelectPage() casts it back, so the first
  // three styles have to follow the order of the tabs.
  SelectPage(static_cast<int>(KeepViewStyle::kTexts));
}

void KeepFrameUI::SelectPage(int index) {
  list_->SetViewStyle(static_cast<KeepViewStyle>(index));
  ChildFrameUI::SelectPage(index);
}

}  // namespace quorli
