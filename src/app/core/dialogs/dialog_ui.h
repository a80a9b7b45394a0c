#pragma once

#include <string_view>

#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_HTMLViewer;

// Base of dialogs that are a card in the middle of the dimmed window, with a button that confirms
// and one that doesn't. That one closes them, and so does back.
class DialogUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  bool OnEvent(const UIEvent& event) override;
  bool HasDialogButtons() const override { return true; }

 protected:
  // For buttons that close the dialog without confirming it: asks first when input would be lost.
  void Dismiss(DialogResult result = DialogResult::kClose);
  // Key handler for controls that aren't buttons: Enter confirms the dialog.
  bool ConfirmOnEnter(KeyCode key);

  // For what others wrote: the card grows with the text while its title and buttons stay in the
  // window, and the text scrolls from then on.
  void SetLongText(KW_HTMLViewer& viewer, std::string_view markup);
  // Call this when other parts of the card have changed their height.
  void FitLongText();

 private:
  KW_HTMLViewer* long_text_ = nullptr;
};

}  // namespace quorli
