#pragma once

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

// Questions without an answer count as neither right nor wrong.
struct ExamResult {
  int questions = 0;
  int right = 0;
  int wrong = 0;
  int seconds = 0;
};

// The card that shows how an exam went, and asks what comes next.
class QuizResultUI final : public DialogUI {
 public:
  enum class Choice { kReturn, kReview, kAgain };

  void SetResult(const ExamResult& result);
  Choice choice() const { return choice_; }

  const char* GetClassName() const override { return "QuizResultUI"; }
  void BindControls(ContextObjects& context) override;

 private:
  Choice choice_ = Choice::kReturn;
};

}  // namespace quorli
