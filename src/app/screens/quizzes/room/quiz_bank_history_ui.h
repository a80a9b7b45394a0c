#pragma once

#include <functional>
#include <optional>
#include <string>

#include "app/core/list/custom_list_ui.h"
#include "app/screens/quizzes/quiz_bank_item.h"

namespace quorli {

class QuizRanksUI;

// The banks that were posted in a channel. A tap picks one, or in rank mode shows its ranks.
class QuizBankHistoryUI final : public CustomListUI<QuizBankItem> {
 public:
  void SetChannel(std::string channel_id);
  std::function<void(const QuizBank& bank)> on_picked;

  const char* GetClassName() const override { return "QuizBankHistoryUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void FillItems() override;
  void OnItemClick(QuizBankItem& item, int part) override;
  void SwitchMode();

  std::string channel_id_;
  bool shows_ranks_ = false;
  LazyScreen<QuizRanksUI> ranks_{*this};
};

}  // namespace quorli
