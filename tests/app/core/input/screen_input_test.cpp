#include "app/core/input/screen_input.h"

#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit_base.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

// The window tells a right click as a press, a long press and a release.
TEST_F(StageFixture, ARightClickOnAButtonIsNoLeftClick) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto* button = form.project().Find<KW_BitButton>("SaveButton");
  ASSERT_TRUE(button);
  int clicks = 0;
  int right_presses = 0;
  button->on_click = [&] { ++clicks; };
  button->on_mouse_down = [&](MouseButton pressed, int, int) {
    right_presses += pressed == MouseButton::kRight;
    return false;
  };
  const Point middle{(button->left() + button->right()) / 2,
                     (button->top() + button->bottom()) / 2};

  stage_.input().PointerDown(0, middle);
  stage_.input().LongPress();
  stage_.input().PointerUp(0, middle);
  EXPECT_EQ(clicks, 0);
  EXPECT_EQ(right_presses, 1);

  stage_.input().PointerDown(0, middle);
  stage_.input().PointerUp(0, middle);
  EXPECT_EQ(clicks, 1);
}

TEST_F(StageFixture, AFieldIsAsLargeAsItsPlate) {
  auto& form = Open<TestPage>("gallery_form.xml");
  const KW_Control& plate = *form.project().Find("NamePlate");
  const Point corner{plate.left() + 3, plate.top() + 3};
  stage_.input().PointerDown(0, corner);
  stage_.input().PointerUp(0, corner);
  EXPECT_TRUE(form.project().Find("NameEdit")->focused());
}

TEST_F(StageFixture, TabLeadsToTheFieldsAndThenToTheButtons) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto* button = form.project().Find<KW_BitButton>("SaveButton");
  int clicks = 0;
  button->on_click = [&] { ++clicks; };
  Do("key=tab");
  EXPECT_TRUE(dynamic_cast<KW_EditBase*>(stage_.manager().desktop().focus()));
  for (int i = 0; i < 20 && !button->focused(); ++i) Do("key=tab");
  Do("key=enter");
  EXPECT_EQ(clicks, 1);
}

}  // namespace
}  // namespace quorli
