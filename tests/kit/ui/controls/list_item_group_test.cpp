/*
 * Folds and unfolds a panel with the controls inside it on a small screen, and checks how the
 * controls below move up and down. A group is formed from the controls that lie wholly within the
 * panel when it is made. The tests compare the tops of all visible controls with the expected
 * ones, so a control that should be hidden is noticed as well as one in the wrong place.
 */
#include "kit/ui/controls/list_item_group.h"

#include <map>

#include "tests/kit/ui/screen_test.h"

namespace quorli {
namespace {

using Tops = std::map<std::string, int>;

class ListItemGroupTest : public ScreenTest {
 protected:
  ListItemGroupTest()
      : screen_(Open("page", {{"Back", {0, 100, 500, 900}},  // reaches out of the group
                              {"Above", {0, 50, 100, 100}},
                              {"Panel", {0, 100, 100, 200}},
                              {"Row1", {10, 110, 90, 140}},
                              {"Row2", {10, 150, 90, 200}},
                              {"Below", {0, 200, 100, 250}}})),
        group_(
            std::make_unique<ListItemGroup>(screen_, *screen_.project().FindObject("Panel"), 100)) {
    screen_.SetVisible(true);
  }

  // Leaves out what is hidden or on no desktop, so the controls of a folded group are missing from
  // the result.
  Tops GetTops() {
    Tops tops;
    for (const auto& object : screen_.project().objects()) {
      const KW_Control& control = object->control();
      if (control.visible() && control.desktop()) tops[object->name()] = control.top();
    }
    return tops;
  }

  const Tops expanded_{{"Above", 50},  {"Back", 100}, {"Below", 200},
                       {"Panel", 100}, {"Row1", 110}, {"Row2", 150}};
  // Below moves up by the 100 pixels of the panel. Back stays, since it begins beside the panel
  // and not under it.
  const Tops folded_{{"Above", 50}, {"Back", 100}, {"Below", 100}};
  TestScreen& screen_;
  // Declared after the screen, so it is destroyed before the reference to it goes.
  std::unique_ptr<ListItemGroup> group_;
};

TEST_F(ListItemGroupTest, FoldsAndUnfolds) {
  // The result is the change in height, which is 0 if nothing had to be done.
  EXPECT_EQ(group_->SetExpanded(true), 0);
  EXPECT_EQ(group_->SetExpanded(false), -100);
  EXPECT_EQ(GetTops(), folded_);
  EXPECT_EQ(group_->SetExpanded(true), 100);
  EXPECT_EQ(GetTops(), expanded_);

  group_->SetExpanded(false);
  screen_.SetVisible(false);
  // On a hidden screen the call does nothing, and the group stays folded when the screen returns.
  EXPECT_EQ(group_->SetExpanded(true), 0);
  EXPECT_FALSE(group_->IsExpanded());
  screen_.SetVisible(true);
  EXPECT_EQ(GetTops(), folded_);
}

TEST_F(ListItemGroupTest, ItsControlsFollowThePanel) {
  const KW_Control* const row = screen_.project().Find("Row1");
  EXPECT_TRUE(group_->Contains(row));
  EXPECT_FALSE(group_->Contains(screen_.project().Find("Below")));
  group_->SetExpanded(false);
  EXPECT_TRUE(group_->Contains(row));
  // Screen and group are moved while the row is hidden. On unfolding, the row must have followed
  // both: 7 to the right, and 10 below the new top of 160.
  screen_.SetPosition(7, screen_.GetPosition().y + 30);
  group_->SetTop(160);
  group_->SetExpanded(true);
  EXPECT_EQ(row->bounds(), Rect::At(17, 170, 80, 30));
  group_->SetTop(100);
  EXPECT_EQ(row->top(), 110);
}

TEST_F(ListItemGroupTest, ANewHeightMovesWhatLiesBelow) {
  EXPECT_EQ(group_->SetHeight(130, /*reflow=*/true), 30);
  EXPECT_EQ(GetTops()["Below"], 230);
  EXPECT_EQ(GetTops()["Row2"], 150);
  // Without reflow the change is still returned, but moving the controls below is left to the
  // caller.
  EXPECT_EQ(group_->SetHeight(100, /*reflow=*/false), -30);
  EXPECT_EQ(GetTops()["Below"], 230);
}

TEST_F(ListItemGroupTest, GivesItsControlsBackInTheEnd) {
  group_->SetExpanded(false);
  // Destroying a folded group unfolds it, or its controls would stay hidden.
  group_.reset();
  EXPECT_EQ(GetTops(), expanded_);

  // Two groups, folded and unfolded in any order.
  ListItemGroup first(screen_, *screen_.project().FindObject("Above"), 50);
  ListItemGroup second(screen_, *screen_.project().FindObject("Panel"), 100);
  second.SetExpanded(false);
  first.SetExpanded(false);
  EXPECT_EQ(GetTops()["Below"], 50);
  // The group folded first is also unfolded first, while the one above is still folded. Each must
  // therefore undo its own shift and not put back places it remembered.
  second.SetExpanded(true);
  first.SetExpanded(true);
  EXPECT_EQ(GetTops(), expanded_);
}

TEST_F(ListItemGroupTest, AListFindsTheGroupOfAControl) {
  ListItemGroupList list;
  // The list owns the group now. Remove hands it back, so the reference stays valid and can be
  // used to show that a second Remove finds nothing.
  ListItemGroup& group = list.Add(std::move(group_));
  EXPECT_EQ(list.FindByControl(screen_.project().Find("Row1")), &group);
  EXPECT_EQ(list.FindByControl(screen_.project().Find("Below")), nullptr);
  group_ = list.Remove(group);
  EXPECT_EQ(list.FindByControl(screen_.project().Find("Row1")), nullptr);
  EXPECT_EQ(list.Remove(group), nullptr);
}

}  // namespace
}  // namespace quorli
