#pragma once

#include <string>

#include "app/screens/account/entry_form_ui.h"

namespace quorli {

class KW_Control;
class KW_Edit;

// Asks for the phone number of somebody new, and for the code that is sent there. It closes with
// kOk when the server has seen the code.
class PhoneVerifyUI final : public EntryFormUI {
 public:
  const char* GetClassName() const override { return "PhoneVerifyUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;

  // Keeps the otp of the session that is about to end. It proves who confirms the number.
  void KeepOtp();

 private:
  void AskForCode(bool by_mail);
  void SendCode();

  std::string otp_;
  KW_Edit* phone_ = nullptr;
  KW_Edit* code_ = nullptr;
  KW_Control* ask_button_ = nullptr;
  KW_Control* use_mail_ = nullptr;
  double asked_at_ = 0;  // by ClockSeconds
};

}  // namespace quorli
