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
  // What the Enter key means on a control that isn't a button.
  bool ConfirmOnEnter(KeyCode key);
};

}  // namespace quorli
