/*
 * Offers one edit, which GetText reads directly. It is emptied when the dialog opens and not when
 * it closes, so the answer can still be read afterwards.
 */
#include "app/core/dialogs/cancel_message_ui.h"

#include "kit/ui/controls/rich_edit.h"

namespace quorli {

void CancelMessageUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("RichEdit");
  message_ = Require<KW_RichEdit>("RichEdit");
}

const std::string& CancelMessageUI::GetText() const { return message_->text(); }

void CancelMessageUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (visible) message_->Clear();
}

}  // namespace quorli
