#pragma once

#include <string>

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

class KW_Edit;

// Asks for a discount code. It ends with kOk only when there is one.
class DiscountUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "DiscountUI"; }
  void BindControls(ContextObjects& context) override;

  // What the field holds at first.
  void SetCode(const std::string& code);
  std::string GetCode() const;

 private:
  void Submit();

  KW_Edit* code_ = nullptr;
};

}  // namespace quorli
