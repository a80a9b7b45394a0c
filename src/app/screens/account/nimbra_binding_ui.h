#pragma once

#include <string>

#include "app/screens/account/entry_form_ui.h"

namespace quorli {

class KW_Edit;

// What the server says when an account is to be bound to a member's.
enum class BindingAnswer : int64_t {
  kDone = 1,
  kBadToken = 4,
  kOthersMail = 5,
  kMoreNeeded = 6,
  kDoneBefore = 7,
};

// Asks for what is missing to make somebody a member who comes from elsewhere: the password of the
// account that has the same address, or an address when there is none.
class NimbraBindingUI final : public EntryFormUI {
 public:
  // Without an address the user is asked for one.
  NimbraBindingUI(AuthType type, std::string mail) : type_(type), mail_(std::move(mail)) {}

  const char* GetClassName() const override { return "NimbraBindingUI"; }
  std::string GetLayoutFile() const override;
  void BindControls(ContextObjects& context) override;
  bool OnEvent(const UIEvent& event) override;
  void OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) override;

 private:
  bool AsksForMail() const { return mail_.empty(); }
  void Bind();
  void BindWithMail(const std::string& mail);
  void OnAnswer(BindingAnswer answer);

  const AuthType type_;
  const std::string mail_;
  KW_Edit* field_ = nullptr;
};

// Why an account couldn't be bound.
int32_t ExplainBinding(BindingAnswer answer);

}  // namespace quorli
