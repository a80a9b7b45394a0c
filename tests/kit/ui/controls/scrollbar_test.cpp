/*
 * Checks a scrollbar's range, its answer to presses and drags, how it docks to an owner and how
 * its drag bar is drawn. The parts are reached as children by their index, 1 for the plus button
 * and 2 for the drag bar, so their order matters here. The drag bar can travel 84 - 16 - 16 = 52
 * pixels.
 */
#include "kit/ui/controls/scrollbar.h"

#include "tests/kit/ui/control_fixture.h"

namespace quorli {
namespace {

// A bar of 100 x 15 pixels, with a track from 16 to 84 and a drag bar of 16.
class ScrollbarTest : public ControlTest {
 protected:
  ScrollbarTest() {
    bar_.SetBounds(Rect::At(0, 0, 100, 15));
    bar_.on_scroll = [this] { ++scrolls_; };
    desktop_.AddControl(bar_);
    desktop_.Render();
  }

  int TakeScrolls() { return std::exchange(scrolls_, 0); }
  KW_Control& drag_bar() { return *bar_.children()[2]; }

  KW_Scrollbar bar_;
  int scrolls_ = 0;
};

TEST_F(ScrollbarTest, KeepsItsValueInTheRange) {
  struct Case {
    int min, max, value, kept;
  };
  // A range that is the wrong way round, such as 5 to 2, holds only its minimum.
  for (const Case& c : {Case{0, 10, 4, 4}, Case{0, 10, -4, 0}, Case{0, 10, 40, 10},
                        Case{5, 2, 3, 5}, Case{5, 2, 7, 5}, Case{-90, -20, 0, -20}}) {
    bar_.SetRange(c.min, c.max);
    bar_.SetValue(c.value);
    EXPECT_EQ(bar_.value(), c.kept) << c.min << ".." << c.max;
  }
  // Values set from code are not reported as scrolling.
  EXPECT_EQ(TakeScrolls(), 0);
  // The value was -20, so a new range pulls it in at once.
  bar_.SetRange(0, 5);
  EXPECT_EQ(bar_.value(), 0);
}

TEST_F(ScrollbarTest, ScrollsByPressesOnItsParts) {
  bar_.SetRange(0, 100);
  bar_.SetPageSize(30);
  struct Case {
    int x;
    int value;
    int scrolls;
  };
  // Twice the track behind the drag bar, the plus button at the end and beyond it, the minus
  // button, the track before the drag bar.
  for (const Case& c : {Case{80, 30, 1}, Case{80, 60, 1}, Case{95, 90, 1}, Case{95, 100, 1},
                        Case{95, 100, 0}, Case{5, 70, 1}, Case{20, 40, 1}}) {
    Click(c.x, 5);
    // Moves the drag bar to its new place, on which the meaning of the next press depends.
    desktop_.Render();
    EXPECT_EQ(bar_.value(), c.value) << c.x;
    EXPECT_EQ(TakeScrolls(), c.scrolls);
  }
}

TEST_F(ScrollbarTest, IsDraggedAlongItsTrack) {
  // 52 values on 52 pixels of travel make one value per pixel.
  bar_.SetRange(1000, 1052);
  desktop_.Render();
  Press(20, 5);
  // The drag bar was gripped 4 pixels from its left edge, so it now begins at 46 - 4 = 42. The
  // height of the pointer doesn't matter.
  desktop_.MouseMove(46, 40);
  EXPECT_EQ(bar_.value(), 1026);
  EXPECT_EQ(drag_bar().bounds(), Rect::At(42, 0, 16, 15));
  desktop_.MouseMove(500, 5);
  EXPECT_EQ(bar_.value(), 1052);
  EXPECT_EQ(drag_bar().right(), 84);
  // Going far past the end didn't shift the grip: 33 - 4 = 29, which is 13 pixels along the track.
  desktop_.MouseMove(33, 5);
  Release(33, 5);
  desktop_.Render();
  EXPECT_EQ(bar_.value(), 1013);
  EXPECT_EQ(drag_bar().left(), 29);
  EXPECT_GE(TakeScrolls(), 3);

  bar_.SetRange(0, 0);
  EXPECT_EQ(desktop_.ControlAt(20, 5), &bar_) << "there is nothing to drag";
}

TEST_F(ScrollbarTest, DocksToItsOwner) {
  KW_Panel owner;
  // These are edges, not a size: the owner is 80 x 40, and the bars lie outside it, along its
  // right and bottom edges.
  owner.SetBounds({10, 10, 90, 50});
  auto& vertical = static_cast<KW_DockedScrollbar&>(owner.AddChild(
      std::make_unique<KW_DockedScrollbar>(owner, KW_Scrollbar::Orientation::kVertical)));
  auto& horizontal = static_cast<KW_DockedScrollbar&>(owner.AddChild(
      std::make_unique<KW_DockedScrollbar>(owner, KW_Scrollbar::Orientation::kHorizontal)));
  owner.Update();
  EXPECT_EQ(vertical.bounds(), Rect::At(90, 10, 16, 40));
  EXPECT_EQ(horizontal.bounds(), Rect::At(10, 50, 80, 16));
  EXPECT_EQ(vertical.children()[1]->bounds(), Rect::At(90, 35, 16, 15)) << "its plus button";
}

TEST_F(ScrollbarTest, StretchesTheMiddleOfTheDragBarsPicture) {
  Bitmap picture;
  Fill(picture, 8, {kRed, kRed, kGreen, kGreen, kGreen, kGreen, kBlue, kBlue});
  static_cast<KW_BitPanel&>(drag_bar()).glyph().bitmap = &picture;
  Frame();
  std::string row;
  for (int x = 16; x < 32; ++x) {
    const PackedColor color = PixelAt(x, 7);
    row += color == kRed ? 'r' : color == kGreen ? 'g' : color == kBlue ? 'b' : '?';
  }
  // Two pixels at each end keep their size, while the four in the middle fill the other twelve.
  EXPECT_EQ(row, "rr?gggggggggg?bb") << "smooth where the middle begins";
}

}  // namespace
}  // namespace quorli
