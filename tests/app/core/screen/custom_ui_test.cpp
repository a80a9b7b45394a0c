/*
 * Tests the behaviour that screens share: sliding to a child and back with a result, modal
 * dialogs, children made on demand, and forms that scroll and grow. A screen's result arrives in
 * its parent's answers as name=number. Slides take time, so the tests act, wait, and then look;
 * some look or act in the middle on purpose. The form tests share a fixture that ties a long form
 * to its scrollbar.
 */
#include "app/core/screen/custom_ui.h"

#include "app/core/list/option_list_ui.h"
#include "app/core/overlays/loading_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class CustomUITest : public StageFixture {
 protected:
  // A screen below that one, not shown yet.
  TestPage& AddChild(UI& parent, const std::string& name,
                     const std::string& layout = "gallery_parts.xml") {
    auto& child = stage_.manager().Create<TestPage>(layout, name);
    // Opened without being activated, it stays out of sight until its parent slides to it or it is
    // shown as a dialog.
    EXPECT_TRUE(child.Open(/*activate=*/false));
    parent.AddChild(child);
    return child;
  }
};

// --- From screen to screen ---

TEST_F(CustomUITest, SlidesFromScreenToScreenAndBack) {
  TestPage& first = Open<TestPage>();
  TestPage& second = AddChild(first, "second");
  TestPage& third = AddChild(second, "third");

  first.SlideOutTo(second);
  // Comes while the first slide is running and has no effect: second is what appears.
  first.SlideOutTo(third);
  Do("wait=0.05");
  // The old screen is already moving left while the new one isn't visible yet.
  EXPECT_LT(first.GetPosition().x, 0);
  EXPECT_FALSE(second.IsVisible());
  Do("wait=1");
  EXPECT_FALSE(first.IsVisible());
  EXPECT_TRUE(second.IsActive());

  second.SlideOutTo(third);
  Do("wait=1");
  third.FinishWith(DialogResult::kOk);
  // Leaving again changes nothing: the result given first stands, and the parent gets one answer,
  // third=1.
  third.SlideBack();
  third.SlideBack();
  Do("wait=1");
  EXPECT_TRUE(second.IsActive());
  EXPECT_THAT(second.answers, ElementsAre("third=1"));

  second.SlideBack();
  Do("wait=1");
  EXPECT_TRUE(first.IsActive());
  EXPECT_EQ(first.GetPosition(), Point());
  // Without a result given, the answer is 0.
  EXPECT_THAT(first.answers, ElementsAre("second=0"));
  EXPECT_FALSE(second.IsVisible());
  EXPECT_FALSE(third.IsVisible());
}

TEST_F(CustomUITest, TakesNoInputWhileItLeaves) {
  TestPage& page = Open<TestPage>("gallery_parts.xml");
  TestPage& next = AddChild(page, "next");
  const auto& notice = *page.project().Find<KW_CheckBox>("NoticeCheck");
  page.SlideOutTo(next);
  // Here the click has to be refused, so its result is checked directly.
  EXPECT_FALSE(stage_.Do("click=NoticeCheck"));
  EXPECT_TRUE(notice.checked());
  Do("wait=1");
  next.SlideBack();
  Do("wait=1");
  Do("click=NoticeCheck");
  EXPECT_FALSE(notice.checked());
}

TEST_F(CustomUITest, TheKeysGoOnWhereTheyWereWhenTheUserComesBack) {
  TestPage& page = Open<TestPage>("gallery_form.xml");
  TestPage& next = AddChild(page, "next");
  for (const bool is_field : {false, true}) {
    KW_Control& left = *page.project().Find(is_field ? "NameEdit" : "SaveButton");
    if (!left.on_click) left.on_click = [] {};
    left.SetFocus();
    page.SlideOutTo(next);
    Do("wait=1");
    next.SlideBack();
    Do("wait=1");
    // A button gets the focus back, a text field doesn't.
    EXPECT_EQ(left.focused(), !is_field);
  }
}

// Nobody waits with typing until a page has come.
TEST_F(CustomUITest, KeepsWhatIsTypedForThePageThatComes) {
  LoadingUI& loading = stage_.manager().Create<LoadingUI>();
  loading.Open(/*activate=*/false);
  TestPage& page = Open<TestPage>("gallery_form.xml");
  auto& draft = *page.project().Find<KW_EditBase>("NameEdit");
  TestPage& next = AddChild(page, "next", "gallery_form.xml");
  auto& field = *next.project().Find<KW_EditBase>("NameEdit");
  // This is how a page claims the kept keys: it focuses a field and returns true for handled.
  next.Handle(UIEventId::kTypingStarted, [&](const UIEvent&) { return field.SetFocus(), true; });
  auto& list = page.manager().Create<OptionListUI>();
  ASSERT_TRUE(list.Open(/*activate=*/false));
  page.AddChild(list);
  list.AddOption("next");

  const auto open = [&] { page.SlideOutTo(next); };
  const auto set_busy = [&](bool busy) { page.manager().PostEvent(UIEventId::kBusyChanged, busy); };
  // In each case begin starts the way to the next page and choice is what gets clicked on that
  // way. With asks_server the page opens only when the typing is over.
  const struct {
    const char* way;
    std::function<void()> begin;
    const char* choice;  // clicked then
    bool asks_server;
  } cases[] = {
      {"at once", open, nullptr, false},
      {"from a menu", [&] { page.ShowMenu({{"next", open}}); }, "next", false},
      {"from a menu, by a call", [&] { page.ShowMenu({{"next", [&] { set_busy(true); }}}); },
       "next", true},
      {"from a list with a search", [&] { page.ShowDialog(list, open); }, "next", false},
      {"from a question", [&] { page.Confirm("?", open); }, "YesButton", false},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.way);
    draft.SetText("");
    field.SetText("");
    // Typing starts in the old page's field, so keys that aren't held back would show up in draft.
    draft.SetFocus();
    test.begin();
    if (test.choice) {
      stage_.Wait(0.5f);
      Do("click=" + std::string(test.choice));
    }
    // Twenty keys over about a second, long enough to span the slide. Every fourth from i = 1 is a
    // space in place of its letter: a, space, c, d, e, space, g and so on, without b, f, j, n and
    // r.
    for (int i = 0; i < 20; ++i) {
      Do(i % 4 == 1 ? "key=space" : "type=" + std::string(1, static_cast<char>('a' + i)));
      stage_.Wait(0.05f);
    }
    // All twenty keys were pressed before the page is even asked for, so every one had to be kept.
    if (test.asks_server) {
      open();
      set_busy(false);
    }
    stage_.Wait(1);
    EXPECT_EQ(field.text(), "a cde ghi klm opq st");
    EXPECT_EQ(draft.text(), "");
    EXPECT_TRUE(next.HasUnsavedInput());
    next.SetVisible(false);
    page.SetActive(true);
    stage_.Wait(0.1f);
  }
}

TEST_F(CustomUITest, LeadsBackEvenWhenTheNextScreenHasClosed) {
  TestPage& page = Open<TestPage>();
  TestPage& next = Open<TestPage>("gallery_parts.xml", "next");
  next.SetParentScreen(&page);
  next.SlideBack();
  // The parent closes in the middle of the slide. The child must still leave, and its pointer to
  // the parent must become null.
  page.Close();
  Do("wait=1");
  EXPECT_FALSE(next.IsVisible());
  EXPECT_EQ(next.GetParentScreen(), nullptr);
}

TEST_F(CustomUITest, DialogsStandBeforeWhateverAppearsLater) {
  TestPage& page = Open<TestPage>();
  TestPage& bars = Open<TestPage>("gallery_parts.xml", "bars");
  bars.SetFlag(UI::kTopMost, true);
  TestPage& dialog = AddChild(page, "dialog");
  dialog.ShowModal();
  // Opened after the dialog, and bars is topmost as well; still the dialog has to be in front.
  Open<TestPage>("gallery_texts.xml", "late");
  const KW_Control* const front = stage_.manager().desktop().ControlAt(320, 480);
  EXPECT_EQ(stage_.manager().FindUIByControl(front), &dialog);
  dialog.SetVisible(false);
  // The flag goes with the dialog's showing, so it doesn't stay above others later.
  EXPECT_FALSE(dialog.TestFlag(UI::kTopMost));
}

TEST_F(CustomUITest, MakesChildrenWhenTheyAreNeeded) {
  TestPage& page = Open<TestPage>();
  LazyScreen<TestPage> child(page);
  // IfMade only looks, while the dereference below makes the child, opens it and attaches it to
  // the page.
  EXPECT_EQ(child.IfMade(), nullptr);
  TestPage& made = *child;
  EXPECT_TRUE(made.IsOpen());
  EXPECT_FALSE(made.IsVisible());
  EXPECT_EQ(made.parent(), &page);
  EXPECT_EQ(&*child, &made);
  made.Close();
  EXPECT_EQ(child.IfMade(), nullptr);
  // After Close the holder has forgotten the old child, and the next use makes another.
  EXPECT_TRUE(child->IsOpen());
}

// --- Long forms ---

class FormTest : public CustomUITest {
 protected:
  FormTest() {
    form_.SetScrollBar(&bar_);
    form_.project().Find("SaveButton")->on_click = [this] { ++saved_; };
    Do("wait=0.1");
  }

  const KW_Control& Find(const char* name) { return *form_.project().Find(name); }

  TestPage& form_ = Open<TestPage>("gallery_form.xml");
  KW_Scrollbar& bar_ = *form_.project().Find<KW_Scrollbar>("ScrollBar");
  int saved_ = 0;
};

TEST_F(FormTest, ADragScrollsAndATapClicks) {
  const auto& notice = *form_.project().Find<KW_CheckBox>("NoticeSwitch");
  Do("hover=NoticeSwitch");
  Do("drag=0,-150");
  EXPECT_TRUE(notice.checked()) << "a drag over the switch";
  EXPECT_LT(form_.GetPosition().y, -100);
  Do("wait=3");
  Do("hover=NoticeSwitch");
  // Four pixels still count as a tap, so this one turns the switch off.
  Do("drag=0,-4");
  EXPECT_FALSE(notice.checked()) << "a hand that isn't quite still";

  Do("drag=0,-900");
  Do("wait=3");
  // The drag is longer than the way left and stops at the end: the window's 960 less the form's
  // height, a negative number.
  EXPECT_EQ(form_.GetPosition().y, 960 - form_.client_size().height);
  Do("click=SaveButton");
  EXPECT_EQ(saved_, 1);
  Do("wheel=20");
  Do("wait=0.5");
  EXPECT_EQ(form_.GetPosition().y, 0);
}

TEST_F(FormTest, WhatFitsDoesNotScroll) {
  form_.SetClientSize(640, 960);
  // Set again after the change of size; a form exactly as high as the window has nothing to
  // scroll.
  form_.SetScrollBar(&bar_);
  Do("hover=NoticeSwitch");
  Do("drag=0,-150");
  Do("wheel=-3");
  Do("wait=0.5");
  EXPECT_EQ(form_.GetPosition().y, 0);
}

TEST_F(FormTest, ScrollsToTheFieldThatIsWrittenIn) {
  KW_Control& email = *form_.project().Find("EmailEdit");
  ASSERT_GT(email.top(), 600);
  email.SetFocus();
  form_.SendEvent(UIEventId::kKeyboardShown, 500);
  Do("wait=0.1");
  // The keyboard takes 500 of the window's 960, and the field comes to rest right above it: 960 -
  // 500 = 460.
  EXPECT_EQ(email.bottom(), 460);
  form_.SendEvent(UIEventId::kKeyboardHidden);
  form_.project().Find("NameEdit")->SetFocus();
  form_.KeepFocusVisible(/*force=*/true);
  Do("wait=0.1");
  EXPECT_GE(Find("NameEdit").top(), 0);
}

TEST_F(FormTest, GrowsWithTheTextInAField) {
  auto& intro = *form_.project().Find<KW_RichEdit>("IntroEdit");
  // The fixture doesn't fit the field by itself; this makes each SetText below do so.
  intro.on_text_changed = [&] { form_.FitEditToText(intro); };
  const auto gap = [&](const char* below) { return Find(below).top() - intro.bottom(); };
  form_.FitEditToText(intro);
  const int height = form_.client_size().height;
  const int max = bar_.max();
  const int to_price = gap("PriceEdit");
  const int plate = Find("IntroPlate").height();

  intro.SetText("一\n二\n三\n四");
  // Four lines where there was one: the field's plate, the form and the scroll range all grow by
  // three lines, and what stands below moves down by as much.
  const int growth = 3 * intro.line_height();
  EXPECT_EQ(intro.height(), 4 * intro.line_height());
  EXPECT_EQ(Find("IntroPlate").height(), plate + growth);
  EXPECT_EQ(gap("PriceEdit"), to_price);
  EXPECT_EQ(form_.client_size().height, height + growth);
  EXPECT_EQ(bar_.max(), max + growth);

  intro.SetText("");
  // An empty field keeps the height of one line.
  EXPECT_EQ(form_.client_size().height, height);
  EXPECT_EQ(bar_.max(), max);
}

TEST_F(FormTest, HasRoomForItsTextsInEachWidth) {
  auto& intro = *form_.project().Find<KW_RichEdit>("IntroEdit");
  std::string text;
  // No line breaks, so the number of lines depends on the width alone.
  for (int i = 0; i < 100; ++i) text += "字";
  intro.SetText(text);
  form_.FitEditToText(intro);
  // Each width differs from the one before, starting from 640. Resize alone must fit the field
  // again, as no text changes here.
  for (const int width : {480, 900, 640}) {
    const int lines = intro.line_count();
    stage_.manager().Resize(width, 960);
    EXPECT_NE(intro.line_count(), lines);
    EXPECT_EQ(intro.height(), intro.line_count() * intro.line_height());
  }
}

}  // namespace
}  // namespace quorli
