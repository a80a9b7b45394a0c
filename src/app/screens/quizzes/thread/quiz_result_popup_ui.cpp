/*
 * Fills a sheet with the outcome of a quiz and throws a ribbon effect over it for a short while.
 * BindControls ties the effect to the sheet: showing creates it, each frame moves it on,
 * RibbonPanel draws it and hiding ends it. ribbon_ is empty while no effect runs, so drawing and
 * the frame step test it first.
 */
#include "app/screens/quizzes/thread/quiz_result_popup_ui.h"

#include "app/core/redraw.h"
#include "app/screens/quizzes/grade.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizResultPopupUI::BindControls(ContextObjects& context) {
  CustomOptionListUI::BindControls(context);
  OnClick("OkButton", [this] { Cancel(); });
  Require("RibbonPanel")->on_after_draw = [this] {
    if (ribbon_) ribbon_->Draw(Require("BasePanel")->bounds());
  };
  WhenShown([this] { ThrowRibbon(); });
  WhenHidden([this] { ribbon_.reset(); });
  EachFrame([this](float seconds) {
    // While the sheet slides, neither the movement nor the countdown goes on.
    if (!ribbon_ || IsSliding()) return;
    ribbon_->Update(seconds);
    AppRequestRedraw();
    if ((ribbon_seconds_left_ -= seconds) <= 0) ribbon_.reset();
  });
}

void QuizResultPopupUI::ThrowRibbon() {
  // It flies beyond the sheet, which is still on its way up, and is as large as if that were the
  // panel.
  const Rect& window = Require("BasePanel")->bounds();
  const Rect& sheet = Require("BgPanel")->bounds();
  const Rect& medal = Require("PhotoPanel")->bounds();
  const float distance = PanelEffect::kUsualDistance * static_cast<float>(window.height()) /
                         static_cast<float>(sheet.height());
  // The medal's centre is moved by what the sheet still has to rise. In a window 800 high, with
  // the sheet's bottom at 1000 and the centre at 600, it becomes 800 - 1000 + 600 = 400.
  ribbon_.emplace(manager(), "prize_ribbon", Size{window.width(), window.height()},
                  Point{medal.left + medal.width() / 2 - window.left,
                        window.height() - sheet.bottom + medal.top + medal.height() / 2},
                  distance);
  ribbon_seconds_left_ = 2.5f;
}

void QuizResultPopupUI::SetResult(int right, int wrong, int score,
                                  std::optional<int> previous_score) {
  Require<KW_BitPanel>("LevelPanel")->glyph() = {
      .uv = {}, .bitmap = GradeOf(score).GetMedal(), .stretch = true};
  Require<KW_Label>("ScoreLabel")->SetCaption(GetText(Text::QuizScore, score));
  Require<KW_Label>("RightLabel")->SetCaption(GetText(Text::RightAnswers, right));
  Require<KW_Label>("ErrorLabel")->SetCaption(GetText(Text::WrongAnswers, wrong));
  // A first score is no record, nor is one that only equals the previous.
  const bool is_record = previous_score && score > *previous_score;
  Require<KW_Label>("MessageLabel")
      ->SetCaption(GetText(is_record ? Text::NewQuizRecord : Text::QuizFinished));
}

}  // namespace quorli
