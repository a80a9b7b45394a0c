#pragma once

#include "app/screens/account/entry_form_ui.h"

namespace quorli {

class KW_Edit;

// Makes an account of an e-mail address and a password.
class RegisterUI final : public EntryFormUI {
 public:
  const char* GetClassName() const override { return "RegisterUI"; }
  void BindControls(ContextObjects& context) override;

 private:
  void CheckAddress();
  void Register();

  KW_Edit* mail_ = nullptr;
  KW_Edit* password_ = nullptr;
  KW_Edit* confirmation_ = nullptr;
};

}  // namespace quorli
