#pragma once

#include "app/core/dialogs/dialog_ui.h"
#include "app/core/screen/form_sections.h"

namespace quorli {

// A channel's serials, the unused and the used ones apart, for copying.
class JoinSerialUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "JoinSerialUI"; }
  void BindControls(ContextObjects& context) override;

  // Takes the serials from the store. Those that were just made include no used ones.
  void ShowSerials(bool after_generation);

 private:
  FormSections sections_;
};

}  // namespace quorli
