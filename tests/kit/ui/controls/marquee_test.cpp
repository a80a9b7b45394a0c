/*
 * Runs a marquee against a test clock and looks at one rendered frame at a time. Movement is
 * judged by the first lit pixel of a row, the page by page reveal by the texts that the font has
 * painted. The clock only goes forward through Wait, so the times within a test add up.
 */
#include "kit/ui/controls/marquee.h"

#include "tests/kit/ui/control_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class MarqueeTest : public ControlTest {
 protected:
  // Hides the fixture's Add, which is why that one is called with its class name.
  KW_Marquee& Add(std::initializer_list<std::string_view> properties) {
    return ControlTest::Add<KW_Marquee>(ControlType::kMarquee, "a", Rect::At(0, 0, 100, 20),
                                        properties);
  }

  void Wait(int milliseconds) {
    SetClockForTest(now_ += milliseconds);
    Frame();
  }

  // Where the first lit pixel of a row lies in the control, or -1.
  int Start(int y) {
    // Rows are stored from the bottom up with four bytes to a pixel, and only a first byte of 0xFF
    // counts as lit.
    const PixelBuffer pixels = window_.ReadPixels();
    for (int x = 0; x < 100; ++x) {
      if (pixels.Row(pixels.height - 1 - y)[x * 4] == 0xFF) return x;
    }
    return -1;
  }

 private:
  int now_ = 0;
};

TEST_F(MarqueeTest, ScrollsOneLineAfterTheOther) {
  KW_Marquee& marquee = Add({kFont10, "Lines=ab\nabcd", "Speed=10", "RepeatCount=1"});
  Wait(0);
  EXPECT_EQ(Start(5), -1);
  Wait(500);
  EXPECT_EQ(Start(5), 50);
  // 2 letters and the width of 10 have passed, and a gap of 2.
  Wait(850);
  EXPECT_EQ(Start(5), -1);
  Wait(100);
  // The second line set out in the frame at 1450, not at 1400 when it was due, so 300 ms later it
  // has moved 30 pixels, from 100 to 70.
  Wait(300);
  EXPECT_EQ(Start(5), 70);
  EXPECT_FALSE(marquee.finished());
  Wait(1500);
  EXPECT_TRUE(marquee.finished());
  EXPECT_EQ(Start(5), -1);
}

TEST_F(MarqueeTest, NewsStopInTheMiddle) {
  Add({kFont10, "Lines=abcd", "Speed=10", "MarqueeType=NEWS"});
  Wait(300);
  EXPECT_EQ(Start(5), 70);
  // At 900 ms the line would have come to 10, but it rests at (100 - 40) / 2 = 30.
  Wait(600);
  EXPECT_EQ(Start(5), 30);
}

TEST_F(MarqueeTest, RollsUpwardsAndInAgainFromBelow) {
  Add({kFont10, "Lines=ab\ncd", "Speed=1", "MarqueeType=STARWAR", "LineHeight=10"});
  Wait(0);
  EXPECT_EQ(Start(19), 0);
  Wait(1500);
  EXPECT_EQ(Start(4), 0);
  EXPECT_EQ(Start(6), -1);
  Wait(600);
  EXPECT_EQ(Start(0), -1);
  Wait(1500);
  EXPECT_EQ(Start(14), -1);
  EXPECT_EQ(Start(16), 0);
}

TEST_F(MarqueeTest, RevealsPagesOfWholeCharacters) {
  KW_Marquee& marquee = Add({kFont10, "Lines=早安\nab\nlast", "Speed=1", "MarqueeType=RPG",
                             "LineHeight=10", "AutoPause=true", "RepeatCount=2"});
  Wait(0);
  font_->TakePainted();
  // One byte is revealed per second. Five bytes hold 早 and only a part of 安, which must not show;
  // seven hold both and the "a".
  Wait(5000);
  EXPECT_THAT(font_->TakePainted(), ElementsAre("早"));
  Wait(2000);
  EXPECT_THAT(font_->TakePainted(), ElementsAre("早安", "a"));
  Wait(60'000);
  Wait(60'000);
  EXPECT_THAT(font_->TakePainted(), ElementsAre("ab"));
  EXPECT_TRUE(marquee.paused());
  marquee.Resume();
  Wait(2000);
  EXPECT_THAT(font_->TakePainted(), ElementsAre("la"));
  Wait(60'000);
  Wait(60'000);
  EXPECT_FALSE(marquee.finished()) << "A page that waits is still the same run";
  // Two pages make a run, so this opens the second run and the next Resume its last page.
  marquee.Resume();
  Wait(60'000);
  marquee.Resume();
  Wait(60'000);
  EXPECT_TRUE(marquee.finished());
}

TEST_F(MarqueeTest, TakesALayoutWithoutHeights) {
  for (const char* type : {"MarqueeType=STARWAR", "MarqueeType=RPG"}) {
    KW_Marquee& marquee = Add({kFont10, "Lines=ab\ncd", "LineHeight=0", type});
    marquee.SetSize(0, 0);
    Wait(1500);
    project_.Clear();
  }
}

}  // namespace
}  // namespace quorli
