/*
 * Lets the user choose an option of one question, give a reason and send both to the server.
 * BindControls has to run before SetQuiz, since it creates the answer field and finds the edit
 * that SetQuiz writes to. Submit hides the dialog only once the server has accepted; a refusal
 * leaves it open with the input in place.
 */
#include "app/screens/quizzes/thread/edit_quiz_response_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "app/screens/quizzes/quiz_text.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/quizzes.h"

namespace quorli {

void EditQuizResponseUI::SetQuiz(std::string bank_id, RefPtr<Quiz> question, int answer) {
  // For the same question a new `answer` or `bank_id` is ignored too.
  if (question == question_) return;
  bank_id_ = std::move(bank_id);
  question_ = std::move(question);
  answer_->SetValue(answer);
  reason_->Clear();
  FitEditToText(*reason_);
}

void EditQuizResponseUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("QuizEdit");
  answer_.emplace(*this, Text::YourAnswer);
  // Reads question_ at the time of the call, so a question has to be set before the choices are
  // asked for.
  answer_->get_choices = [this] { return NumberOptions(GetOptionTexts(*question_)); };
  reason_ = Require<KW_RichEdit>("QuizEdit");
  reason_->on_text_changed = [this] { FitEditToText(*reason_); };
  OnClick("SubmitButton", [this] { Submit(); });
  OnClick("NoButton", [this] { SetVisible(false); });
}

void EditQuizResponseUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (visible) SetScrollBar(Require<KW_Scrollbar>("ScrollBar"), ScrollArea::kWindow);
}

void EditQuizResponseUI::Submit() {
  if (!CheckForm({{reason_->text().size() <= kMostQuizTextBytes, Text::QuizResponseTooLong}}))
    return;
  Await(submitQuizResponse(*GetGameCenter(), bank_id_, question_->id, answer_->value(),
                           reason_->text()),
        [this](const Reply& reply) {
          if (!reply.ok()) return Tell(ExplainFailure(reply, Text::QuizResponseNotSent));
          ShowNotice(Text::QuizResponseSent);
          SetVisible(false);
        });
}

}  // namespace quorli
