/*
 * Puts a modal dialog on a page, works it with clicks and keys, and compares the star label, the
 * score and the answers that the page has collected.
 */
#include "app/core/dialogs/evaluate_ui.h"

#include "kit/ui/controls/label.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class EvaluateUITest : public StageFixture {
 protected:
  EvaluateUITest() { dialog_.ShowModal(); }

  std::string GetStars() { return dialog_.project().Find<KW_Label>("StarLabel")->caption(); }

  // The page comes first because the dialog is made from it, and both exist before the
  // constructor's body shows the dialog.
  TestPage& page_ = Open<TestPage>();
  EvaluateUI& dialog_ = MakeChild<EvaluateUI>(page_);
};

TEST_F(EvaluateUITest, WaitsForAStar) {
  Do("click=OKButton");
  Do("key=enter");
  EXPECT_TRUE(dialog_.IsVisible());
  Do("click=StarLabel");
  EXPECT_EQ(GetStars(), "11100");
  Do("click=OKButton");
  EXPECT_EQ(dialog_.GetScore(), 3);
  EXPECT_THAT(page_.answers, ElementsAre("EvaluateUI=1"));
}

TEST_F(EvaluateUITest, ListensToKeysAndCanBeLeft) {
  // Seven steps stop at five stars, so one step back leaves four.
  for (int i = 0; i < 7; ++i) Do("key=right");
  Do("key=left");
  EXPECT_EQ(GetStars(), "11110");
  Do("key=enter");
  dialog_.SetScore(0);
  EXPECT_EQ(GetStars(), "00000");
  dialog_.ShowModal();
  Do("click=CancelButton");
  dialog_.ShowModal();
  Do("click=5,5");
  dialog_.ShowModal();
  Do("key=escape");
  EXPECT_THAT(page_.answers,
              ElementsAre("EvaluateUI=1", "EvaluateUI=2", "EvaluateUI=0", "EvaluateUI=0"));
}

}  // namespace
}  // namespace quorli
