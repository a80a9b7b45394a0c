#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "app/backend/records/quiz.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

// The results of a bank, from logs that are sorted by score.
struct QuizRanking {
  static constexpr int kColumns = 10;

  QuizRanking() = default;
  QuizRanking(const GCArray<QuizLog>& logs, const GCArray<QuizLog>& own_logs);

  std::vector<int> ranks;              // of each log: equal scores share one, and none is skipped
  std::array<int, kColumns> counts{};  // of the scores 1 to 10, 11 to 20 and so on
  std::optional<int> own_column;
};

struct QuizRankItem : ItemInfo {
  int rank = 0;
  bool is_perfect_at_once = false;
};

// Who did how well in a bank, below a histogram in which the user's score is marked.
class QuizRanksUI final : public CustomListUI<QuizRankItem> {
 public:
  void SetBank(const QuizBank& bank);

  const char* GetClassName() const override { return "QuizRanksUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void FillItems() override;
  void DrawHeader();
  void DrawColumn(int column, int scrolled);

  std::string bank_id_;
  QuizRanking ranking_;
  std::vector<KW_Control*> header_;
  KW_Control* base_line_ = nullptr;
  KW_Control* bar_ = nullptr;
  KW_Label* bound_ = nullptr;
  KW_BitPanel* marker_ = nullptr;
  RefPtr<ImageData> own_photo_;
};

}  // namespace quorli
