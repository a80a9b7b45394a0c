#pragma once

#include "app/core/screen/form_ui.h"

namespace quorli {

class KW_Edit;

// For who has forgotten the password: a new one comes to the phone, or by mail.
class ResetPasswdUI final : public FormUI {
 public:
  const char* GetClassName() const override { return "ResetPasswdUI"; }
  void BindControls(ContextObjects& context) override;

 private:
  bool CheckMail();
  void Find();
  // Also for those whose address somebody else has registered, with another phone.
  void AskForMail();
  void OnFound(const Reply& reply);

  KW_Edit* mail_ = nullptr;
};

}  // namespace quorli
