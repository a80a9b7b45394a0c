#include "app/screens/quizzes/exam/quiz_result_ui.h"

#include <algorithm>
#include <string>

#include "kit/ui/controls/label.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizResultUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  const auto bind = [this](const char* button, Choice choice) {
    OnClick(button, [this, choice] {
      choice_ = choice;
      SetVisible(false);
    });
  };
  bind("ReturnButton", Choice::kReturn);
  bind("ReviewButton", Choice::kReview);
  bind("AgainButton", Choice::kAgain);
}

void QuizResultUI::SetResult(const ExamResult& result) {
  choice_ = Choice::kReturn;
  const int questions = std::max(result.questions, 1);
  const auto show = [&](const std::string& name, int count, const std::string& caption) {
    Require<KW_Label>(name + "Label")->SetCaption(caption);
    KW_Control& bar = *Require(name + "Panel");
    bar.SetWidth(Require("PercentPanel")->width() * count / questions);
    bar.SetVisible(count > 0);
  };
  show("Right", result.right, std::to_string(result.right));
  show("Error", result.wrong, std::to_string(result.wrong));
  show("Correct", result.right, GetText(Text::ExamPercent, 100 * result.right / questions));
  Require<KW_Label>("QuizTimeLabel")
      ->SetCaption(GetText(Text::ExamTime, result.seconds / 60, result.seconds % 60));
}

}  // namespace quorli
