#pragma once

#include <string>

#include "app/screens/account/sign_in_ui.h"

namespace quorli {

class KW_Button;
class KW_Edit;

// Signs in with an e-mail address and a password. It remembers them as far as the user wants.
class MemberLoginUI final : public SignInUI {
 public:
  const char* GetClassName() const override { return "MemberLoginUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 protected:
  std::string GetInput() const override { return {}; }  // the address stays

 private:
  void OnComplaintRead() override;
  void BindFieldButtons();
  void OnPasswordChanged();
  void Fill();
  void Login();

  KW_Edit* mail_ = nullptr;
  KW_Edit* password_ = nullptr;
  KW_Button* eye_ = nullptr;
  bool has_kept_password_ = false;  // which somebody else may be looking at
};

}  // namespace quorli
