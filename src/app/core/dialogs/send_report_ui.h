#pragma once

#include "app/core/list/custom_option_list_ui.h"

namespace quorli {

// Asks why the user reports something.
class SendReportUI : public PopupMenuUI {
 public:
  const char* GetClassName() const override { return "SendReportUI"; }
  std::string GetLayoutFile() const override { return "popupmenuui.xml"; }
  void BindControls(ContextObjects& context) override;

  // After the result kOk: the place of the reason in the list, from 0.
  int GetReason() const;

 protected:
  // The next report begins without a reason.
  void OnOptionChosen(OptionItem& option) override { Confirm(); }
};

}  // namespace quorli
