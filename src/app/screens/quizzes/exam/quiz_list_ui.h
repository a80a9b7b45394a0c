#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "app/backend/records/quiz.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/quizzes/exam/quiz_result_ui.h"

namespace quorli {

struct ExamOptionItem : ItemInfo {
  int seq = 0;
};

// A bank as an exam sheet: one question a page, answers that can be changed until the sheet is
// handed in, and then a review with the right ones marked.
class QuizListUI final : public CustomListUI<ExamOptionItem> {
 public:
  void SetBank(std::string bank_id, std::string title);

  const char* GetClassName() const override { return "QuizListUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override { return PageBars{title_}; }
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;

 protected:
  std::string GetInput() const override;

 private:
  void ResetAttempt();
  void ShowQuestion(size_t index);
  void PlaceButtons();
  void FillItems() override;
  void DrawQuestion();
  void OnItemClick(ExamOptionItem& item, int part) override;
  bool IsChosen(const ExamOptionItem& item) const;
  bool IsRight(const ExamOptionItem& item) const;
  void AskToFinish();
  void Finish();
  void ShowResult(const ExamResult& result);

  std::string bank_id_;
  std::string title_;
  std::vector<RefPtr<Quiz>> questions_;
  size_t index_ = 0;
  std::map<size_t, int> answers_;  // the option's `seq` by the question's index
  bool is_review_ = false;
  double started_at_ = 0;  // seconds of the frame clock

  KW_HTMLViewer* question_text_ = nullptr;
  KW_Control* picture_panel_ = nullptr;
  RefPtr<ImageData> picture_ = MakeRef<ImageData>();
  LazyScreen<QuizResultUI> result_{*this};
};

}  // namespace quorli
