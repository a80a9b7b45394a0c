#include "app/screens/quizzes/thread/quiz_result_popup_ui.h"

#include "app/screens/quizzes/grade.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizResultPopupUI::BindControls(ContextObjects& context) {
  CustomOptionListUI::BindControls(context);
  OnClick("OkButton", [this] { Cancel(); });
}

void QuizResultPopupUI::SetResult(int right, int wrong, int score,
                                  std::optional<int> previous_score) {
  Require<KW_BitPanel>("LevelPanel")->glyph() = {
      .uv = {}, .bitmap = GradeOf(score).GetMedal(), .stretch = true};
  Require<KW_Label>("ScoreLabel")->SetCaption(GetText(Text::QuizScore, score));
  Require<KW_Label>("RightLabel")->SetCaption(GetText(Text::RightAnswers, right));
  Require<KW_Label>("ErrorLabel")->SetCaption(GetText(Text::WrongAnswers, wrong));
  const bool is_record = previous_score && score > *previous_score;
  Require<KW_Label>("MessageLabel")
      ->SetCaption(GetText(is_record ? Text::NewQuizRecord : Text::QuizFinished));
}

}  // namespace quorli
