#pragma once

#include "app/core/screen/custom_ui.h"

namespace quorli {

// Base of dialogs that are a card in the middle of the dimmed window, with a button that confirms
// and one that doesn't. Back closes them.
class DialogUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

 protected:
  // Key handler for controls that aren't buttons: Enter confirms the dialog.
  bool ConfirmOnEnter(KeyCode key);
};

}  // namespace quorli
