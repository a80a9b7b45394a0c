#pragma once

#include <string>

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

class KW_RichEdit;

// Asks why the user ends a subscription. The answer may be empty.
class CancelMessageUI : public DialogUI {
 public:
  const char* GetClassName() const override { return "CancelMessageUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  const std::string& GetText() const;

 private:
  KW_RichEdit* message_ = nullptr;
};

}  // namespace quorli
