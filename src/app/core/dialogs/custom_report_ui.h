#pragma once

#include <array>
#include <string>
#include <string_view>

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

class KW_EditBase;

// A feedback form, sent by e-mail to the makers of the program.
class CustomReportUI : public DialogUI {
 public:
  const char* GetClassName() const override { return "CustomReportUI"; }
  void BindControls(ContextObjects& context) override;

  // Sets the address for replies.
  void SetEmail(std::string_view address);

 protected:
  std::string GetInput() const override { return {}; }  // the letter stays until it is sent

 private:
  enum Field { kTitle, kEmail, kContent, kFieldCount };

  void Send();
  void OnAnswer(const Reply& reply);

  std::array<KW_EditBase*, kFieldCount> fields_{};
};

}  // namespace quorli
