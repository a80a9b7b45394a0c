#include "app/core/screen/eula_ui.h"

namespace quorli {

void EULA_UI::BindControls(ContextObjects& context) {
  DocumentUI::BindControls(context);
  context.ok = project().FindObject("OkButton");
  context.cancel = project().FindObject("CancelButton");
}

bool EULA_UI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kBackRequested) return DocumentUI::OnEvent(event);
  result_ = DialogResult::kCancel;
  SetVisible(false);
  return true;
}

}  // namespace quorli
