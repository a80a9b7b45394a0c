#pragma once

#include "app/core/form_ui.h"

namespace quorli {

// Makes an account of an e-mail address and a password. It closes with kOk, and whoever opened it
// signs in.
class RegisterUI final : public FormUI {
 public:
  const char* GetClassName() const override { return "RegisterUI"; }
  void BindControls(ContextObjects& context) override;
  bool OnEvent(const UIEvent& event) override;

 private:
  void CheckAddress();
  void Register();
  void OnAnswer(int64_t state, bool was_check);

  KW_Edit* mail_ = nullptr;
  KW_Edit* password_ = nullptr;
  KW_Edit* confirmation_ = nullptr;
};

}  // namespace quorli
