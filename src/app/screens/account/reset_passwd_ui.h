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

 private:
  void Find();
  void OnFound(const Reply& reply);

  KW_Edit* mail_ = nullptr;
};

}  // namespace quorli
