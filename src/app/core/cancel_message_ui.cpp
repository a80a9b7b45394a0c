/*
 * Binds a dialog with a text field and serves its text to the caller.
 */
#include "app/core/cancel_message_ui.h"

#include "kit/ui/rich_edit.h"

namespace quorli {

void CancelMessageUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("RichEdit");
  context.ok = project().FindObject("OkButton");
  context.cancel = project().FindObject("CancelButton");
  message_ = project().Find<KW_RichEdit>("RichEdit");
}

const std::string& CancelMessageUI::GetText() const { return message_->text(); }

void CancelMessageUI::OnVisibleChanged(bool visible) {
  // Cleared on showing, not on hiding, so GetText still gives the text after the dialog has
  // closed.
  if (visible) message_->Clear();
}

bool CancelMessageUI::OnEvent(const UIEvent& event) {
  // While visible, the dialog uses up the back request by closing.
  if (!IsVisible() || event.id != UIEventId::kBackRequested) return CustomUI::OnEvent(event);
  SetVisible(false);
  return true;
}

}  // namespace quorli
