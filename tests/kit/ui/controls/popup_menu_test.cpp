/*
 * Checks a popup menu's choice, closing and placing, and the picture characters of a bit label.
 * The menu's callbacks write into one log, so the tests see the order of events as well as the
 * result. An item is 10 high, and 5 pixels are added on every side.
 */
#include "kit/ui/controls/popup_menu.h"

#include "kit/ui/controls/bit_label.h"
#include "tests/kit/ui/control_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class PopupMenuTest : public ControlTest {
 protected:
  PopupMenuTest()
      : menu_(Add<KW_PopupMenu>(ControlType::kPopupMenu, "Menu", Rect::At(0, 0, 10, 10),
                                {kFont10, "Items=one\ntwo\nthree"})) {
    menu_.on_change = [this] { log_.push_back("change " + std::to_string(menu_.item_index())); };
    menu_.on_click = [this] { log_.push_back("click"); };
    // Tells whether the menu was already hidden when the callback came.
    menu_.on_mouse_leave = [this] { log_.push_back(menu_.visible() ? "leave" : "closed"); };
    Frame();
  }
  std::vector<std::string> TakeLog() { return std::exchange(log_, {}); }

  KW_PopupMenu& menu_;
  std::vector<std::string> log_;
};

TEST_F(PopupMenuTest, ChoosesWhatWasPressed) {
  EXPECT_EQ(menu_.bounds(), Rect::At(0, 0, 60, 40));
  EXPECT_EQ(menu_.GetItemRect(1), Rect::At(0, 15, 60, 10));
  EXPECT_EQ(menu_.GetItemRect(3), std::nullopt);
  const struct {
    // The margin above belongs to the first item, so 2 chooses item 0, while the margin below,
    // from 35 on, chooses none and gives -1.
    int y, item;
  } presses[] = {{2, 0}, {14, 0}, {15, 1}, {34, 2}, {35, -1}};
  for (const auto& [y, item] : presses) {
    // No press yields 7, so each one is a change. Setting it from code adds nothing to the log.
    menu_.SetItemIndex(7);
    menu_.Show();
    Click(5, y);
    EXPECT_EQ(menu_.item_index(), item) << y;
    EXPECT_FALSE(menu_.visible());
    EXPECT_THAT(TakeLog(), ElementsAre("change " + std::to_string(item), "click"));
  }
  menu_.Show();
  Click(5, 35);
  EXPECT_THAT(TakeLog(), ElementsAre("click")) << "It was the same";
}

TEST_F(PopupMenuTest, ClosesWhenThePointerLeaves) {
  desktop_.MouseMove(5, 20);
  Frame();
  EXPECT_NE(PixelAt(2, 20), PixelAt(2, 30)) << "The item under the pointer is marked";
  desktop_.MouseMove(100, 20);
  EXPECT_THAT(log_, ElementsAre("closed"));
}

TEST_F(PopupMenuTest, OpensUpAndLeftOfThePoint) {
  KW_Panel anchor;
  anchor.SetPosition(60, 30);
  menu_.Hide();
  menu_.SetItems({"1234", "5"});
  // The point is 70, 50. The menu's right and bottom edges reach 5 and 3 pixels past it: 70 + 5 -
  // 50 = 25 and 50 + 3 - 30 = 23.
  menu_.PopupAt(anchor, 10, 20);
  EXPECT_EQ(menu_.bounds(), Rect::At(25, 23, 50, 30));
  EXPECT_TRUE(menu_.visible());
  // Up and left of 40, 20 the menu would begin at -5, -7, so it opens down and right from the
  // point itself.
  menu_.PopupAt(anchor, -20, -10);
  EXPECT_EQ(menu_.bounds(), Rect::At(40, 20, 50, 30)) << "There was no room";
}

TEST_F(ControlTest, BitLabelsDrawTheirCellsForCharacters) {
  Bitmap digits;
  Fill(digits, 4, {kRed, kGreen, kBlue, kWhite});
  auto& label = Add<KW_BitLabel>(ControlType::kBitLabel, "a", Rect::At(0, 0, 12, 6),
                                 {"IndexText=0123", "Caption=23x0"});
  label.glyph().bitmap = &digits;
  const auto row = [&](int y) {
    Frame();
    std::string letters;
    for (int x = 0; x < 12; ++x) {
      const PackedColor color = PixelAt(x, y);
      letters += color == kRed ? 'r' : color == kBlue ? 'b' : color == kWhite ? 'w' : '.';
    }
    return letters;
  };
  // Each character takes the cell at its place in IndexText: 2 is blue, 3 white and 0 red. The x
  // has no cell but keeps its room.
  EXPECT_EQ(row(0), "bw.r........");
  Set("a", "Align=DA_RIGHT/DA_BOTTOM");
  Set("a", "Font= 10 ffffffff ff000000 200");
  EXPECT_EQ(row(5), "........bw.r");
  Set("a", "Align=DA_CENTER");
  // A negative padding of 1 puts one pixel between the cells, so they lie 2 apart.
  Set("a", "IndexTextPadding=-1");
  EXPECT_EQ(row(5), "...b.w...r..");

  Set("a", "AutoSize=true");
  Frame();
  EXPECT_EQ(label.bounds(), Rect::At(0, 0, 4, 1));
  Set("a", "AutoSize=false");
  label.glyph().stretch = true;
  label.SetSize(12, 6);
  // Three pixels each; the colours run into each other at the edges.
  const std::string stretched = row(3);
  EXPECT_EQ((std::string{stretched[1], stretched[4], stretched[7], stretched[10]}), "bw.r");
}

}  // namespace
}  // namespace quorli
