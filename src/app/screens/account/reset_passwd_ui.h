#pragma once

#include <string>

#include "app/core/screen/form_ui.h"

namespace quorli {

class KW_Edit;

// For who has forgotten the password: a new one comes to the phone, or by mail.
class ResetPasswdUI final : public FormUI {
 public:
  const char* GetClassName() const override { return "ResetPasswdUI"; }
  void BindControls(ContextObjects& context) override;
  bool OnEvent(const UIEvent& event) override;
  void OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) override;

 private:
  void Find();
  void OnFound(int64_t answer, const std::string& phone_number);

  KW_Edit* mail_ = nullptr;
};

}  // namespace quorli
