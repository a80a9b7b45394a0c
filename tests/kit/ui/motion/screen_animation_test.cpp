/*
 * Runs fades and slides of a whole screen by passing frame times to Update and checks what the
 * screen looks like in between. Starting one puts the screen at its first value at once, the first
 * Update moves nothing however long it took, and later ones advance by their seconds. Finish jumps
 * to the end, which may also hide the screen.
 */
#include "kit/ui/motion/fade_ctrl.h"
#include "kit/ui/motion/slide_ctrl.h"
#include "tests/kit/ui/screen_test.h"

namespace quorli {
namespace {

using testing::FloatEq;

class ScreenAnimationTest : public ScreenTest {
 protected:
  ScreenAnimationTest() : screen_(Open("page", {{"A", {0, 0, 100, 100}}, {"B", {0, 0, 9, 9}}})) {
    screen_.SetVisible(true);
  }

  float Opacity(std::string_view name) { return ControlOf(screen_, name).opacity(); }

  TestScreen& screen_;
};

TEST_F(ScreenAnimationTest, FadesAllButTheExcluded) {
  UI_FadeCtrl fade(screen_);
  fade.Exclude(ControlOf(screen_, "B"));
  fade.FadeOut();
  fade.FadeIn();
  EXPECT_EQ(Opacity("A"), 0) << "before the next frame is drawn";
  fade.Update(10);
  EXPECT_EQ(Opacity("A"), 0) << "the first frame may have taken long";
  fade.Update(0.2f);
  // After 0.2 seconds the opacity is 0.4, so a full fade takes half a second and the next 0.4
  // seconds go past its end.
  EXPECT_THAT(Opacity("A"), FloatEq(0.4f));
  EXPECT_EQ(Opacity("B"), 1);
  EXPECT_TRUE(fade.IsRunning());
  fade.Update(0.4f);
  EXPECT_EQ(Opacity("A"), 1);
  EXPECT_FALSE(fade.IsRunning());
}

TEST_F(ScreenAnimationTest, AFadedOutScreenHidesAndIsReadyToBeShownAgain) {
  UI_FadeCtrl fade(screen_);
  fade.SetHideOnFinish(true);
  fade.FadeOut();
  fade.Finish();
  EXPECT_FALSE(screen_.IsVisible());
  // The opacity is put back once the screen is hidden; otherwise it would be invisible when it is
  // shown again.
  EXPECT_EQ(Opacity("A"), 1);

  screen_.SetVisible(true);
  // With equal values there is nothing to fade, so it ends, and hides the screen, without waiting
  // for an Update.
  fade.Start(0.5f, 0.5f);
  EXPECT_FALSE(screen_.IsVisible());
  EXPECT_EQ(Opacity("A"), 1);
}

TEST_F(ScreenAnimationTest, ASlideTakesTheSameWayAtAnyFrameRate) {
  UI_SlideCtrl slide(screen_);
  slide.SetSpeed(2000, 1000);
  for (const int frames_per_second : {30, 60, 144}) {
    slide.Start({640, 0}, {0, 0});
    EXPECT_EQ(screen_.GetPosition(), (Point{640, 0})) << "before the next frame is drawn";
    slide.Update(1);
    EXPECT_EQ(screen_.GetPosition(), (Point{640, 0}));
    for (int i = 0; i < frames_per_second / 6; ++i) slide.Update(1.0f / frames_per_second);
    // The speed starts at 2000 and falls by 1000 a second. In 1/6 second that makes 2000 / 6 - 500
    // / 36, about 319 pixels, so 640 has come down to about 321.
    EXPECT_NEAR(screen_.GetPosition().x, 321, 1) << frames_per_second;
    for (int i = 0; i < frames_per_second / 3; ++i) slide.Update(1.0f / frames_per_second);
    EXPECT_EQ(screen_.GetPosition(), (Point{0, 0}));
    EXPECT_FALSE(slide.IsRunning());
  }
}

TEST_F(ScreenAnimationTest, ASlideAlongOneAxisKeepsTheOther) {
  UI_SlideCtrl slide(screen_);
  screen_.SetPosition(10, 20);
  slide.SlideToX(110);
  EXPECT_EQ(slide.GetDistance(), (Point{100, 0}));
  slide.Finish();
  // Sets y to 300 at once and slides it to 50, while x stays at the 110 that the first slide
  // reached.
  slide.SlideY(300, 50);
  EXPECT_EQ(screen_.GetPosition(), (Point{110, 300}));
  slide.Finish();
  EXPECT_EQ(screen_.GetPosition(), (Point{110, 50}));
}

TEST_F(ScreenAnimationTest, ASlideAlwaysEnds) {
  UI_SlideCtrl slide(screen_);
  slide.SetSpeed(1000, 0);
  slide.SlideTo({0, 200});
  for (int i = 0; i < 300; ++i) slide.Update(1 / 60.0f);
  EXPECT_FALSE(slide.IsRunning());
  EXPECT_EQ(slide.GetProgress(), 1);

  slide.SetHideOnFinish(true);
  // A slide to the present place has no way to go, yet it still has to end and hide the screen.
  slide.SlideTo(screen_.GetPosition());
  slide.Update(0);
  EXPECT_FALSE(screen_.IsVisible());
}

}  // namespace
}  // namespace quorli
