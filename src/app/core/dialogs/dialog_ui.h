#pragma once

#include "app/core/screen/custom_ui.h"

namespace quorli {

// Base of dialogs that are a card in the middle of the dimmed window, with a button that confirms
// and one that doesn't. That one closes them, and so does back.
class DialogUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;
  bool HasDialogButtons() const override { return true; }

 protected:
  // For buttons that close the dialog without confirming it: asks first when input would be lost.
  void Dismiss(DialogResult result = DialogResult::kClose);
  // Key handler for controls that aren't buttons: Enter confirms the dialog.
  bool ConfirmOnEnter(KeyCode key);
};

}  // namespace quorli
