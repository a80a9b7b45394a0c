#include "app/core/input/text_focus.h"

#include "kit/ui/controls/edit_base.h"
#include "platform/soft_keyboard.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

// Covers the lower half of the window.
class LargeKeyboard : public SoftKeyboard {
 public:
  bool Show(const std::string&, int, int) override { return OnShown(480), true; }
  bool Hide() override { return OnHidden(), true; }
};

TEST_F(StageFixture, AFormMovesAboveTheKeyboardAndBack) {
  SoftKeyboard::Install(std::make_unique<LargeKeyboard>());
  TextFocus focus(stage_.manager().desktop());
  Rect caret;
  focus.on_caret_moved = [&](const Rect& place) { caret = place; };
  auto& form = Open<TestPage>("gallery_form.xml");
  const KW_Control& email = *form.project().Find("EmailEdit");
  const Rect place = email.bounds();
  ASSERT_GT(place.top, 480);

  Do("click=EmailEdit");
  EXPECT_TRUE(place.Contains({caret.left, caret.top}));
  Do("wait=0.1");
  EXPECT_EQ(email.bottom(), 480);
  Do("type=ting@example.com");
  Do("key=escape");
  Do("wait=0.1");
  EXPECT_EQ(email.top(), place.top);
  RemoveServices();
}

}  // namespace
}  // namespace quorli
