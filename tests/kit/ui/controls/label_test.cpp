/*
 * Checks how labels measure, cut, wrap, scale and align their captions, and when hints appear.
 * What the font was asked to measure and paint shows whether layout was done again and which
 * pieces of a text were used; pixels and bounds show where they went. Layout and following take
 * effect in a frame, so changes are checked after Frame. Hints depend on the clock, which the
 * tests move by hand.
 */
#include "kit/ui/controls/label.h"

#include <gmock/gmock.h>

#include "tests/kit/ui/control_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class LabelTest : public ControlTest {
 protected:
  // Hides the Add of the base class, so that one has to be called by its full name.
  KW_Label& Add(const char* name, Rect place, std::initializer_list<std::string_view> properties) {
    return ControlTest::Add<KW_Label>(ControlType::kLabel, name, place, properties);
  }
};

TEST_F(LabelTest, LaysOutOnlyOnChange) {
  KW_Label& label = Add("a", Rect::At(0, 0, 60, 20), {kFont10, "Caption=早安"});
  Frame();
  EXPECT_THAT(font_->TakePainted(), ElementsAre("早安"));
  font_->measured.clear();
  // Draws a frame and empties the record, so each call speaks for the changes since the last one.
  const auto is_measured_again = [&] {
    Frame();
    return !std::exchange(font_->measured, {}).empty();
  };
  label.SetCaption("早安");
  EXPECT_FALSE(is_measured_again());
  label.SetCaption("晚安");
  EXPECT_TRUE(is_measured_again());
  label.SetTextColor({1, 0, 0, 1});
  EXPECT_FALSE(is_measured_again());
  EXPECT_EQ(PixelAt(5, 10), kRed);
}

TEST_F(LabelTest, FitsLongTexts) {
  // The label has room for six characters. The ellipsis takes three of them, so 早安早 is left of the
  // long caption, while "123456" fits exactly and stays whole. Wrapping keeps the space at the end
  // of its line. In the last case 60 - 2 * 27 leaves 6 pixels, too few for a single character, and
  // the ellipsis is painted nevertheless.
  const struct {
    std::vector<std::string_view> properties;
    std::vector<std::string> painted;
  } cases[] = {
      {{"Caption=abcdefg"}, {"abcdefg"}},
      {{"Caption=abcdefg", "TruncateType=TRUNCATE_BLANK"}, {"abcdef"}},
      {{"Caption=早安早安早安早", "TruncateType=TRUNCATE_ELLIPSIS"}, {"早安早..."}},
      {{"Caption=123456", "TruncateType=TRUNCATE_ELLIPSIS"}, {"123456"}},
      {{"Caption=abc defgh", "CaptionAutoWrap=true"}, {"abc ", "defgh"}},
      {{"Caption=1234567890ab", "CaptionAutoScale=true"}, {"1234567890ab"}},
      {{"Caption=x", "TruncateType=TRUNCATE_ELLIPSIS", "FitCaptionPadding=27"}, {"..."}},
  };
  for (const auto& [properties, painted] : cases) {
    KW_Label& label = Add("a", Rect::At(0, 0, 60, 20), {kFont10});
    for (const std::string_view property : properties) {
      const size_t equals = property.find('=');
      project_.FindObject("a")->SetProperty(property.substr(0, equals),
                                            property.substr(equals + 1));
    }
    Frame();
    // This works because the expected texts are all different: one painted before in the same
    // style would be reused and be absent here.
    EXPECT_EQ(font_->TakePainted(), painted) << properties[0];
    label.SetCaption("");
    // Frees the name for the next label.
    project_.Clear();
  }
}

TEST_F(LabelTest, ShrinksItsFontUntilTheTextFits) {
  KW_Label& label =
      Add("a", Rect::At(0, 0, 60, 30), {"Font= 20 ffffffff ff000000 0", "CaptionAutoScale=true"});
  label.SetCaption("12345678");
  Frame();
  // Size 7 makes it 56 wide, in the middle of the height.
  EXPECT_EQ(PixelAt(55, 15), kWhite);
  EXPECT_EQ(PixelAt(56, 15), kBlack);
  EXPECT_EQ(PixelAt(1, 10), kBlack);
  // The smaller size is used for drawing but not stored as the font's size, so the text can grow
  // again.
  EXPECT_EQ(label.font().size, 20);
  // A wider label has room for larger letters.
  label.SetWidth(120);
  Frame();
  // Eight characters now fit with size 15, which fills the 120 pixels exactly.
  EXPECT_EQ(PixelAt(119, 15), kWhite);
}

TEST_F(LabelTest, AlignsItsLines) {
  KW_Label& label = Add("a", Rect::At(10, 10, 60, 40), {"Caption=ab\nc"});
  // Returns the first white pixel, row by row from the top left, which is the corner of "ab", or
  // -1, -1 if there is none. The rows are turned over because the buffer starts at the bottom.
  const auto corner = [&](HorizontalAlign align, VerticalAlign vertical_align) {
    KW_Font font;
    font.size = 10;
    font.align = align;
    font.vertical_align = vertical_align;
    label.SetFont(font);
    Frame();
    const PixelBuffer pixels = window_.ReadPixels();
    for (int i = 0; i < pixels.width * pixels.height; ++i) {
      const Point place{i % pixels.width, i / pixels.width};
      if (pixels.Row(pixels.height - 1 - place.y)[place.x * 4] == 0xFF) return place;
    }
    return Point{-1, -1};
  };
  // Two lines of 10 leave 20 of the 40 pixels free, and kAuto puts half of that above them: 10 +
  // 10 = 20.
  EXPECT_EQ(corner(HorizontalAlign::kLeft, VerticalAlign::kAuto), (Point{10, 20}));
  EXPECT_EQ(corner(HorizontalAlign::kCenter, VerticalAlign::kAuto), (Point{30, 20}));
  EXPECT_EQ(corner(HorizontalAlign::kRight, VerticalAlign::kTop), (Point{50, 10}));
  EXPECT_EQ(corner(HorizontalAlign::kLeft, VerticalAlign::kBottom), (Point{10, 30}));
}

TEST_F(LabelTest, TakesItsSizeAndIsFollowed) {
  // Names its follower before that one exists, so the name must be looked up later.
  KW_Label& name = Add("Name", Rect::At(10, 10, 5, 5),
                       {kFont10, "Caption=abcde", "AutoSize=true", "FitCaptionPadding=4",
                        "FollowLabelName=Time", "FollowPadding=3"});
  KW_Label& time = Add("Time", Rect::At(0, 0, 20, 10), {kFont10, "Caption=1"});
  Frame();
  // Five characters and 4 pixels on either side make 58 by 18. The follower starts at 10 + 58 + 3
  // = 71 and is centered in the height: 10 + (18 - 10) / 2 = 14.
  EXPECT_EQ(name.bounds(), Rect::At(10, 10, 58, 18));
  EXPECT_EQ(time.bounds(), Rect::At(71, 14, 20, 10));
  name.SetCaption("ab");
  Frame();
  EXPECT_EQ(time.left(), 41);
}

TEST_F(LabelTest, HintsShowAfterARest) {
  Add("a", Rect::At(0, 0, 60, 60), {"ShowHint=true", "Hint=說明", "Caption=x"});
  desktop_.MouseMove(20, 40);
  Frame();
  SetClockForTest(299);
  // The pointer came to rest at 0, and 299 is still too early for the hint.
  EXPECT_FALSE(Frame());
  SetClockForTest(310);
  EXPECT_TRUE(Frame());
  EXPECT_THAT(font_->TakePainted(), ElementsAre("x", "說明"));
  desktop_.MouseMove(80, 40);
  EXPECT_TRUE(Frame());
}

TEST_F(LabelTest, TheApplicationMayDrawHintsItself) {
  Add("a", Rect::At(0, 0, 60, 60), {"ShowHint=true", "Hint=說明"});
  std::string measured;
  Point drawn_at;
  // The delay is in seconds and the clock in milliseconds, so the hint is due at 1000.
  desktop_.hint_style.delay = 1;
  desktop_.on_measure_hint = [&](KW_Control&, const std::string& hint, Size&) { measured = hint; };
  desktop_.on_draw_hint = [&](Point pointer) { drawn_at = pointer; };
  desktop_.MouseMove(20, 40);
  Frame();
  SetClockForTest(900);
  Frame();
  EXPECT_EQ(measured, "");
  SetClockForTest(1010);
  Frame();
  EXPECT_EQ(measured, "說明");
  EXPECT_EQ(drawn_at, (Point{20, 40}));
  // With on_draw_hint set, the desktop leaves the text of the hint to the application.
  EXPECT_THAT(font_->TakePainted(), testing::IsEmpty());
}

}  // namespace
}  // namespace quorli
