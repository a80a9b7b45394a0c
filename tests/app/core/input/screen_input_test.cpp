/*
 * Sends presses, keys and text through the stage's input and checks which control answers. One
 * group of tests follows the focus: where Tab and the arrows lead, what typing and pasting do to a
 * field, and when Escape leaves it. The other is about time: a click or key that was aimed at what
 * stood there before must not press what has just appeared or changed, but has to count again soon
 * after. Some tests use the short commands of Do, others call the input directly where the exact
 * order of events matters.
 */
#include "app/core/input/screen_input.h"

#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "tests/app/core/stage_fixture.h"
#include "tests/support/memory_clipboard.h"
#include "texts/common.h"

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
  // The long press turns the press into a right one, so the release that follows must not click.
  // The plain pair below shows that the next left click isn't lost.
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
  // Three pixels in from the plate's corner, where a press has to reach the field all the same.
  const Point corner{plate.left() + 3, plate.top() + 3};
  stage_.input().PointerDown(0, corner);
  stage_.input().PointerUp(0, corner);
  EXPECT_TRUE(form.project().Find("NameEdit")->focused());
}

TEST_F(StageFixture, TabReadsTheFormFromItsFirstField) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto* button = form.project().Find<KW_BitButton>("SaveButton");
  int clicks = 0;
  button->on_click = [&] { ++clicks; };
  Do("key=tab");
  EXPECT_TRUE(dynamic_cast<KW_EditBase*>(stage_.manager().desktop().focus()));
  // The limit ends the loop if Tab never gets to the button. The count of clicks fails then.
  for (int i = 0; i < 20 && !button->focused(); ++i) Do("key=tab");
  Do("key=enter");
  EXPECT_EQ(clicks, 1);
  Do("key=space");
  EXPECT_EQ(clicks, 2);
}

// A caret that blinks isn't enough to tell the password's field from the one above it.
TEST_F(StageFixture, LookFramesTheFieldThatWasReachedWithTheKeys) {
  auto& form = Open<TestPage>("gallery_form.xml");
  const KW_Control& name = *form.project().Find("NameEdit");
  const Rect plate = form.project().Find("NamePlate")->bounds();
  const auto has_frame = [&] {
    stage_.Wait(0.1f);
    const PixelBuffer pixels = stage_.ReadPixels();  // the lowest row comes first
    // Rows count from below and the form's places from above, so the height is turned round. The
    // pixel lies just inside the plate's left edge, halfway down.
    const uint8_t* const row = pixels.Row(pixels.height - (plate.top + plate.bottom) / 2);
    const uint8_t* const edge = row + (plate.left + 1) * pixels.channels;
    // Grey has equal parts of red and blue, so a large difference between them means a coloured
    // frame.
    return std::abs(edge[0] - edge[2]) > 50;  // the plate's own is grey
  };
  stage_.input().PointerDown(0, {name.left(), name.top()});
  stage_.input().PointerUp(0, {name.left(), name.top()});
  stage_.input().Text("x");
  EXPECT_TRUE(name.focused());
  EXPECT_FALSE(has_frame());
  // The field has the focus already, so the condition can only be asked after the first Tab. From
  // there Tab goes round the form until it is back.
  do {
    stage_.input().KeyDown(KeyCode::kTab);
  } while (!name.focused());
  EXPECT_TRUE(has_frame());
}

TEST_F(StageFixture, TheArrowsLeadFromButtonToButton) {
  auto& form = Open<TestPage>("gallery_form.xml");
  bool is_confirmed = false;
  form.Confirm("?", [&] { is_confirmed = true; });
  Do("key=right");
  Do("key=enter");
  EXPECT_FALSE(is_confirmed);
  form.Confirm("?", [&] { is_confirmed = true; });
  stage_.Wait(1);
  // One step to the right and one back end on the button that confirms.
  Do("key=right");
  Do("key=left");
  Do("key=enter");
  EXPECT_TRUE(is_confirmed);
}

TEST_F(StageFixture, TabScrollsToWhatLiesBelowTheWindow) {
  auto& form = Open<TestPage>("gallery_form.xml");
  form.SetScrollBar(form.project().Find<KW_Scrollbar>("ScrollBar"));
  KW_Control& button = *form.project().Find("SaveButton");
  const int window_bottom = stage_.manager().GetScreenSize().height;
  // If the button were in sight from the start, nothing would have to scroll and the test would
  // prove nothing.
  ASSERT_GT(button.top(), window_bottom);
  button.on_click = [] {};
  form.project().Find("PublicSwitch")->SetFocus();
  for (int i = 0; i < 5 && !button.focused(); ++i) Do("key=tab");
  stage_.Wait(0.5f);
  EXPECT_TRUE(button.focused());
  EXPECT_LE(button.bottom(), window_bottom);
}

TEST_F(StageFixture, TabGoesOnFromTheButtonThatWasClicked) {
  auto& form = Open<TestPage>("gallery_form.xml");
  const auto& name = *form.project().Find<KW_EditBase>("NameEdit");
  auto& button = *form.project().Find<KW_BitButton>("SaveButton");
  // Beside the field, as a button that checks it.
  button.SetBounds(Rect::At(name.right() + 1, name.top(), 20, name.height()));
  button.BringToFront();
  Do("click=NameEdit");
  Do("click=SaveButton");
  EXPECT_FALSE(name.focused());
  // The button now stands beside NameEdit, so the stop after it is IntroEdit, and not the form's
  // first field again.
  Do("key=tab");
  EXPECT_TRUE(form.project().Find("IntroEdit")->focused());

  // Likewise from one that hides itself.
  button.on_click = [&] { button.Hide(); };
  button.SetFocus();
  // The handler hides the button while it has the focus. The focus is gone then, but the place
  // from which Tab goes on is not.
  Do("key=enter");
  EXPECT_FALSE(button.focused());
  Do("key=tab");
  EXPECT_TRUE(form.project().Find("IntroEdit")->focused());
}

TEST_F(StageFixture, TabBeginsWithTheFirstButtonOfADialogWhereverItWasOpened) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto& dialog = Open<TestPage>("fishingresultui.xml", "dialog");
  // The dialog stays hidden until the click on the form's button shows it.
  dialog.SetVisible(false);
  KW_Control& first = *dialog.project().Find("YesButton");
  first.on_click = dialog.project().Find("NoButton")->on_click = [] {};
  auto& button = *form.project().Find<KW_BitButton>("SaveButton");
  // The button lies exactly where the dialog's first button will appear. If Tab went on from the
  // place of the click, it would pass over that one.
  button.SetBounds(first.bounds());
  button.BringToFront();
  button.on_click = [&] { form.ShowDialog(dialog); };
  Do("click=SaveButton");
  Do("key=tab");
  EXPECT_TRUE(first.focused());
}

// A price of 250 doesn't become 250300.
TEST_F(StageFixture, TypingReplacesTheLineThatTabHasLedTo) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto& price = *form.project().Find<KW_EditBase>("PriceEdit");
  auto& intro = *form.project().Find<KW_EditBase>("IntroEdit");
  // Fills the field, walks to it with Tab and types, so the result tells whether Tab has selected
  // the old text.
  const auto type_after_tab = [&](KW_EditBase& field, const std::string& text) {
    field.SetText("250");
    for (int i = 0; i < 20 && !field.focused(); ++i) Do("key=tab");
    Do("type=" + text);
    return field.text();
  };
  EXPECT_EQ(type_after_tab(intro, "300"), "250300") << "a longer text goes on";
  EXPECT_EQ(type_after_tab(price, "300"), "300");

  // Losing the focus drops the selection.
  form.Handle(UIEventId::kTypingStarted, [&](const UIEvent&) { return price.SetFocus(), true; });
  price.SelectAll();
  stage_.manager().desktop().SetFocus(nullptr);
  // The price is 300 and has no focus, so the 0 first brings the focus back and is then added. Had
  // the selection lived on, only the 0 would be left.
  Do("type=0");
  EXPECT_EQ(price.text(), "3000");
}

TEST_F(StageFixture, TabLeadsFromLinkToLinkAndEnterPressesThem) {
  auto& form = Open<TestPage>("loginselectui.xml");
  auto& text = *form.project().Find<KW_HTMLViewer>("InfoHTML");
  std::vector<std::string> pressed;
  text.on_link = [&](const std::string& link) { pressed.push_back(link); };
  text.Refresh();
  KW_Control& above = *form.project().Find("RegisterButton");
  KW_Control& below = *form.project().Find("ServiceButton");
  above.on_click = below.on_click = [] {};
  above.SetFocus();
  Do("key=tab");
  Do("key=enter");
  Do("key=tab");
  Do("key=enter");
  EXPECT_THAT(pressed, testing::ElementsAre("eula", "privacy"));
  // After the last link Tab leaves the text for the button below.
  Do("key=tab");
  EXPECT_TRUE(below.focused());

  // What lies below comes into sight.
  text.SetText("<a href=first>1</a><br>2<br>3<br>4<br>5<br><a href=last>6</a>");
  pressed.clear();
  above.SetFocus();
  stage_.Wait(0.1f);
  Do("key=tab");
  Do("key=tab");
  Do("key=enter");
  EXPECT_THAT(pressed, testing::ElementsAre("last"));

  // The pointer presses only what is under it, and once.
  text.SetText("<center>words <a href=link>a link</a> words</center>");
  text.SetFocusable(true);
  pressed.clear();
  // 150 to the left of the middle there is no link, while the middle itself is on one.
  Do("click=InfoHTML~-150,0");
  EXPECT_THAT(pressed, testing::IsEmpty());
  Do("click=InfoHTML");
  EXPECT_THAT(pressed, testing::ElementsAre("link"));
}

// The eye of the password would be in the way of who signs in.
TEST_F(StageFixture, TabLeavesTheButtonsInsideFieldsForTheEnd) {
  auto& form = Open<TestPage>("memberloginui.xml");
  std::vector<std::string> stops;
  for (const auto& object : form.project().objects()) object->control().on_click = [] {};
  // Ends at the eye or after 20 stops. The question for an empty list comes first because back()
  // needs an element.
  while (stops.size() < 20 && (stops.empty() || stops.back() != "EyeButton")) {
    Do("key=tab");
    const KW_Control* const focus = stage_.manager().desktop().focus();
    // The result of the search isn't checked, so the focus has to be on a control of this form at
    // each stop.
    stops.push_back(form.project().FindObjectByControl(focus)->name());
  }
  EXPECT_THAT(stops, testing::ElementsAre("AccountEdit", "PassEdit", "AccountSwitch", "PassSwitch",
                                          "LoginButton", "RegisterButton", "ResetPwdButton",
                                          "ServiceButton", "ClearAccountPanel", "ClearPassPanel",
                                          "EyeButton"));
}

TEST_F(StageFixture, EscapeLeavesAFieldOnlyAfterItWasUsed) {
  auto& form = Open<TestPage>("gallery_form.xml");
  KW_Control& field = *form.project().Find("NameEdit");
  int backs = 0;
  form.Handle(UIEventId::kBackRequested, [&](const UIEvent&) { return ++backs; });
  field.SetFocus();
  Do("key=escape");
  EXPECT_EQ(backs, 1);
  // Once something is typed, the first Escape only takes the focus away and backs stays at 1. The
  // next one brings the question whether to discard the input.
  Do("type=x");
  Do("key=escape");
  EXPECT_FALSE(field.focused());
  EXPECT_EQ(backs, 1);
  Do("key=escape");
  EXPECT_EQ(ReadMessage(), GetText(Text::AskDiscardInput));
  EXPECT_EQ(backs, 2);
}

TEST_F(StageFixture, ATextIsPastedWhereTypingWouldStart) {
  auto clipboard = std::make_unique<MemoryClipboard>();
  clipboard->text = "早安";
  SetClipboard(std::move(clipboard));
  auto& form = Open<TestPage>("gallery_form.xml");
  auto& field = *form.project().Find<KW_EditBase>("NameEdit");
  field.SetText("");
  form.Handle(UIEventId::kTypingStarted, [&](const UIEvent&) { return field.SetFocus(), true; });
  stage_.input().KeyDown(KeyCode::kControl);
  // The first round finds no focus and has to start the typing, the second finds the field
  // focused. Control stays down for both, and each pastes the text once.
  for (int i = 0; i < 2; ++i) {
    stage_.input().KeyDown(KeyCode{'V'});
    stage_.input().KeyUp(KeyCode{'V'});
  }
  EXPECT_EQ(field.text(), "早安早安");
  SetClipboard(nullptr);
}

TEST_F(StageFixture, TwoClicksSelectAWordAndThreeAllOfTheText) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto& field = *form.project().Find<KW_EditBase>("NameEdit");
  field.SetText("long words");
  const Point place{field.left() + 10, (field.top() + field.bottom()) / 2};
  const auto click = [&] {
    stage_.input().PointerDown(0, place);
    stage_.input().PointerUp(0, place);
  };
  // The clicks themselves arrive before the call that names them double or triple. The place is 10
  // from the field's left edge, which is on the first word.
  click();
  click();
  stage_.input().DoubleClick(place);
  EXPECT_EQ(field.GetSelectedText(), "long");
  click();
  stage_.input().TripleClick(place);
  EXPECT_EQ(field.GetSelectedText(), "long words");
}

TEST_F(StageFixture, WhatComesLateIsSeenBeforeItIsPressed) {
  auto& form = Open<TestPage>("gallery_form.xml");
  int clicks = 0;
  form.project().Find<KW_BitButton>("SaveButton")->on_click = [&] { ++clicks; };
  Do("click=SaveButton");
  EXPECT_EQ(clicks, 1);
  stage_.manager().desktop().ExpectSurprise();
  // The tries at about 0 and 0.55 seconds are ignored, the one at about 1.1 counts. Ignored
  // presses must not put that moment off for good.
  for (int i = 0; i < 2; ++i) {
    Do("click=SaveButton");
    Do("key=enter");
    EXPECT_EQ(clicks, 1);
    stage_.Wait(0.55f);
  }
  Do("click=SaveButton");
  EXPECT_EQ(clicks, 2) << "also for whoever goes on pressing";
}

// What opens after the first click isn't what the others were aimed at.
TEST_F(StageFixture, QuickClicksCountOnlyWhereTheFirstDid) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto& button = *form.project().Find<KW_BitButton>("SaveButton");
  // Fills the window, so that the button lies behind whatever a question covers.
  button.SetBounds({0, 0, 640, 960});
  button.BringToFront();
  int clicks = 0;
  int yes = 0;
  bool asks = false;
  button.on_click = [&] {
    ++clicks;
    if (asks) form.Confirm("?", [&] { ++yes; });
  };
  const auto click = [&](Point place, int count) {
    stage_.input().PointerDown(0, place, count);
    stage_.input().PointerUp(0, place);
  };
  const auto triple_click = [&](Point place) {
    for (int count = 1; count <= 3; ++count) click(place, count);
  };
  // Nothing changes under the pointer here, so all three clicks count.
  triple_click({320, 480});
  EXPECT_EQ(clicks, 3);

  asks = true;
  form.Confirm("?", [&] { ++yes; });
  const Rect place = form.FindChild("MessageBox")->project().Find("YesButton")->bounds();
  const Point middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
  // The first click answers the question and closes it. The second and third fall on the button
  // behind, where the series didn't begin, so clicks stays at 3.
  triple_click(middle);
  EXPECT_EQ(yes, 1);
  EXPECT_EQ(clicks, 3) << "the button behind the question";
  stage_.Wait(0.1f);
  // Now the first click is the button's and opens a question with Yes under the pointer. The other
  // two must not answer it.
  triple_click(middle);
  EXPECT_EQ(clicks, 4);
  EXPECT_EQ(yes, 1) << "the question that the button asks";
  stage_.Wait(0.6f);
  // Still the same series by its count of 4, but 0.6 seconds later, which is long enough for the
  // question to have been seen.
  click(middle, 4);
  EXPECT_EQ(yes, 2) << "by now the user has seen it";
}

// A slow double click is two clicks for the system.
TEST_F(StageFixture, AButtonThatHasJustBecomeAnotherIsntPressed) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto& button = *form.project().Find<KW_BitButton>("SaveButton");
  auto& other = *form.project().Find<KW_BitButton>("CancelButton");
  // Both buttons share one place, and only one of them is shown at a time.
  other.SetBounds(button.bounds());
  const std::string caption = button.caption();
  int clicks = 0, other_clicks = 0;
  other.on_click = [&] { ++other_clicks; };
  // Clicks twice, half a second apart, the second time on whichever button is there by then.
  const auto click_slowly_twice = [&] {
    Do("click=SaveButton");
    stage_.Wait(0.5f);
    Do(button.visible() ? "click=SaveButton" : "click=CancelButton");
  };
  other.Hide();
  button.on_click = [&] { ++clicks; };
  click_slowly_twice();
  EXPECT_EQ(clicks, 2);

  // The first click changes the caption, so the second comes too early and is dropped: 2 becomes
  // 3, not 4. Another half second later a click counts again.
  button.on_click = [&] {
    ++clicks;
    button.SetCaption("?");
  };
  button.SetCaption(caption);
  stage_.Wait(1);
  click_slowly_twice();
  EXPECT_EQ(clicks, 3) << "it says something else";
  stage_.Wait(0.5f);
  Do("click=SaveButton");
  EXPECT_EQ(clicks, 4) << "by now the user has read it";

  button.on_click = [&] {
    button.Hide();
    other.Show();
  };
  stage_.Wait(1);
  click_slowly_twice();
  EXPECT_EQ(other_clicks, 0) << "it has taken the place of the pressed one";
  stage_.Wait(0.5f);
  Do("click=CancelButton");
  EXPECT_EQ(other_clicks, 1);
}

// The same for keys that are held or pressed twice.
TEST_F(StageFixture, AHastyKeyAnswersNothingThatHasJustAppeared) {
  auto& form = Open<TestPage>("gallery_form.xml");
  auto& button = *form.project().Find<KW_BitButton>("SaveButton");
  int yes = 0;
  button.on_click = [&] { form.Confirm("?", [&] { ++yes; }); };
  auto& field = *form.project().Find<KW_EditBase>("NameEdit");
  form.Handle(UIEventId::kTypingStarted, [&](const UIEvent&) { return field.SetFocus(), true; });
  const std::string name = field.text();
  // A held key arrives as more presses with again set. Space also brings its text, so both ways in
  // which it could do something are tried.
  const auto press = [&](KeyCode key, bool again) {
    stage_.input().KeyDown(key, again);
    if (key == KeyCode::kSpace) stage_.input().Text(" ");
    stage_.input().KeyUp(key);
  };
  for (const KeyCode key : {KeyCode::kEnter, KeyCode::kSpace}) {
    yes = 0;
    stage_.Wait(0.1f);
    button.SetFocus();
    // The first press opens the question and the two repeats are ignored. A press that isn't a
    // repeat answers it without further waiting.
    press(key, /*again=*/false);
    press(key, /*again=*/true);
    press(key, /*again=*/true);
    EXPECT_EQ(yes, 0);
    press(key, /*again=*/false);
    EXPECT_EQ(yes, 1) << "by now the user has seen it";
  }
  // The spaces were meant for the button. None of them may have started the typing in the field.
  EXPECT_EQ(field.text(), name);

  field.SetFocus();
  // In a field a held key does write: one press and two repeats make three spaces.
  for (const bool again : {false, true, true}) press(KeyCode::kSpace, again);
  EXPECT_EQ(field.text(), name + "   ");

  // Enter leads through a form, but not while it is held: at its end the form is sent.
  auto& next = *form.project().Find<KW_EditBase>("EmailEdit");
  int sent = 0;
  field.on_key_down = [&](KeyCode) { return next.SetFocus(), true; };
  next.on_key_down = [&](KeyCode) { return ++sent, true; };
  field.SetFocus();
  // The first Enter moves the focus to the next field. The repeats arrive there and must not send
  // the form.
  for (const bool again : {false, true, true}) stage_.input().KeyDown(KeyCode::kEnter, again);
  EXPECT_EQ(sent, 0);
  stage_.input().KeyUp(KeyCode::kEnter);
  // The key has been released in between, so this counts as a new press even though it is marked
  // as a repeat.
  stage_.input().KeyDown(KeyCode::kEnter, /*again=*/true);
  EXPECT_EQ(sent, 1);
}

// A picture that was pasted may arrive at any time, and Enter would send it.
TEST_F(StageFixture, EnterAfterATextAnswersNothingThatHasAppearedMeanwhile) {
  auto& form = Open<TestPage>("gallery_form.xml");
  Do("click=NameEdit");
  Do("type=x");
  int yes = 0;
  form.Confirm("?", [&] { ++yes; });
  // This Enter still belongs to the text that was being typed, so the question ignores it. The
  // next one answers, without any wait between them.
  Do("key=enter");
  EXPECT_EQ(yes, 0);
  Do("key=enter");
  EXPECT_EQ(yes, 1);
}

}  // namespace
}  // namespace quorli
