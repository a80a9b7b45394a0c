/*
 * Ranks the results of one bank and draws a histogram of them above the rows. FillItems builds the
 * ranking and the rows from the same logs, and DrawHeader later paints from that ranking. The
 * columns share a few template controls that are drawn again at shifted places. SetBank has to
 * come before the page loads, as the source asks for its id.
 */
#include "app/screens/quizzes/room/quiz_ranks_ui.h"

#include <algorithm>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/screens/quizzes/grade.h"
#include "app/screens/quizzes/quiz_text.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

constexpr int kPointsOfColumn = 10;
constexpr int kLastWinner = 3;
constexpr size_t kNameChars = 8;

}  // namespace

QuizRanking::QuizRanking(const GCArray<QuizLog>& logs, const GCArray<QuizLog>& own_logs) {
  int rank = 0;
  std::optional<int> previous_score;
  for (const RefPtr<QuizLog>& log : logs) {
    // Nothing equals the empty previous score, so the first log gets rank 1. Scores of 90, 90 and
    // 70 give the ranks 1, 1 and 2. This relies on equal scores being neighbours.
    if (log->score != previous_score) ++rank;
    previous_score = log->score;
    ranks.push_back(rank);
    // Such a log keeps its rank but has no column; the index below would leave the array for a
    // score above 100.
    if (log->score <= 0 || log->score > kColumns * kPointsOfColumn) continue;
    // One is taken off so that round scores close a column: 10 gives 0, 11 gives 1 and 100 gives
    // 9.
    const int column = (log->score - 1) / kPointsOfColumn;
    ++counts[column];
    if (own_logs.FindById(log->id)) own_column = column;
  }
}

void QuizRanksUI::SetBank(const QuizBank& bank) {
  bank_id_ = bank.id;
  Require<KW_Label>("RankTitleLabel")->SetCaption(bank.name);
  Require<KW_Label>("SubNumLabel")->SetCaption(DescribeBank(bank));
}

void QuizRanksUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  for (const char* name : {"RankTitleLabel", "SubNumLabel", "ScoreLine", "BandPanel"}) {
    header_.push_back(RequireTemplate(name));
  }
  base_line_ = Require("ScoreLine");
  bar_ = RequireTemplate("ScorePanel");
  bound_ = RequireTemplate<KW_Label>("ScoreLabel");
  marker_ = RequireTemplate<KW_BitPanel>("ScoreImage");
  list().draw_above = [this] { DrawHeader(); };
  AddLabel<KW_Button>("TopRankBitLabel", [](const QuizRankItem& item) {
    return item.rank <= kLastWinner ? std::to_string(item.rank) : "";
  });
  AddLabel("RankBitLabel", [](const QuizRankItem& item) {
    return item.rank > kLastWinner ? std::to_string(item.rank) : "";
  });
  AddMark("RankPanel", &QuizRankItem::is_perfect_at_once);
  SetNoDataMessage("empty_quizzes", Text::NoQuizRanks);
  SetSource([this] { return getQuizLogRanks(*GetGameCenter(), bank_id_); });
}

std::optional<PageBars> QuizRanksUI::GetBars() { return PageBars{Text::QuizRanks}; }

void QuizRanksUI::FillItems() {
  const GameCenter& store = *GetGameCenter();
  ranking_ = QuizRanking(store.quiz_ranks, store.quiz_logs);
  // The page can be filled again for another bank, in which the user may have no log.
  own_photo_ = nullptr;
  for (const RefPtr<QuizLog>& log : store.quiz_ranks) {
    QuizRankItem& item = AddItem();
    // AddItem has already counted the new row, hence the one less.
    item.rank = ranking_.ranks[item_count() - 1];
    item.is_perfect_at_once = log->score == kGrades.back().lowest_score && log->count == 1;
    item.text = GetText(Text::RankedName, MakeExcerpt(log->user_name, kNameChars));
    item.left_text = GetText(Text::QuizScore, log->score);
    item.record = log;
    if (store.quiz_logs.FindById(log->id)) own_photo_ = log;
  }
}

void QuizRanksUI::DrawHeader() {
  if (item_count() == 0) return;
  const int scrolled = GetScrollCtrl().bar()->value();
  for (int column = 0; column < QuizRanking::kColumns; ++column) DrawColumn(column, scrolled);
  for (KW_Control* control : header_) DrawMovedBy(*control, 0, -scrolled);
}

void QuizRanksUI::DrawColumn(int column, int scrolled) {
  // Multiplied before it is divided, to lose less by rounding: column 3 of a width of 305 starts
  // at 91, not at 90.
  const int shift = column * base_line_->width() / QuizRanking::kColumns;
  bound_->SetCaption(std::to_string((column + 1) * kPointsOfColumn));
  DrawMovedBy(*bound_, shift, -scrolled);
  // Also keeps the division below from a zero, because the largest count is then at least 1.
  if (ranking_.counts[column] == 0) return;

  const bool is_own = column == ranking_.own_column;
  const int height = bar_->height() * ranking_.counts[column] / std::ranges::max(ranking_.counts);
  Rect bar = bar_->bounds().MovedBy(shift, -scrolled);
  // Grows upwards from a fixed bottom. With a template of 100 and a largest count of 4, a count of
  // 1 gives 25; a tiny share is still as high as the base line.
  bar.top = bar.bottom - std::max(height, base_line_->height());
  const float opacity = bar_->opacity();
  FillRoundRect(bar, 0, (is_own ? look::kAccent : look::kPrimary).WithAlpha(opacity), kSmallCorner);
  if (!is_own) return;
  const Rect marker = marker_->bounds().MovedBy(shift, bar.top - bar_->top());
  Bitmap* const shape = marker_->glyph().bitmap;
  // Set whenever own_column is, since FillItems looks the logs up in the same own logs as the
  // ranking does.
  Bitmap* const photo = own_photo_->bitmap;
  DrawBitmapInRect(marker, photo ? photo : shape, shape, opacity, Fit::kFill);
}

}  // namespace quorli
