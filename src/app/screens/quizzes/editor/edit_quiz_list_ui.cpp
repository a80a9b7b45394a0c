/*
 * Lists the questions of one bank, to be opened, dragged into another order, deleted or added to.
 * SetBank has to name the bank before the source fetches the list. Each item copies the order
 * number of its record, so a drag can move the item ahead of the server's answer. Adding hands
 * over to the editor, and Update scrolls to the new question once the longer list is there.
 */
#include "app/screens/quizzes/editor/edit_quiz_list_ui.h"

#include <utility>
#include <vector>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/edits.h"
#include "app/backend/game_center.h"
#include "app/screens/quizzes/editor/edit_quiz_option_ui.h"
#include "app/screens/quizzes/editor/list_changes.h"
#include "app/screens/quizzes/loaded_questions.h"
#include "app/screens/quizzes/quiz_text.h"
#include "texts/quizzes.h"

namespace quorli {

void EditQuizListUI::SetBank(std::string bank_id) {
  bank_id_ = std::move(bank_id);
  // A count kept for the last bank would mean nothing for this one and could cause a wrong scroll.
  count_before_adding_.reset();
}

void EditQuizListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddButton(kDelete, "DeleteButton");
  AddMark("DotPanel", [](const QuestionItem& item) { return item.question->response_count > 0; });
  EnableDragOrder(&QuestionItem::seq, [this](QuestionItem& item, float seq) {
    item.seq = seq;
    AwaitNewOrder(*this, MoveQuiz(*item.question, seq));
  });
  SetNoDataMessage("empty_quizzes", Text::NoQuestions, Text::NoQuestionsHint);
  SetSource([this] { return getQuizList(*GetGameCenter(), bank_id_); });
}

void EditQuizListUI::FillItems() {
  for (const RefPtr<Quiz>& question : GetLoadedQuestions()) {
    QuestionItem& item = AddItem();
    item.question = question;
    item.seq = question->seq;
    // The item is already counted here, so the first question gets number 1.
    item.text = GetText(Text::NumberedOption, item_count(), MakeExcerpt(question->text));
    item.button = ItemButton::kWorks;
  }
}

// The editor numbers the new question after the last one, or after 0 in an empty bank. The count
// is taken before the editor opens, but is stored only when the editor hands back its result.
void EditQuizListUI::AddQuestion() {
  const std::vector<RefPtr<Quiz>> questions = GetLoadedQuestions();
  editor_->NewQuiz(bank_id_, questions.empty() ? 0 : questions.back()->seq);
  SlideOutTo(*editor_, [this, count = questions.size()] { count_before_adding_ = count; });
}

// The new question is listed some time after the editor closes, so this looks at every update.
// With 5 questions before, it waits for the 6th, scrolls once and forgets the count.
void EditQuizListUI::Update(float seconds) {
  CustomListUI::Update(seconds);
  if (!count_before_adding_ || item_count() <= *count_before_adding_) return;
  count_before_adding_.reset();
  ScrollToEnd();
}

void EditQuizListUI::OnItemClick(QuestionItem& item, int part) {
  if (part == kWholeItem) {
    editor_->SetQuiz(*item.question);
    SlideOutTo(*editor_);
  } else if (part == kDelete) {
    // The id is copied, so the deletion does not depend on the item still being there after the
    // question.
    ConfirmLoss(
        GetText(Text::AskDeleteQuestion, Shorten(item.question->text)),
        [this, id = item.question->id] { AwaitDeletion(*this, removeQuiz(*GetGameCenter(), id)); });
  }
}

}  // namespace quorli
