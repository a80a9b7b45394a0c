/*
 * Opens small test screens on a desktop of 640 by 960 pixels and checks how they take the focus,
 * block each other as dialogs, queue their questions, stack and move. A test writes its layouts to
 * a temporary folder, opens screens from them and then clicks, shows or hides them. The outcome is
 * read from the state of the screens and from the log they share. Since the log keeps growing, a
 * test empties it with TakeLog before a step whose lines it wants to see alone.
 */
#include "kit/ui/screen/ui.h"

#include <map>

#include "tests/kit/ui/screen_test.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class UITest : public ScreenTest {
 protected:
  // A screen that can ask questions.
  TestScreen& OpenAsking() {
    // The hook has to be set before the first question: without it CreateMessageBox gives null and
    // ShowMessageBox returns false.
    TestScreen& screen = Open("page");
    screen.create_message_box = [this] {
      auto& box = manager_.Create<TestMessageBox>();
      // The buttons all start at the left edge 0 but have the widths 100, 100, 60 and 80, so their
      // final places show that the box lines them up by width.
      EXPECT_TRUE(box.LoadProject(WriteLayout("box", {{"Anchor", {100, 0, 500, 300}},
                                                      {"Ok", {0, 200, 100, 240}},
                                                      {"Cancel", {0, 200, 100, 240}},
                                                      {"Yes", {0, 200, 60, 240}},
                                                      {"No", {0, 200, 80, 240}}})));
      return &box;
    };
    screen.SetActive(true);
    // Drops the lines about showing and activating, so a test starts with an empty log.
    TakeLog();
    return screen;
  }

  // Gives the key of the question on show. A box that doesn't exist and one that is hidden both
  // count as "none". The cast holds because the hook in OpenAsking makes no other type of box.
  std::string Question(UI& screen) {
    auto* box = static_cast<TestMessageBox*>(screen.FindChild("MessageBox"));
    return box && box->IsVisible() ? box->request().key : "none";
  }
  // Needs a box to be there already, as the result of FindChild is used unchecked.
  void Answer(UI& screen, std::string_view button) {
    Click(*screen.FindChild("MessageBox"), button);
  }
};

TEST_F(UITest, OpensWithTheAreaOfItsControls) {
  TestScreen& screen = Open("page", {{"A", {20, 30, 120, 60}}, {"B", {10, 40, 60, 200}}});
  // Without an anchor the area is the union of the controls: left 10 from B, top 30 from A, right
  // 120 from A and bottom 200 from B, which makes 110 by 170.
  EXPECT_EQ(screen.GetPosition(), (Point{10, 30}));
  EXPECT_EQ(screen.client_size(), (Size{110, 170}));
  EXPECT_FALSE(screen.IsVisible());
  EXPECT_FALSE(screen.LoadProject(folder_ / "page")) << "opened twice";

  TestScreen& with_anchor = Open("anchor", {{"Anchor", {5, 6, 85, 96}}, {"B", {0, 0, 60, 200}}});
  // The anchor alone sets the area, 85 - 5 by 96 - 6, although B reaches further down.
  EXPECT_EQ(with_anchor.GetPosition(), (Point{5, 6}));
  EXPECT_EQ(with_anchor.client_size(), (Size{80, 90}));
  EXPECT_EQ(Open("empty", {}).client_size(), kDesktop);

  // No layout was written under this name, so loading fails. The object can still be called, but
  // it can't be shown and isn't found by its name.
  UI& missing = manager_.Create<TestScreen>("missing");
  EXPECT_FALSE(missing.LoadProject(folder_ / "missing"));
  missing.SetVisible(true);
  missing.SetActive(true);
  EXPECT_FALSE(missing.IsVisible());
  EXPECT_EQ(manager_.FindUI("missing"), nullptr);
}

TEST_F(UITest, ActivatingShowsRaisesAndFocuses) {
  TestScreen& below = Open("below", {{"Ok", {0, 0, 100, 100}}});
  TestScreen& above = Open("above");
  below.SetActive(true);
  above.SetActive(true);
  EXPECT_THAT(TakeLog(), ElementsAre("below shown", "below active", "above shown", "above active"));
  EXPECT_THAT(Stack(), ElementsAre("above", "below"));
  EXPECT_TRUE(above.IsActive());

  above.SetVisible(false);
  EXPECT_TRUE(below.IsActive()) << "the front-most with dialog buttons";
  // The next screen becomes active before the hidden one is told that it no longer is.
  EXPECT_THAT(TakeLog(), ElementsAre("above hidden", "below active", "above inactive"));

  // A screen that can't have the focus doesn't take it from the active one, even when it is
  // activated itself.
  below.SetFlag(UI::kFocusable, false);
  above.SetActive(true);
  below.SetActive(true);
  EXPECT_TRUE(above.IsActive());
}

// --- Dialogs ---

TEST_F(UITest, ADialogDisablesItsParentsAndReportsItsResult) {
  TestScreen& page = Open("page");
  TestScreen& first = OpenDialog("first", page);
  // The second dialog is a child of the first, not of the page, so the two block in a chain:
  // second holds first, and first holds page.
  TestScreen& second = OpenDialog("second", first);
  page.SetActive(true);
  first.ShowModal();
  second.ShowModal();
  EXPECT_FALSE(page.IsEnabled());
  EXPECT_FALSE(first.IsEnabled());
  TakeLog();

  Click(second, "Ok");
  EXPECT_TRUE(first.IsEnabled());
  EXPECT_FALSE(page.IsEnabled()) << "the first dialog is still there";
  EXPECT_TRUE(first.IsActive());
  // The line names the parent that is told, then the dialog, then the result as a number: Ok gives
  // 1, Close gives 0.
  EXPECT_EQ(log_.back(), "first second answers 1");

  Click(first, "Close");
  EXPECT_TRUE(page.IsEnabled());
  EXPECT_TRUE(page.IsActive());
  EXPECT_EQ(log_.back(), "page first answers 0");
}

// Unlike a chain, both dialogs belong to the page here. Answering one must not enable the page
// while the other is still open; the focus goes to the remaining dialog instead.
TEST_F(UITest, AParentWaitsForAllOfItsDialogs) {
  TestScreen& page = Open("page");
  TestScreen& sheet = OpenDialog("sheet", page);
  TestScreen& question = OpenDialog("question", page);
  page.SetActive(true);
  sheet.ShowModal();
  question.ShowModal();

  Click(question, "Ok");
  EXPECT_FALSE(page.IsEnabled());
  EXPECT_TRUE(sheet.IsActive());
  Click(sheet, "Ok");
  EXPECT_TRUE(page.IsEnabled());
}

TEST_F(UITest, OnlyHidingADialogReportsAndEnables) {
  TestScreen& page = Open("page");
  page.SetVisible(true);
  TestScreen& dialog = OpenDialog("dialog", page);
  dialog.ShowModal();
  dialog.SetVisible(false);
  EXPECT_EQ(log_.back(), "page dialog answers 0");

  // SetVisible shows the screen without making it modal, so hiding it again has no result to
  // report to the page.
  dialog.SetVisible(true);
  TakeLog();
  dialog.SetVisible(false);
  EXPECT_THAT(TakeLog(), ElementsAre("dialog hidden")) << "it wasn't shown as a dialog";

  dialog.ShowModal();
  TakeLog();
  // Closing a modal dialog hides it without an answer for the page, yet the page must be released,
  // or it would stay disabled for good.
  dialog.Close();
  EXPECT_THAT(TakeLog(), ElementsAre("dialog hidden", "dialog closed"));
  EXPECT_TRUE(page.IsEnabled());
}

TEST_F(UITest, TheFrontDialogHasTheInputAndReturnsTheFocus) {
  TestScreen& page = Open("page", {{"Panel", {0, 0, 600, 900}}});
  TestScreen& bar = Open("bar", {{"Focus", {0, 800, 600, 900}}});
  page.AddChild(bar);
  // The overlay covers only 10 by 10 pixels in the corner, so it can't catch the click at (50,
  // 850) that is meant for the field.
  TestScreen& overlay = Open("overlay", {{"Panel", {0, 0, 10, 10}}});
  overlay.SetFlag(UI::kOverlay, true);
  TestScreen& dialog = OpenDialog("dialog", page);
  TestScreen& panel = Open("panel", {{"Focus", {300, 0, 400, 100}}});
  dialog.AddChild(panel);
  page.SetActive(true);
  bar.SetActive(true);
  KW_Control& field = ControlOf(bar, "Focus");
  ASSERT_TRUE(field.focused());
  int clicks = 0;
  field.on_click = [&] { ++clicks; };
  std::string typed;
  field.on_char = [&](std::string_view text) { typed += text; };
  std::vector<std::string> asked;
  for (TestScreen* screen : {&page, &bar, &overlay, &dialog, &panel}) {
    screen->on_event = [&asked, screen](const UIEvent&) {
      asked.push_back(screen->name());
      // Returning false leaves the event unhandled, so it goes on to the other screens and the
      // list shows everyone who may get it.
      return false;
    };
  }
  // The character is sent before SetFocus on purpose. In the second run it reaches the field only
  // if hiding the dialog gave the focus back by itself.
  const auto use_everything = [&] {
    manager_.SendEvent({UIEventId::kBackRequested});
    manager_.desktop().Char("x");
    field.SetFocus();
    // A real press at a point is used here because Click calls the control directly and would get
    // past the blocking that is being tested.
    manager_.MouseDown(MouseButton::kLeft, 50, 850);
    manager_.desktop().MouseUp(MouseButton::kLeft, 50, 850);
  };

  dialog.ShowModal();
  panel.SetVisible(true);
  use_everything();
  // Page and bar lie behind the dialog and aren't asked. The dialog, its child panel and the
  // overlay still are.
  EXPECT_THAT(asked, testing::UnorderedElementsAre("overlay", "dialog", "panel"));
  EXPECT_EQ(clicks, 0);
  EXPECT_EQ(typed, "");

  dialog.SetVisible(false);
  EXPECT_TRUE(field.focused());
  asked.clear();
  use_everything();
  EXPECT_EQ(asked.size(), 5u);
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(typed, "x");
}

TEST_F(UITest, ADialogHasItsFocusAgainOnlyWhenItComesBackFromTheNextOne) {
  TestScreen& page = Open("page");
  TestScreen& offer = OpenDialog("offer", page);
  TestScreen& price = OpenDialog("price", page);
  TestScreen& question = OpenDialog("question", page);
  std::map<std::string, UI*> next;
  page.on_log = [&](const std::string& line) {
    // Opens the next dialog from inside the report of the last one. The check with contains keeps
    // the operator from adding a null screen for every other line.
    if (next.contains(line)) next[line]->ShowModal();
  };
  KW_Control& button = ControlOf(offer, "Ok");
  button.SetFocusable(true);
  const auto take_offer = [&] {
    button.SetFocus();
    Click(offer, "Ok");
  };
  offer.ShowModal();
  EXPECT_FALSE(button.focused());

  // The dialogs form a path: offer leads to price and price to question; closing the question
  // leads back to price, and closing price back to offer.
  next = {{"page offer answers 1", &price},
          {"page price answers 1", &question},
          {"page question answers 0", &price},
          {"page price answers 0", &offer}};
  // The second round shows that coming back once leaves the focus handling ready for the same path
  // again.
  for (int i = 0; i < 2; ++i) {
    take_offer();
    Click(price, "Ok");
    Click(question, "Close");
    EXPECT_FALSE(button.focused());
    Click(price, "Close");
    EXPECT_TRUE(button.focused());
  }

  take_offer();
  // With no follower left, Ok on the price ends the path. After an update the offer opens as a new
  // one, without the focus remembered from before.
  next = {};
  Click(price, "Ok");
  manager_.Update(0);
  offer.ShowModal();
  EXPECT_FALSE(button.focused()) << "it is another offer";

  // The offer now follows itself directly, with no other dialog in between to come back from, so
  // its button must not get the focus.
  next = {{"page offer answers 1", &offer}};
  take_offer();
  EXPECT_TRUE(offer.IsVisible());
  EXPECT_FALSE(button.focused()) << "the next one follows at once";
  page.on_log = nullptr;  // it closes later than `next` is there
}

// --- Questions ---

TEST_F(UITest, QuestionsWaitForEachOther) {
  TestScreen& page = OpenAsking();
  EXPECT_TRUE(page.ShowMessageBox({"Save?", "save", MessageButtons::kYesNo}));
  // A key that is already on show or waiting is refused. It is free again after its answer, as the
  // last check shows.
  EXPECT_FALSE(page.ShowMessageBox({"Save?", "save", MessageButtons::kYesNo}));
  EXPECT_TRUE(page.ShowMessageBox({"Leave?", "leave", MessageButtons::kOkCancel}));
  EXPECT_FALSE(page.ShowMessageBox({"Leave?", "leave", MessageButtons::kOkCancel}));
  EXPECT_EQ(Question(page), "save");
  EXPECT_FALSE(page.IsEnabled());
  TakeLog();

  Answer(page, "Yes");
  EXPECT_EQ(Question(page), "leave");
  // The number is the result: Yes gives 3, and Cancel below gives 2.
  EXPECT_THAT(log_, testing::Contains("page save=3"));
  Answer(page, "Cancel");
  EXPECT_EQ(Question(page), "none");
  EXPECT_THAT(log_, testing::Contains("page leave=2"));
  EXPECT_TRUE(page.IsEnabled());
  EXPECT_TRUE(page.ShowMessageBox({"Save?", "save", MessageButtons::kYesNo})) << "asked once more";
}

TEST_F(UITest, AnAnswerMayAskTheNextQuestion) {
  TestScreen& page = OpenAsking();
  page.on_answer = [&](const MessageBoxRequest& request) {
    // The third question is asked while the first is being answered. It has to queue behind the
    // second and must not change the request that the hook still refers to.
    if (request.key == "first") page.ShowMessageBox({"", "third"});
    EXPECT_NE(request.key, "") << "the request is still that of the answer";
  };
  page.ShowMessageBox({"", "first"});
  page.ShowMessageBox({"", "second"});
  std::vector<std::string> asked;
  for (std::string key = Question(page); key != "none"; key = Question(page)) {
    asked.push_back(key);
    Answer(page, "Ok");
  }
  EXPECT_THAT(asked, ElementsAre("first", "second", "third"));
}

TEST_F(UITest, ARefusedQuestionIsDropped) {
  TestScreen& page = OpenAsking();
  page.on_question = [](const MessageBoxRequest& request) { return request.key != "refused"; };
  // True means only that the question was accepted. The hook then refuses it before it is shown,
  // and the page must neither stay disabled nor block later questions.
  EXPECT_TRUE(page.ShowMessageBox({"", "refused"}));
  EXPECT_EQ(Question(page), "none");
  EXPECT_TRUE(page.IsEnabled());
  EXPECT_TRUE(page.ShowMessageBox({"", "asked"}));
  EXPECT_EQ(Question(page), "asked");

  TestScreen& without_box = Open("other");
  EXPECT_FALSE(without_box.ShowMessageBox({"", "asked"}));
}

TEST_F(UITest, AMessageBoxShowsTheButtonsOfItsQuestion) {
  struct Case {
    MessageButtons buttons;
    std::vector<std::pair<std::string, int>> shown;  // with their left edges
  };
  // The anchor runs from 100 to 500, so its middle is 300, and buttons stand 16 apart. With two
  // buttons the gap is centred: Yes ends at 232 + 60 = 292 and No starts at 308. With three the
  // middle button is centred: No covers 260 to 340.
  const Case cases[] = {
      {MessageButtons::kOk, {{"Ok", 250}}},
      {MessageButtons::kOkCancel, {{"Ok", 192}, {"Cancel", 308}}},
      {MessageButtons::kYesNo, {{"Yes", 232}, {"No", 308}}},
      {MessageButtons::kYesNoCancel, {{"Cancel", 356}, {"Yes", 184}, {"No", 260}}},
  };
  TestScreen& page = OpenAsking();
  for (const Case& c : cases) {
    page.ShowMessageBox({"", "key", c.buttons});
    UI& box = *page.FindChild("MessageBox");
    std::vector<std::pair<std::string, int>> shown;
    // The names are looked up in this fixed order, so Cancel comes first in the last case although
    // it stands furthest right.
    for (const char* name : {"Ok", "Cancel", "Yes", "No"}) {
      const KW_Control& button = ControlOf(box, name);
      if (button.visible()) shown.emplace_back(name, button.left());
    }
    EXPECT_EQ(shown, c.shown);
    // Hiding the box ends the question, which frees the key for the next case.
    box.SetVisible(false);
  }
}

// --- Stacking ---

TEST_F(UITest, TopMostScreensStayInFrontAndKeepTheirOrder) {
  TestScreen& page = Open("page");
  TestScreen& bars = Open("bars");
  TestScreen& dialog = Open("dialog");
  TestScreen& background = Open("background");
  background.SetVisible(true);
  background.SetFlag(UI::kBottomMost, true);
  bars.SetFlag(UI::kTopMost, true);
  dialog.SetFlag(UI::kTopMost, true);
  // Shown before the bars, the dialog ends up behind them, though both are top-most.
  dialog.SetVisible(true);
  bars.SetVisible(true);
  page.SetActive(true);
  EXPECT_THAT(Stack(), ElementsAre("bars", "dialog", "page", "background"));

  dialog.BringToFront();
  page.SetActive(false);
  page.SetActive(true);
  EXPECT_THAT(Stack(), ElementsAre("dialog", "bars", "page", "background"));
  // Neither call changes anything: the background stays behind normal screens, and the bars can't
  // sink below their top-most layer, where they are the last already.
  background.BringToFront();
  bars.SendToBack();
  EXPECT_THAT(Stack(), ElementsAre("dialog", "bars", "page", "background"));
}

TEST_F(UITest, ChildrenStayInFrontOfTheirParentInTheirOrder) {
  TestScreen& page = Open("page");
  TestScreen& other = Open("other");
  TestScreen& a = Open("a");
  TestScreen& b = Open("b");
  page.AddChild(a);
  page.AddChild(b);
  for (TestScreen* screen : {&page, &b, &a, &other}) screen->SetVisible(true);
  // Raises the projects directly, one by one, to set a known starting order.
  for (TestScreen* screen : {&page, &b, &a, &other}) screen->project().BringToFront();
  ASSERT_THAT(Stack(), ElementsAre("other", "a", "b", "page"));

  page.BringToFront();
  EXPECT_THAT(Stack(), ElementsAre("a", "b", "page", "other"));
  page.SendToBack();
  EXPECT_THAT(Stack(), ElementsAre("other", "a", "b", "page"));
  // With a screen given, the move is relative to it: other lands right behind a, even between the
  // page's children.
  other.SendToBack(&a);
  EXPECT_THAT(Stack(), ElementsAre("a", "other", "b", "page"));
  // The page lands right in front of a and takes b along, while a, being the mark, stays where it
  // is.
  page.BringToFront(&a);
  EXPECT_THAT(Stack(), ElementsAre("b", "page", "a", "other"));
}

// --- Place ---

TEST_F(UITest, AlignsToTheDesktop) {
  TestScreen& screen = Open("page", {{"Panel", {10, 20, 110, 220}}});
  struct Case {
    UI::Align horizontal;
    UI::Align vertical;
    Point position;
  };
  // The panel is 100 by 200. Centred it starts at (640 - 100) / 2 = 270, and at the far edge at
  // 960 - 200 = 760. The last case has no horizontal alignment and so keeps the 540 of the case
  // before.
  const Case cases[] = {{UI::Align::kCenter, UI::Align::kFar, {270, 760}},
                        {UI::Align::kFar, UI::Align::kNear, {540, 0}},
                        {UI::Align::kNone, UI::Align::kCenter, {540, 380}}};
  for (const Case& c : cases) {
    screen.SetAlign(c.horizontal, c.vertical);
    EXPECT_EQ(screen.GetPosition(), c.position);
    EXPECT_EQ(ControlOf(screen, "Panel").left(), c.position.x);
  }
  manager_.Resize(400, 500);
  // The x of 540 is limited to 400 - 50 = 350, while the vertical centring is worked out anew as
  // (500 - 200) / 2 = 150.
  EXPECT_EQ(screen.GetPosition(), (Point{350, 150})) << "pulled back into reach, and centred";
}

TEST_F(UITest, IsDraggedByItsHandleButNeverOutOfReach) {
  TestScreen& screen = Open("page", {{"Panel", {0, 0, 200, 200}}, {"DragDrop", {20, 10, 180, 40}}});
  screen.SetActive(true);
  KW_Desktop& desktop = manager_.desktop();
  manager_.MouseDown(MouseButton::kLeft, 30, 20);
  desktop.MouseMove(130, 50);
  EXPECT_EQ(screen.GetPosition(), (Point{100, 30}));
  EXPECT_EQ(ControlOf(screen, "DragDrop").bounds(), (Rect{120, 40, 280, 70}));
  // At least 50 pixels stay on the desktop: 50 - 200 = -150 on the left and 960 - 50 = 910 at the
  // bottom.
  desktop.MouseMove(-600, 5000);
  EXPECT_EQ(screen.GetPosition(), (Point{-150, 910}));
  // Moving back gives the same place as before, so the drag counts from the point of the grab and
  // not from the limited position.
  desktop.MouseMove(130, 50);
  desktop.MouseUp(MouseButton::kLeft, 130, 50);
  EXPECT_EQ(screen.GetPosition(), (Point{100, 30}));
  EXPECT_EQ(log_.back(), "page moved");
}

}  // namespace
}  // namespace quorli
