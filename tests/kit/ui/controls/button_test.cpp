/*
 * Plays presses, moves and releases on buttons, a check box and a track bar, and checks their
 * state, callbacks, sounds and pixels. Input goes to the desktop, which passes it to the control
 * concerned; pictures and the place of the thumb are looked at after a frame. Positions follow
 * from the font of size 10, where a character is a block of 10 by 10.
 */
#include "kit/ui/controls/button.h"

#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/track_bar.h"
#include "tests/kit/ui/control_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

TEST_F(ControlTest, ButtonsSoundAndStayDownAsTheyShould) {
  auto& button = Add<KW_Button>(
      ControlType::kButton, "a", Rect::At(0, 0, 20, 20),
      {"SoundName=click", "OnSoundName=enter", "DownSoundName=down", "UpSoundName=up"});
  std::vector<std::string> sounds;
  desktop_.on_play_sound = [&](const std::string& file) { sounds.push_back(file); };
  Press(5, 5);
  EXPECT_TRUE(button.down());
  Release(5, 5);
  EXPECT_FALSE(button.down());
  // The press also brings the enter sound, since no move came before it.
  EXPECT_THAT(sounds, ElementsAre("enter", "down", "up", "click"));

  Press(5, 5);
  desktop_.MouseMove(50, 5);
  EXPECT_FALSE(button.down()) << "Let go here, it wouldn't click";
  desktop_.MouseMove(6, 5);
  EXPECT_TRUE(button.down());
  desktop_.MouseMove(50, 5);
  // Forgets the sounds of the moves, so that the release outside is heard alone.
  sounds.clear();
  Release(50, 5);
  EXPECT_THAT(sounds, ElementsAre());

  // A selectable button changes its state with a whole click and keeps it. A press that ends
  // outside puts the old state back.
  button.SetSelectable(true);
  Click(5, 5);
  EXPECT_TRUE(button.down());
  Press(5, 5);
  desktop_.MouseMove(50, 5);
  Release(50, 5);
  desktop_.MouseMove(51, 5);
  EXPECT_TRUE(button.down()) << "That was no click";
  Click(5, 5);
  EXPECT_FALSE(button.down());
}

TEST_F(ControlTest, BitButtonsHaveAPictureForEachState) {
  Bitmap red, green, blue, white;
  Fill(red, 1, {kRed});
  Fill(green, 1, {kGreen});
  Fill(blue, 1, {kBlue});
  Fill(white, 1, {kWhite});
  auto& button =
      Add<KW_BitButton>(ControlType::kBitButton, "a", Rect::At(0, 0, 20, 20), {"Color=0 0 0 0"});
  const auto color = [this] {
    Frame();
    return PixelAt(10, 10);
  };
  for (KW_Image* image :
       {&button.glyph(), &button.enter_glyph(), &button.down_glyph(), &button.disable_glyph()}) {
    image->stretch = true;
  }
  button.glyph().bitmap = &red;
  EXPECT_EQ(color(), kRed);
  desktop_.MouseMove(5, 5);
  EXPECT_EQ(color(), kRed) << "The others are missing";
  button.enter_glyph().bitmap = &green;
  EXPECT_EQ(color(), kGreen);
  Press(5, 5);
  // Without a picture for the pressed state the enter picture is used, shifted by one pixel, which
  // uncovers the corner. A down picture of its own is drawn unshifted.
  EXPECT_EQ(color(), kGreen);
  EXPECT_EQ(PixelAt(0, 0), kBlack) << "It moves by a pixel";
  button.down_glyph().bitmap = &blue;
  EXPECT_EQ(color(), kBlue);
  EXPECT_EQ(PixelAt(0, 0), kBlue);
  Release(5, 5);
  button.disable_glyph().bitmap = &white;
  button.SetEnabled(false);
  EXPECT_EQ(color(), kWhite);
}

TEST_F(ControlTest, ADisabledButtonHasAPaleCaptionThatMovesWhenItIsPressed) {
  auto& button = Add<KW_Button>(ControlType::kButton, "a", Rect::At(0, 0, 30, 20),
                                {kFont10, "Caption=x", "Color=0 0 0 0"});
  Frame();
  // The block of 10 is centered in 30 by 20, so its corner is at 10, 5. Pressed, it moves by one
  // pixel both ways.
  EXPECT_EQ(PixelAt(10, 5), kWhite);
  Press(5, 5);
  Frame();
  EXPECT_EQ(PixelAt(10, 6), kBlack);
  EXPECT_EQ(PixelAt(11, 6), kWhite);
  Release(5, 5);
  button.SetEnabled(false);
  Frame();
  // The white caption is drawn at half its opacity over black, which gives about 128.
  EXPECT_NEAR(PixelAt(15, 10) & 0xFF, 128, 2);
}

TEST_F(ControlTest, TheCaptionBelongsToItsCheckBox) {
  auto& box = Add<KW_CheckBox>(ControlType::kCheckBox, "a", Rect::At(10, 20, 10, 8),
                               {kFont10, "CaptionPadding=4"});
  EXPECT_EQ(desktop_.ControlAt(20, 22), nullptr);
  box.SetCaption("ab");
  // The caption starts at 10 + 10 + 4 = 24 and is 20 wide, so it ends with x 43. It is 10 high
  // beside a box of 8, so it is centered from y 19 to 28 and sticks out by one pixel on both
  // sides.
  const struct {
    int x, y;
    bool hit;
  } points[] = {{10, 20, true},  {9, 20, false}, {43, 24, true},
                {44, 24, false}, {43, 19, true}, {43, 18, false}};
  for (const auto& [x, y, hit] : points) {
    EXPECT_EQ(desktop_.ControlAt(x, y) != nullptr, hit) << x << ", " << y;
  }
  int clicks = 0;
  box.on_click = [&] { clicks += box.checked() ? 1 : 10; };
  Click(40, 24);
  Click(12, 24);
  // 11 means that one click found the box checked and the other unchecked, so the caption toggles
  // it just as the box does.
  EXPECT_EQ(clicks, 11);
  Frame();
  EXPECT_EQ(PixelAt(24, 19), kWhite);
  EXPECT_EQ(PixelAt(43, 28), kWhite);
  EXPECT_EQ(PixelAt(44, 24), kBlack);
}

TEST_F(ControlTest, TheThumbFollowsTheHandAndTheValue) {
  auto& bar = Add<KW_Trackbar>(ControlType::kTrackBar, "a", Rect::At(10, 20, 100, 10),
                               {"Tick.Width=20", "Tick.Height=10", "PageSize=3"});
  KW_Control& thumb = *bar.children()[0];
  std::vector<int> values;
  bar.on_change = [&] { values.push_back(bar.value()); };
  bar.SetValue(5);
  Frame();
  // The middle of the thumb marks the value, 10 pixels for each step: 10 + 5 * 10 = 60, less half
  // the thumb is 50.
  EXPECT_EQ(thumb.bounds(), Rect::At(50, 20, 20, 10));

  Press(55, 25);
  for (int x = 56; x <= 75; ++x) desktop_.MouseMove(x, 25);
  EXPECT_EQ(bar.value(), 7);
  desktop_.MouseMove(300, 5);
  Frame();
  EXPECT_EQ(thumb.bounds(), Rect::At(100, 20, 20, 10)) << "Its middle stays on the bar";
  // The grip is kept, also after a way outside.
  desktop_.MouseMove(56, 25);
  Frame();
  // The press was 5 pixels left of the middle of the thumb and stays so: at 56 the middle is 61.
  // The value is rounded to 5, but the thumb isn't moved to the place of the rounded value.
  EXPECT_EQ(thumb.left(), 51);
  Release(56, 25);
  // The SetValue(5) from before isn't in the list, so on_change reports what the user does.
  EXPECT_THAT(values, ElementsAre(6, 7, 10, 5));

  Click(90, 25);
  Click(90, 25);
  Click(11, 25);
  // Pages of 3 lead from 5 to 8, then to 10 because 11 is past the end, and back to 7.
  EXPECT_EQ(bar.value(), 7);
  // An empty range and a bar without width must still get through a frame, and the value has to
  // fall back into the range.
  bar.SetRange(0, 0);
  bar.SetWidth(0);
  Frame();
  EXPECT_EQ(bar.value(), 0);
}

}  // namespace
}  // namespace quorli
