#include "app/screens/quizzes/exam/quiz_list_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/screens/quizzes/grade.h"
#include "app/screens/quizzes/loaded_questions.h"
#include "kit/base/clock.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizListUI::SetBank(std::string bank_id, std::string title) {
  bank_id_ = std::move(bank_id);
  title_ = std::move(title);
}

void QuizListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  question_text_ = RequireTemplate<KW_HTMLViewer>("questionHTML");
  picture_panel_ = RequireTemplate("PicturePanel");
  list().draw_above = [this] { DrawQuestion(); };
  using Item = ExamOptionItem;
  AddMark("BoxPanel", [](const Item&) { return true; });
  AddMark("SelectButton", [this](const Item& item) { return IsChosen(item); });
  AddMark("RightMark", [this](const Item& item) { return is_review_ && IsRight(item); });
  AddMark("ErrorMark",
          [this](const Item& item) { return is_review_ && IsChosen(item) && !IsRight(item); });
  OnClick("UpButton", [this] { ShowQuestion(index_ - 1); });
  OnClick("NextButton", [this] { ShowQuestion(index_ + 1); });
  OnClick("FinishButton", [this] { AskToFinish(); });
  Listen(UIEventId::kImageDownloaded, [this] { picture_->LoadImage(); });
  SetNoDataMessage("empty_quizzes", Text::NoQuestions);
}

void QuizListUI::OnVisibleChanged(bool visible) {
  CustomListUI::OnVisibleChanged(visible);
  if (visible) ResetAttempt();
}

void QuizListUI::OnResize(int width, int height) {
  CustomListUI::OnResize(width, height);
  if (IsVisible()) ShowQuestion(index_);
}

void QuizListUI::ResetAttempt() {
  questions_.clear();
  answers_.clear();
  is_review_ = false;
  ShowQuestion(0);
  Await(getQuizList(*GetGameCenter(), bank_id_), [this](const Reply& reply) {
    if (!reply.ok()) {
      return Tell(ExplainFailure(reply, Text::QuizNotLoaded), [this] { SlideBack(); });
    }
    questions_ = GetLoadedQuestions();
    started_at_ = ClockSeconds();
    ShowQuestion(0);
    ShowNoData(questions_.empty());
  });
}

// --- A question ---

void QuizListUI::ShowQuestion(size_t index) {
  index_ = index;
  PlaceButtons();
  LayoutItems();
  GetScrollCtrl().bar()->SetValue(0);
}

void QuizListUI::PlaceButtons() {
  const KW_Control& bar = *Require("CtrlPanel");
  const int distance = context().anchor->control().bottom() - bar.bottom();
  for (const char* name : {"CtrlPanel", "CtrlLine", "UpButton", "NextButton", "FinishButton"}) {
    Require(name)->MoveBy(0, distance);
  }
  list().SetFooter(bar.height());
  Require("UpButton")->SetVisible(index_ > 0);
  Require("NextButton")->SetVisible(index_ + 1 < questions_.size());
  Require("FinishButton")->SetVisible(!is_review_ && !questions_.empty());
}

void QuizListUI::FillItems() {
  if (questions_.empty()) return;
  const Quiz& question = *questions_[index_];
  question_text_->SetText(
      GetText(Text::ExamQuestion, index_ + 1, questions_.size(), EscapeHtml(question.text)));
  question_text_->SetHeight(question_text_->content_height());
  question_text_->Refresh();
  picture_->SetImagePath(question.image);
  picture_->LoadImage();
  const int margin = CornerSize(kBubbleCorner);
  int header = question_text_->height() + margin;
  if (!question.image.empty()) header += picture_panel_->height() + margin;
  for (const RefPtr<QuizOption>& option : question.options) {
    ExamOptionItem& item = AddItem();
    item.seq = option->seq;
    item.text = GetText(Text::NumberedOption, option->seq, EscapeHtml(option->text));
    item.record = option;
    item.space_above = std::exchange(header, 0);
  }
}

void QuizListUI::DrawQuestion() {
  if (questions_.empty()) return;
  const int scrolled = GetScrollCtrl().bar()->value();
  const int below_text = question_text_->height() + CornerSize(kBubbleCorner);
  DrawBitmapInRect(picture_panel_->bounds().MovedBy(0, below_text - scrolled), picture_->bitmap,
                   nullptr, picture_panel_->opacity(), Fit::kInside);
  DrawMovedBy(*question_text_, 0, -scrolled);
}

void QuizListUI::OnItemClick(ExamOptionItem& item, int part) {
  if (!is_review_) answers_[index_] = item.seq;
}

bool QuizListUI::IsChosen(const ExamOptionItem& item) const {
  const auto answer = answers_.find(index_);
  return answer != answers_.end() && answer->second == item.seq;
}

bool QuizListUI::IsRight(const ExamOptionItem& item) const {
  return item.seq == questions_[index_]->answer;
}

// --- Handing in ---

std::string QuizListUI::GetInput() const {
  std::string answers;
  if (is_review_) return answers;
  for (const auto& [index, option] : answers_) {
    answers += std::to_string(index) + ':' + std::to_string(option) + ' ';
  }
  return answers;
}

void QuizListUI::AskToFinish() {
  const size_t open = questions_.size() - answers_.size();
  ConfirmLoss(
      open == 0 ? GetText(Text::AskFinishExam) : GetText(Text::AskFinishIncompleteExam, open),
      [this] { Finish(); });
}

void QuizListUI::Finish() {
  ExamResult result{.questions = static_cast<int>(questions_.size()),
                    .seconds = static_cast<int>(ClockSeconds() - started_at_)};
  for (const auto& [index, option] : answers_) {
    ++(option == questions_[index]->answer ? result.right : result.wrong);
  }
  const int score = ComputeScore(result.right, result.questions);
  Await(sendQuizLog(*GetGameCenter(), bank_id_, score, 0, 0, 0),
        [this, result](const Reply& reply) {
          reply.ok() ? ShowResult(result) : Tell(ExplainFailure(reply, Text::ExamNotSent));
        });
}

void QuizListUI::ShowResult(const ExamResult& result) {
  is_review_ = true;
  ShowQuestion(0);
  result_->SetResult(result);
  ShowDialog(*result_, [this](DialogResult) {
    if (result_->choice() == QuizResultUI::Choice::kReturn) SlideBack();
    if (result_->choice() == QuizResultUI::Choice::kAgain) ResetAttempt();
  });
}

}  // namespace quorli
