#pragma once

#include <optional>
#include <string>

#include "app/backend/records/quiz.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/screens/quizzes/menu_field.h"

namespace quorli {

// Tells the author of a question which option the user holds to be right, and why.
class EditQuizResponseUI final : public DialogUI {
 public:
  // Begins with the user's answer. What was chosen and typed stays while the question is the same.
  void SetQuiz(std::string bank_id, RefPtr<Quiz> question, int answer);

  const char* GetClassName() const override { return "EditQuizResponseUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 protected:
  std::string GetInput() const override { return {}; }  // the text stays with its question

 private:
  void Submit();

  std::string bank_id_;
  RefPtr<Quiz> question_;
  std::optional<MenuField> answer_;
  KW_RichEdit* reason_ = nullptr;
};

}  // namespace quorli
