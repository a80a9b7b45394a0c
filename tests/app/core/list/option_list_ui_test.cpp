/*
 * Shows popup menus and option lists as modal children of a test page and checks which option is
 * chosen and what the page is told. A sheet named "sheet" answers the page with "sheet=1" for a
 * choice and "sheet=2" when it is cancelled, and the chosen option is then read from the sheet
 * itself. Waits after showing and after choosing let the sheet come and go before the next step.
 */
#include "app/core/list/option_list_ui.h"

#include "app/core/font_scale.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/ui/controls/edit.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class OptionListUITest : public StageFixture {
 protected:
  // The options are added before the sheet is shown, and each key differs from its text so that a
  // test can tell the two apart.
  template <typename Sheet>
  Sheet& Show(std::initializer_list<const char*> options) {
    auto& sheet = MakeChild<Sheet>(page_);
    sheet.SetName("sheet");
    for (const char* option : options) sheet.AddOption(option, std::string("key of ") + option);
    sheet.ShowModal();
    Do("wait=0.7");
    return sheet;
  }

  // In the row with that number.
  void Tap(const UI& sheet, int row) {
    const Rect& first = sheet.project().Find("ItemPanel")->bounds();
    Do("click=200," + std::to_string(first.top + first.height() * row + first.height() / 2));
  }

  // Opened before the test's own code runs. It is the parent of the sheets and collects their
  // answers.
  TestPage& page_ = Open<TestPage>();
};

TEST_F(OptionListUITest, AMenuIsAsHighAsItsOptionsAndAnswersOnce) {
  auto& menu = Show<PopupMenuUI>({"傳訊息", "靜音", "刪除"});
  const Rect sheet = menu.project().Find("BgPanel")->bounds();
  const int row = menu.project().Find("ItemPanel")->height();
  EXPECT_EQ(sheet.bottom, 960);
  // Three rows reach exactly from the first option to the lower edge of the stage.
  EXPECT_EQ(menu.project().Find("ItemPanel")->top() + 3 * row, 960);
  EXPECT_EQ(menu.project().Find("BasePanel")->bounds(), Rect::At(0, 0, 640, 960));

  Tap(menu, 1);
  // Comes while the menu is still closing and must not give a second answer or replace the choice.
  Tap(menu, 0);
  Do("wait=1");
  EXPECT_FALSE(menu.IsVisible());
  EXPECT_THAT(page_.answers, ElementsAre("sheet=1"));
  ASSERT_TRUE(menu.GetChosenOption());
  EXPECT_EQ(menu.GetChosenOption()->key, "key of 靜音");
}

TEST_F(OptionListUITest, KeysEnterAMenuFromBothEnds) {
  // With nothing chosen yet, down begins at the first option and up at the last.
  for (const auto& [key, option] : {std::pair("key=down", "傳訊息"), {"key=up", "刪除"}}) {
    auto& menu = Show<PopupMenuUI>({"傳訊息", "靜音", "刪除"});
    for (const char* action : {key, "key=enter", "wait=1"}) Do(action);
    ASSERT_TRUE(menu.GetChosenOption()) << key;
    EXPECT_EQ(menu.GetChosenOption()->text, option);
  }
}

TEST_F(OptionListUITest, KeysReachTheOnlyOption) {
  auto& menu = Show<PopupMenuUI>({"傳訊息"});
  for (const char* action : {"key=down", "key=enter", "wait=1"}) Do(action);
  EXPECT_TRUE(menu.GetChosenOption());
}

TEST_F(OptionListUITest, AMenuThatWasScrolledBeginsAtItsTopAgain) {
  std::string chosen;
  const auto open = [&] {
    std::vector<MenuAction> actions;
    for (int i = 0; i < 30; ++i) {
      // The number is copied into each action, while chosen is shared, so it tells which action
      // ran last.
      actions.push_back({std::to_string(i), [&chosen, i] { chosen = std::to_string(i); }});
    }
    page_.ShowMenu(std::move(actions), "menu");
    Do("wait=0.7");
  };
  open();
  // Scrolls away from the top and then cancels. If the second menu kept that position, the tap on
  // its first row would run another action than 0.
  for (const char* action : {"wheel=-30", "wait=1", "key=escape", "wait=1"}) Do(action);
  open();
  Tap(*stage_.manager().FindUI("PopupMenuUI"), 0);
  Do("wait=1");
  EXPECT_EQ(chosen, "0");
}

TEST_F(OptionListUITest, EverythingElseCancels) {
  auto& menu = Show<PopupMenuUI>({"傳訊息"});
  // The last click is above the sheet, which with a single option covers just the lower edge.
  for (const char* action : {"click=BackButton", "key=escape", "click=300,100"}) {
    Do(action);
    Do("wait=1");
    EXPECT_THAT(std::exchange(page_.answers, {}), ElementsAre("sheet=2")) << action;
    // The same menu is shown again, so each way to cancel starts from an open sheet.
    menu.ShowModal();
    Do("wait=0.7");
  }
}

TEST_F(OptionListUITest, FindsOptionsByTheirText) {
  auto& list = Show<OptionListUI>({"Taipei 台北", "Tainan 台南", "Hualien 花蓮"});
  Do("click=SearchEdit");
  Do("type=tAi");
  // The search ignores case and leaves Taipei and Tainan, so row 1 is Tainan. Without it this
  // would be the same row, so the searches below go further.
  Tap(list, 1);
  Do("wait=1");
  EXPECT_EQ(list.GetChosenOption()->text, "Tainan 台南");

  // Showing the list again empties the search, and row 2 is Hualien once more.
  list.ShowModal();
  Do("wait=0.7");
  EXPECT_EQ(list.project().Find<KW_Edit>("SearchEdit")->text(), "");
  Tap(list, 2);
  Do("wait=1");
  EXPECT_EQ(list.GetChosenOption()->text, "Hualien 花蓮");

  struct {
    const char* text;
    int steps_down;
    const char* chosen;
  } const kSearches[] = {
      {"臺北", 0, "Taipei 台北"}, {"tAi", 2, "Tainan 台南"}, {"花", 0, "Hualien 花蓮"}};
  for (const auto& [text, steps_down, chosen] : kSearches) {
    list.ShowModal();
    Do("wait=0.7");
    Do("click=SearchEdit");
    Do(std::string("type=") + text);
    for (int i = 0; i < steps_down; ++i) Do("key=down");
    Do("key=enter");
    Do("wait=1");
    // The choice may be null when a search finds nothing, and then an empty text is compared.
    EXPECT_EQ(list.GetChosenOption() ? list.GetChosenOption()->text : "", chosen);
  }

  list.ShowSearchPanel(false);
  list.ShowModal();
  Do("wait=0.7");
  EXPECT_EQ(list.project().Find("ItemPanel")->top(), list.project().Find("TopPanel")->bottom());
}

TEST_F(OptionListUITest, ChoosesSeveralAndConfirmsThemTogether) {
  auto& list = MakeChild<OptionListUI>(page_);
  list.SetName("sheet");
  for (const char* option : {"一", "二", "三"}) list.AddOption(option);
  list.SetSelectMode(SelectMode::kSeveral);
  list.ShowModal();
  Do("wait=0.7");
  EXPECT_FALSE(list.project().Find("ConfirmButton")->enabled());
  // Row 1 is tapped twice and so is deselected again, which leaves the first and the third. None
  // of these taps may answer the page.
  for (int row : {0, 1, 2, 1}) Tap(list, row);
  EXPECT_THAT(page_.answers, IsEmpty());
  Do("click=ConfirmButton");
  Do("wait=1");
  EXPECT_THAT(page_.answers, ElementsAre("sheet=1"));
  std::string selected;
  for (const OptionItem* option : list.GetSelectedOptions()) selected += option->text;
  EXPECT_EQ(selected, "一三");
}

TEST_F(OptionListUITest, TextsFollowTheFontScaleButFieldsDoNot) {
  const auto get_sizes = [this] {
    // Shows a new sheet for each measurement, so the second is built under the changed scale.
    const KW_Project& layout = Show<OptionListUI>({"靜音"}).project();
    return std::pair(layout.Find<KW_Label>("ItemLabel")->font().size,
                     layout.Find<KW_Edit>("SearchEdit")->font().size);
  };
  const auto [label, field] = get_sizes();
  AppSetFontScale(2);
  EXPECT_EQ(get_sizes(), std::pair(2 * label, field));
  // The scale is not part of the sheet and would carry over into later tests. A failed EXPECT
  // above doesn't end the test, so this line is still reached.
  AppSetFontScale(1);
}

}  // namespace
}  // namespace quorli
