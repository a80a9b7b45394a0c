#pragma once

#include <functional>
#include <optional>
#include <string>

#include "app/backend/edits.h"
#include "app/core/screen/custom_ui.h"
#include "app/screens/quizzes/menu_field.h"

namespace quorli {

class KW_Edit;

// The page of QuizFrameUI that creates a bank, or changes its name and difficulty.
class EditQzBankContentUI final : public CustomUI {
 public:
  // Null for a new bank, which comes after those that the store has.
  void SetBank(const QuizBank* bank, std::string channel_id);
  // Empty until the server has the bank.
  const std::string& bank_id() const { return opened_.id; }
  std::function<void()> on_created;

  const char* GetClassName() const override { return "EditQzBankContentUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 private:
  void Submit();
  void OnSaved(const QuizBank& bank, const Reply& reply);

  Opened<QuizBank> opened_;  // what the fields held at first, or when they were last saved
  KW_Edit* name_ = nullptr;
  std::optional<MenuField> difficulty_;
};

}  // namespace quorli
