#pragma once

#include <functional>
#include <optional>
#include <string>

#include "app/core/list/custom_list_ui.h"
#include "app/screens/quizzes/quiz_bank_item.h"

namespace quorli {

class OptionListUI;
class QuizFrameUI;

// The banks of a channel, for its managers.
class EditQuizBankUI final : public CustomListUI<QuizBankItem> {
 public:
  // In attach mode a tap posts a bank, and the screen ends with kOk. The user can switch from
  // there to managing, and back.
  enum class Mode { kAttach, kManage };
  // `on_posted_later` runs when a bank turns out to be posted after the user has left.
  using BankHandler = std::function<void(const QuizBank& posted)>;
  void SetChannel(std::string channel_id, Mode mode, BankHandler on_posted_later = {});
  // The bank that was posted.
  const RefPtr<QuizBank>& GetChosenBank() const { return chosen_; }

  const char* GetClassName() const override { return "EditQuizBankUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override;

 private:
  void SwitchTo(Mode mode);
  void FillItems() override;
  void OnItemClick(QuizBankItem& item, int part) override;
  void Attach(const RefPtr<QuizBank>& bank);
  // Null for a new one.
  void Edit(const RefPtr<QuizBank>& bank);
  void Copy(const RefPtr<QuizBank>& bank);
  void Delete(const RefPtr<QuizBank>& bank);

  std::string channel_id_;
  Mode first_mode_ = Mode::kManage;
  Mode mode_ = Mode::kManage;
  RefPtr<QuizBank> chosen_;
  BankHandler on_posted_later_;
  LazyScreen<QuizFrameUI> frame_{*this};
  LazyScreen<OptionListUI> channels_{*this};
};

}  // namespace quorli
