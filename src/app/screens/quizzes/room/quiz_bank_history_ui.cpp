/*
 * Lists the banks of one channel and has two modes for a tap: it hands the bank to on_picked or
 * opens its ranks. SetChannel goes first, because the source asks for that channel, and it returns
 * the page to picking.
 */
#include "app/screens/quizzes/room/quiz_bank_history_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/screens/quizzes/room/quiz_ranks_ui.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizBankHistoryUI::SetChannel(std::string channel_id) {
  channel_id_ = std::move(channel_id);
  shows_ranks_ = false;
}

void QuizBankHistoryUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_quizzes", Text::NoQuizzes, Text::NoRoomQuizzesHint);
  SetSource([this] { return getPostQuizBankList(*GetGameCenter(), channel_id_); });
}

std::optional<PageBars> QuizBankHistoryUI::GetBars() {
  return PageBars{Text::RoomQuizBanks,
                  {{OptionButton::kAction, [this] { SwitchMode(); },
                    shows_ranks_ ? Text::ChooseQuizBank : Text::ShowRanks}}};
}

void QuizBankHistoryUI::SwitchMode() {
  shows_ranks_ = !shows_ranks_;
  // Both the button in the bar and the line below each name depend on the mode, so both are built
  // again.
  UpdateBars();
  RefreshItems();
}

void QuizBankHistoryUI::FillItems() {
  for (const RefPtr<QuizBank>& bank : GetGameCenter()->quiz_banks) {
    QuizBankItem& item = AddItem(bank);
    item.button = ItemButton::kWorks;
    if (shows_ranks_) item.left_text = GetText(Text::QuizRanks);
  }
}

void QuizBankHistoryUI::OnItemClick(QuizBankItem& item, int part) {
  // Called without a check, so on_picked has to be set before the page is shown for picking.
  if (!shows_ranks_) return on_picked(*item.bank);
  ranks_->SetBank(*item.bank);
  SlideOutTo(*ranks_);
}

}  // namespace quorli
