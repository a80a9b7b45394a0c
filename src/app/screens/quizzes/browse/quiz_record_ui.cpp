/*
 * Shows the user's score in an activity, a medal for each grade, and the reward of one chosen
 * grade. SetActivity has to come before the dialog is shown, since becoming visible starts the
 * call for the rewards with that id. ShowRecord runs at once with what the store holds and again
 * when the reply comes. The draw handlers read score_ at each drawing, so a new score reaches the
 * medals without further calls.
 */
#include "app/screens/quizzes/browse/quiz_record_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/screens/quizzes/grade.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

void DrawMedal(KW_Control& panel, Bitmap* medal) {
  DrawBitmapInRect(panel.bounds(), medal, nullptr, panel.opacity(), Fit::kInside);
}

}  // namespace

void QuizRecordUI::SetActivity(std::string activity_id, const std::string& name) {
  activity_id_ = std::move(activity_id);
  Require<KW_Label>("TitleLabel")->SetCaption(name);
}

void QuizRecordUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.ok = project().FindObject("StartButton");
  context.cancel = project().FindObject("CloseButton");
  KW_Control* const badge = Require("TestPanel");
  // GradeOf gives a grade for a score of 0 too, so the flag tells GetMedal whether there is a
  // score at all.
  badge->on_after_draw = [this, badge] {
    DrawMedal(*badge, GradeOf(score_).GetMedal(score_ != 0));
  };
  for (const Grade& grade : kGrades) {
    KW_Control* const point = Require("CheckPointPanel" + std::to_string(grade.stars));
    point->on_click = [this, &grade] { ShowReward(grade); };
    point->on_after_draw = [this, point, &grade] {
      DrawMedal(*point, grade.GetMedal(HasReached(grade)));
    };
    // ShowReward finds a point at index stars - 1, so kGrades has to run from one star upwards
    // without a gap.
    check_points_.push_back(point);
  }
}

void QuizRecordUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (!visible) return;
  // The reply is not examined: after a failure the dialog shows what the store already has.
  Await(getQuizRewardList(*GetGameCenter(), activity_id_), [this](const Reply&) { ShowRecord(); });
  ShowRecord();
}

// A score worth 3 stars has reached the grades with 1, 2 and 3 stars. Zero is tested first,
// because GradeOf would give even that a grade.
bool QuizRecordUI::HasReached(const Grade& grade) const {
  return score_ != 0 && grade.stars <= GradeOf(score_).stars;
}

void QuizRecordUI::ShowRecord() {
  score_ = FindActivityScore(activity_id_);
  Require<KW_Label>("TestLabel")
      ->SetCaption(score_ != 0 ? GetText(Text::BestQuizScore, score_)
                               : GetText(Text::NoQuizScoreYet));
  // Chooses the user's own grade, also when the reply comes after a tap on another one.
  ShowReward(GradeOf(score_));
}

// Moves the marker to the check point of the grade and fills in its reward. A grade without a
// reward shows a count of 0 and the same picture as any reward that is not a fish hook.
void QuizRecordUI::ShowReward(const Grade& grade) {
  const RefPtr<QuizReward> reward = grade.FindReward();
  const bool is_hook = reward && reward->type == RewardType::kFishHook;
  Require("ChosenPanel")->SetLeft(check_points_[grade.stars - 1]->left());
  Require<KW_Label>("RewardLabel")->SetCaption(GetText(Text::GradeRewardTitle, grade.letters));
  Require<KW_Label>("CountLabel")->SetCaption(std::to_string(reward ? reward->count : 0));
  Require<KW_BitPanel>("RewardPanel")->glyph() = {
      .uv = {},
      .bitmap = BitmapCache::Get().Find(is_hook ? "img/fishhook_icon.png" : "img/y@2x.png"),
      .stretch = true};
}

}  // namespace quorli
