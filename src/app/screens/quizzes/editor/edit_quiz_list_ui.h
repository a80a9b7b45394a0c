#pragma once

#include <optional>
#include <string>

#include "app/backend/records/quiz.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class EditQuizOptionUI;

struct QuestionItem : ItemInfo {
  const RefCountable* GetRecord() const override { return question.get(); }

  RefPtr<Quiz> question;
  float seq = 0;  // a drag changes this, and the server's answer the record
};

// The page of QuizFrameUI that lists a bank's questions, to be opened, dragged and deleted.
class EditQuizListUI final : public CustomListUI<QuestionItem> {
 public:
  void SetBank(std::string bank_id);
  void AddQuestion();

  const char* GetClassName() const override { return "EditQuizListUI"; }
  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;

 private:
  enum Part { kDelete = kFirstOwnPart };

  void FillItems() override;
  void OnItemClick(QuestionItem& item, int part) override;

  std::string bank_id_;
  std::optional<size_t> count_before_adding_;  // until the new question is listed
  LazyScreen<EditQuizOptionUI> editor_{*this};
};

}  // namespace quorli
