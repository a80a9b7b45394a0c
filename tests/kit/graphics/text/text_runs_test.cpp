/*
 * Draws texts through a device whose font counts its work, then reads pixels and counters back to
 * show that a painted text is kept and reused from frame to frame. Each case hands a lambda to
 * Draw, whose result tells whether the picture has changed. The device owns the font; the fixture
 * keeps a bare pointer to reach the counters.
 */
#include "kit/graphics/text/text_runs.h"

#include "tests/kit/graphics/drawing_fixture.h"

namespace quorli {
namespace {

class TextTest : public DrawingTest {
 protected:
  TextTest() : DrawingTest(1500, 30) {
    auto font = std::make_unique<BlockFont>();
    font_ = font.get();
    device_.SetShapeFont(std::move(font));
  }

  BlockFont* font_;
};

TEST_F(TextTest, IsMeasuredAndPaintedOnce) {
  const auto draw = [&] {
    device_.SetTextScale(0.75f);
    device_.SetFont("", 10, 0);
    // Size 10 times 0.75 is 7.5, cut to 7, so two blocks make 14 by 7. Drawn at 3, 2 they end with
    // pixel 16, 8.
    EXPECT_EQ(device_.TextExtent("ab"), (Size{14, 7}));
    device_.SetTextColors(kGreen, kBlack);
    device_.DrawText("\xFF\xFF", 3, 2);
    device_.SetTextColors(kRed, kBlack);
    device_.DrawText("\xFF\xFF", 3, 20);
    device_.DrawText("unseen", 3, 40);
  };
  EXPECT_TRUE(Draw(draw));
  EXPECT_EQ(PixelAt(16, 8), kGreen);
  EXPECT_EQ(PixelAt(17, 8), kBlack);
  EXPECT_EQ(PixelAt(3, 20), kRed);
  EXPECT_FALSE(Draw(draw));
  // Two colors and two frames share one painting. The text at y 40 lies below the 30 pixels of the
  // window, so it adds to the measured texts but not to the painted ones.
  EXPECT_EQ(font_->painted, 1);
  EXPECT_EQ(font_->measured, 3);
}

TEST_F(TextTest, WithColorsOfItsOwnIsPaintedForEachColor) {
  Draw([&] {
    device_.SetFont("", 10, kFontOutline);
    int x = 0;
    // Another opacity is no other colour.
    for (const PackedColor color : {kRed, kGreen, kRed & 0x80FFFFFF}) {
      device_.SetTextColors(color, kBlack);
      device_.DrawText("\xFF", x, 0);
      x += 10;
    }
  });
  EXPECT_EQ(font_->painted, 2);
  EXPECT_EQ(PixelAt(5, 5), kRed);
  EXPECT_EQ(PixelAt(15, 5), kGreen);
  EXPECT_NEAR(PixelAt(25, 5) & 0xFF, 128, 2);
}

TEST_F(TextTest, LongerThanAPageIsWhole) {
  Draw([&] {
    device_.SetFont("", 10, 0);
    device_.SetTextColors(kWhite, kBlack);
    device_.DrawText(std::string(140, '\xFF'), 5, 10);
  });
  EXPECT_EQ(PixelAt(4, 15), kBlack);
  // 140 blocks of 10 fill x 5 to 1404. The steps between look for gaps where the pieces of the
  // text meet.
  for (int x = 5; x < 1405; x += 25) EXPECT_EQ(PixelAt(x, 19), kWhite) << x;
  EXPECT_EQ(PixelAt(1404, 10), kWhite);
  EXPECT_EQ(PixelAt(1405, 10), kBlack);
}

// Far more texts than the pages hold, in sizes that don't fit each other's places, while one stays
// on the screen all the time.
TEST_F(TextTest, NewTextsNeverTakeThePlaceOfVisibleOnes) {
  const auto letter = [](int i) { return static_cast<char>(33 + i % 90); };
  for (int frame = 0; frame < 60; ++frame) {
    Draw([&] {
      device_.SetTextColors(kWhite, kBlack);
      device_.SetFont("", 16, 0);
      device_.DrawText("stays", 0, 0);
      for (int i = 0; i < 60; ++i) {
        const Rect column = Rect::At(100 + 20 * i, 0, 20, 30);
        device_.SetClipRect(&column);
        device_.SetFont("", 20 + (frame + i) % 9, 0);
        // As i stays below 100, the number at the end makes each of the 3600 texts a new one. The
        // clip leaves the first letter, which is at least as wide as the column.
        device_.DrawText(std::string(30, letter(frame + i)) + std::to_string(frame * 100 + i),
                         column.left, 0);
      }
    });
    const PixelBuffer pixels = window_.ReadPixels();
    const uint8_t* row = pixels.Row(15);
    ASSERT_EQ(row[0], 's');
    // The font paints a letter with its own code as brightness, so a text that lost its place to
    // another shows up as a wrong byte.
    for (int i = 0; i < 60; ++i) ASSERT_EQ(row[(110 + 20 * i) * 4], letter(frame + i)) << frame;
  }
  EXPECT_EQ(font_->painted, 1 + 60 * 60);
}

TEST_F(TextTest, ComesBackAfterALostContext) {
  const auto draw = [&] {
    device_.SetFont("", 10, 0);
    device_.SetTextColors(kWhite, kBlack);
    device_.DrawText("abc", 0, 0);
  };
  Draw(draw);
  const PixelBuffer before = window_.ReadPixels();
  // The resources go while their context still exists, and come back once the new one is there.
  device_.ReleaseResources();
  window_.ReplaceContext();
  device_.CreateResources();
  EXPECT_TRUE(Draw(draw));
  EXPECT_EQ(window_.ReadPixels().bytes, before.bytes);
}

}  // namespace
}  // namespace quorli
