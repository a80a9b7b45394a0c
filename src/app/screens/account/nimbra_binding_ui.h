#pragma once

#include <string>

#include "app/screens/account/entry_form_ui.h"

namespace quorli {

class KW_Edit;

// Asks for what is missing to make somebody a member who comes from elsewhere: the password of the
// account that has the same address, or an address when there is none.
class NimbraBindingUI final : public EntryFormUI {
 public:
  // Why the password is asked for. The forms differ only in their words.
  enum class Reason { kAddressIsKnown, kConfirmMember };

  // Without an address the user is asked for one.
  NimbraBindingUI(AuthType type, std::string mail, Reason reason = Reason::kAddressIsKnown)
      : type_(type), mail_(std::move(mail)), reason_(reason) {}

  const char* GetClassName() const override { return "NimbraBindingUI"; }
  std::string GetLayoutFile() const override;
  void BindControls(ContextObjects& context) override;

 private:
  bool AsksForMail() const { return mail_.empty(); }
  void Bind();
  void BindWithMail(const std::string& mail);
  void AwaitBinding(const CallHandle& call);

  const AuthType type_;
  const std::string mail_;
  const Reason reason_;
  KW_Edit* field_ = nullptr;
};

// For the reply to bindAccount: whether the account is bound now, and why it is not.
bool IsBound(const Reply& reply);
ScreenText ExplainBinding(const Reply& reply);

}  // namespace quorli
