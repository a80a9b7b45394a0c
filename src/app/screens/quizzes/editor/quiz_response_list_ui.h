#pragma once

#include <optional>
#include <string>

#include "app/core/list/custom_list_ui.h"

namespace quorli {

// The unread responses to a question, as its editor has fetched them.
class QuizResponseListUI final : public CustomListUI<> {
 public:
  void SetQuiz(std::string bank_id, std::string quiz_id);

  const char* GetClassName() const override { return "QuizResponseListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void FillItems() override;
  void MarkAllRead();

  std::string bank_id_;
  std::string quiz_id_;
};

}  // namespace quorli
