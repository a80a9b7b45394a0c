/*
 * Checks how the focus on a field works together with the soft keyboard and the input method. A
 * keyboard made for the tests reports itself shown or hidden as soon as it is asked, and a
 * TextFocus on the stage's desktop reacts to the focus: the form moves out of the keyboard's way,
 * the caret's place is reported and the input method is turned on or off. The first two tests let
 * time pass on the stage, the others call Update themselves after each change.
 */
#include "app/core/input/text_focus.h"

#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/edit_base.h"
#include "platform/soft_keyboard.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

// Covers the lower half of the window.
class LargeKeyboard : public SoftKeyboard {
 public:
  // The comma calls OnShown before the true is returned, so the keyboard is reported within the
  // call that asks for it.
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
  // The field has to begin below the keyboard's upper edge, or the form would have no reason to
  // move.
  ASSERT_GT(place.top, 480);

  Do("click=EmailEdit");
  EXPECT_TRUE(email.bounds().Contains({caret.left, caret.top}));
  Do("wait=0.1");
  // The form moves just as far as needed: the field's lower edge rests on the keyboard's upper
  // one.
  EXPECT_EQ(email.bottom(), 480);
  Do("type=ting@example.com");
  Do("key=escape");
  Do("wait=0.1");
  EXPECT_EQ(email.top(), place.top);
  RemoveServices();
}

TEST_F(StageFixture, AFieldThatIsScrolledAwayIsNotFetchedBack) {
  SoftKeyboard::Install(std::make_unique<LargeKeyboard>());
  TextFocus focus(stage_.manager().desktop());
  int times_shown = 0;
  auto& form = Open<TestPage>("gallery_form.xml");
  form.Listen(UIEventId::kKeyboardShown, [&] { ++times_shown; });
  Do("click=EmailEdit");
  Do("wait=0.1");
  // The exchange sets the count back to 0, so that the loop below sees only what happens after it.
  EXPECT_GT(std::exchange(times_shown, 0), 0);
  for (const char* edit : {"type=a", "key=home", "key=delete"}) {
    // Moves the form by 10 as scrolling would. This alone must not call for the keyboard, but the
    // edit that follows has to, whether it types, moves the caret or deletes.
    form.SetPosition(0, form.GetPosition().y - 10);
    Do("wait=0.1");
    EXPECT_EQ(times_shown, 0) << edit;
    Do(edit);
    Do("wait=0.1");
    EXPECT_GT(std::exchange(times_shown, 0), 0) << edit;
  }
  Do("key=escape");
  RemoveServices();
}

TEST_F(StageFixture, TheInputMethodServesTheFieldThatTakesTheTyping) {
  SoftKeyboard::Install(std::make_unique<LargeKeyboard>());
  KW_Desktop& desktop = stage_.manager().desktop();
  TextFocus focus(desktop);
  bool is_used = false;
  Rect caret;
  focus.use_input_method = [&](bool use) { is_used = use; };
  focus.on_caret_moved = [&](const Rect& place) { caret = place; };
  KW_Edit text, digits, password;
  text.SetBounds(Rect::At(100, 800, 300, 40));
  digits.accepts_character = [](std::string_view c) { return c[0] >= '0' && c[0] <= '9'; };
  password.SetPasswordChar("*");
  // Each case puts some fields on the desktop and focuses one or none. Without a focus, the field
  // that the first key would go to decides, and one password among those shown is enough to keep
  // the input method off.
  const struct {
    const char* what;
    std::vector<KW_Edit*> shown;
    KW_Edit* focused;
    bool is_used;
  } cases[] = {{"text", {&text, &password}, &text, true},
               {"password", {&text, &password}, &password, false},
               {"digits", {&digits}, &digits, false},
               {"a field that waits for the first key", {&text}, nullptr, true},
               {"the first key may be a password's", {&text, &password}, nullptr, false},
               {"no field", {}, nullptr, false}};
  for (const auto& c : cases) {
    for (KW_Edit* field : c.shown) desktop.AddControl(*field);
    desktop.SetFocus(c.focused);
    focus.Update();
    EXPECT_EQ(is_used, c.is_used) << c.what;
    // The caret keeps its value from an earlier case when the input method is off, so its place is
    // looked at only when it is on.
    EXPECT_EQ(is_used && text.bounds().Contains({caret.left, caret.top}), c.is_used) << c.what;
    // The next case has to begin without these fields, as those that are merely shown count too.
    for (KW_Edit* field : c.shown) desktop.RemoveControl(*field);
  }
  RemoveServices();
}

TEST_F(StageFixture, TheInputMethodStartsAnewInAnotherField) {
  SoftKeyboard::Install(std::make_unique<LargeKeyboard>());
  KW_Desktop& desktop = stage_.manager().desktop();
  TextFocus focus(desktop);
  std::vector<bool> uses;
  focus.use_input_method = [&](bool use) { uses.push_back(use); };
  KW_Edit first, second;
  for (KW_Edit* field : {&first, &second}) desktop.AddControl(*field);
  for (KW_Edit* field : {&first, &first, &second}) {
    desktop.SetFocus(field);
    focus.Update();
  }
  // Setting the same field again only repeats the true. The change to the second field gives false
  // and then true, so whatever was being composed ends with the first.
  EXPECT_EQ(uses, (std::vector{true, true, false, true}));
  // The desktop belongs to the fixture and outlives the two fields, so they are taken off it
  // before they go out of scope.
  for (KW_Edit* field : {&first, &second}) desktop.RemoveControl(*field);
  RemoveServices();
}

}  // namespace
}  // namespace quorli
