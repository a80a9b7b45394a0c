/*
 * Opens message boxes from a page, answers them with the pointer or the keys, and looks at what
 * reaches the page as an answer or a callback. The waits are part of the tests: a box that has
 * just appeared ignores a press, so most tests let a second go by before they answer. The rest
 * measures the box's panel against its text and compares the colours of its buttons.
 */
#include "app/core/dialogs/message_box_ui.h"

#include "kit/ui/controls/button.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class MessageBoxUITest : public StageFixture {
 protected:
  const KW_Control& Find(const char* name) {
    // Neither lookup is checked, so the box and the control both have to exist.
    return *stage_.manager().FindUI("MessageBox")->project().Find(name);
  }

  TestPage& page_ = Open<TestPage>();
};

TEST_F(MessageBoxUITest, AnswersWithPointerAndKeys) {
  struct Case {
    MessageButtons buttons;
    const char* action;
    const char* answer;
  };
  // An answer is the key of the question and a number: 1 for OK, 2 for Cancel, 3 for Yes, 4 for No
  // and 0 for Escape.
  const Case cases[] = {{MessageButtons::kOk, "click=OkButton", "q=1"},
                        {MessageButtons::kOkCancel, "click=CancelButton", "q=2"},
                        {MessageButtons::kYesNo, "click=YesButton", "q=3"},
                        {MessageButtons::kYesNoCancel, "click=NoButton", "q=4"},
                        {MessageButtons::kYesNo, "key=enter", "q=3"},
                        {MessageButtons::kOk, "key=escape", "q=0"}};
  for (const Case& c : cases) {
    page_.ShowMessageBox({.text = "要隱藏這個聊天室嗎？", .key = "q", .buttons = c.buttons});
    stage_.Wait(1);  // to read it
    Do(c.action);
    // The exchange empties the list, so that each case is compared with its own answer alone.
    EXPECT_THAT(std::exchange(page_.answers, {}), ElementsAre(c.answer)) << c.action;
    EXPECT_TRUE(page_.IsEnabled());
  }
}

// The second press comes as quickly as one that isn't a double click can.
TEST_F(MessageBoxUITest, ASecondPressAnswersNoSecondQuestion) {
  for (const char* press : {"click=YesButton", "key=enter"}) {
    int first = 0, second = 0;
    Do("click=10,10");
    page_.Confirm("要移出嗎？", [&] { ++first; });
    Do(press);
    EXPECT_EQ(first, 1);
    stage_.Wait(0.1f);  // for the server
    page_.Confirm("要一併封鎖嗎？", [&] { ++second; });
    // The second question has been open for 0.55 seconds here, which is still too short for a
    // press to count. The same press counts a second later.
    stage_.Wait(0.55f);
    Do(press);
    EXPECT_EQ(second, 0) << press;
    stage_.Wait(1);
    Do(press);
    EXPECT_EQ(second, 1) << press;
  }
}

TEST_F(MessageBoxUITest, GrowsWithItsTextInTheMiddleOfADimWindow) {
  const auto ask = [&](const std::string& text) {
    page_.ShowMessageBox({.text = text, .buttons = MessageButtons::kYesNo});
    stage_.Wait(1);
  };
  ask("好嗎？");
  const Rect small = Find("BgPanel").bounds();
  // Top and bottom add up to twice the middle, so 960 puts the panel about the height of 480. The
  // tolerance of 1 leaves room for an odd height.
  EXPECT_NEAR(small.top + small.bottom, 960, 1);
  Do("click=YesButton");

  ask("一<br>二<br>三<br>四<br>五<br>六<br><b>七</b>");
  const Rect large = Find("BgPanel").bounds();
  EXPECT_GT(large.height(), small.height() + 100);
  EXPECT_NEAR(large.top + large.bottom, 960, 1);
  EXPECT_GE(Find("YesButton").top(), Find("TextLabel").bottom());
  EXPECT_LT(Find("YesButton").bottom(), large.bottom);
  EXPECT_EQ(Find("BasePanel").bounds(), Rect::At(0, 0, 640, 960));
  Do("click=YesButton");

  std::string rules;
  for (int i = 0; i < 200; ++i) rules += "友善發言，不洗版。";
  ask(rules);
  // 200 sentences would need more than the window has, so the panel stops at seven tenths of it:
  // 672 of 960.
  EXPECT_EQ(Find("BgPanel").height(), 960 * 7 / 10);
  Do("click=YesButton");

  ask("好嗎？");
  EXPECT_EQ(Find("BgPanel").bounds(), small);
}

TEST_F(MessageBoxUITest, EnterAnswersAfterAClickOnSomethingElse) {
  for (const char* click : {"click=10,10", "click=TextLabel"}) {
    page_.ShowMessageBox({.text = "好嗎？", .key = "q", .buttons = MessageButtons::kYesNo});
    stage_.Wait(1);
    Do(click);
    Do("key=enter");
    EXPECT_THAT(std::exchange(page_.answers, {}), ElementsAre("q=3")) << click;
  }
}

// Whoever looks for the button that Enter presses finds it by its colour.
TEST_F(MessageBoxUITest, TheButtonThatEnterPressesIsHighlighted) {
  const auto fill_of = [&](const char* button) {
    return dynamic_cast<const KW_BitButton&>(Find(button)).font().color;
  };
  page_.ShowMessageBox({.text = "好嗎？", .buttons = MessageButtons::kYesNo});
  const Color highlighted = fill_of("YesButton");
  Do("key=enter");
  // Asking twice for No shows that the default isn't merely toggled, and the last round that it
  // doesn't stick to the next box.
  for (const bool defaults_to_no : {true, true, false}) {
    page_.ShowMessageBox({.text = "要離開嗎？",
                          .buttons = MessageButtons::kYesNo,
                          .defaults_to_no = defaults_to_no});
    EXPECT_EQ(fill_of("YesButton") == highlighted, !defaults_to_no);
    EXPECT_EQ(fill_of("NoButton") == highlighted, defaults_to_no);
    stage_.Wait(1);
    Do("key=enter");
  }
}

}  // namespace
}  // namespace quorli
