#pragma once

#include <optional>
#include <string>

#include "app/core/screen/child_frame_ui.h"

namespace quorli {

class EditQuizListUI;
class EditQzBankContentUI;
class QuizBank;

// The editor of one bank: a page for its name, and once the server has it, one for its questions.
class QuizFrameUI final : public ChildFrameUI {
 public:
  // Null for a new bank.
  void SetBank(const QuizBank* bank, const std::string& channel_id);

  const char* GetClassName() const override { return "QuizFrameUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  int GetPageCount() const override { return kPageCount; }
  void SelectPage(int index) override;

 private:
  enum Page { kContent, kQuestions, kPageCount };

  EditQzBankContentUI* content_ = nullptr;
  EditQuizListUI* questions_ = nullptr;
};

}  // namespace quorli
