/*
 * Plays touches and frames to two scrolling controllers. The first moves a scrollbar's value: a
 * finger drags it, a release flings it, friction slows it and an end pulls it back. The second
 * does this for a rectangle on two axes. The fixture's Drag and Fling send one touch move for each
 * frame, and Wait lets frames pass, so that speeds come out the same at different frame rates.
 */
#include "kit/ui/motion/scroll_ctrl.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/scroll_view_ctrl.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

constexpr int kBounce = 200;

class ScrollCtrlTest : public testing::Test {
 protected:
  ScrollCtrlTest() {
    bar_->SetOrientation(KW_Scrollbar::Orientation::kVertical);
    bar_->SetRange(0, 10000);
    bar_->SetValue(5000);
    ctrl_.SetFriction(2);
    ctrl_.SetBounce(kBounce);
    // The controller is given a pointer to the bar, which stays in the fixture's hands.
    ctrl_.Attach(&*bar_);
  }

  void Wait(float seconds, int frames_per_second = 60) {
    // Rounds, because a product such as 1/6 * 144 may fall just below 24 as a float and would lose
    // a frame if it were cut off.
    const auto frames = static_cast<int>(std::lround(seconds * frames_per_second));
    for (int i = 0; i < frames; ++i) {
      ctrl_.Update(1.0f / frames_per_second);
      farthest_ = std::max(farthest_, bar_->value());
    }
  }
  // Moves the finger evenly.
  void Drag(int distance, float seconds, int frames_per_second = 60) {
    ctrl_.TouchDown(50, 500);
    const auto frames = static_cast<int>(std::lround(seconds * frames_per_second));
    for (int i = 1; i <= frames; ++i) {
      // The place is worked out from the start each time, so rounding doesn't add up and the last
      // move is exactly at 500 + distance.
      ctrl_.TouchMove(50, 500 + distance * i / frames);
      Wait(1.0f / frames_per_second, frames_per_second);
    }
  }
  void Fling(int distance, float seconds, int frames_per_second = 60) {
    Drag(distance, seconds, frames_per_second);
    // No frame passes between the last move and the release, so the finger still has its speed.
    ctrl_.TouchUp(50, 500 + distance);
  }

  // Optional, so that a test can destroy the bar while it is attached. Declared before the
  // controller, so that it otherwise outlives it.
  std::optional<KW_Scrollbar> bar_{std::in_place};
  UI_ScrollCtrl ctrl_;
  int farthest_ = 0;
};

TEST_F(ScrollCtrlTest, AFlingGoesEquallyFarAtAnyFrameRate) {
  for (const int frames_per_second : {30, 60, 144}) {
    bar_->SetValue(5000);
    Fling(-500, 1 / 6.0f, frames_per_second);
    // Moving the finger up by 500 raises the value by 500.
    EXPECT_EQ(bar_->value(), 5500);
    Wait(0.5f, frames_per_second);
    // 3000 pixels a second, of which friction 2 leaves 1 / e in half a second.
    EXPECT_NEAR(bar_->value(), 5500 + 1500 * (1 - std::exp(-1)), 15) << frames_per_second;
    Wait(5, frames_per_second);
    // In all a fling covers its speed divided by the friction: 3000 / 2 = 1500, from 5500 to 7000.
    EXPECT_NEAR(bar_->value(), 7000, 10) << frames_per_second;
    EXPECT_EQ(ctrl_.speed(), 0);
  }
}

TEST_F(ScrollCtrlTest, AFlingPassesTheEndALittleAndComesBack) {
  for (const int frames_per_second : {30, 60, 144}) {
    bar_->SetValue(9300);
    // Wait only ever raises this, so each round has to start it again.
    farthest_ = 0;
    // The finger brings the value to 9800, and the fling would run 1500 further, far past the end
    // at 10000. It may pass that by less than half the bounce, and comes to rest exactly on it.
    Fling(-500, 1 / 6.0f, frames_per_second);
    Wait(1, frames_per_second);
    EXPECT_GT(farthest_, 10020) << frames_per_second;
    EXPECT_LT(farthest_, 10000 + kBounce / 2) << frames_per_second;
    EXPECT_EQ(bar_->value(), 10000);
  }
}

TEST_F(ScrollCtrlTest, PullingBeyondAnEndGetsHarder) {
  bar_->SetValue(0);
  int last = 0;
  // The first pull can't take the bar further than the finger goes, which is 100.
  int last_step = 100;
  ctrl_.TouchDown(0, 0);
  for (int y = 100; y <= 1000; y += 100) {
    ctrl_.TouchMove(0, y);
    EXPECT_LE(last - bar_->value(), last_step);
    last_step = last - bar_->value();
    last = bar_->value();
  }
  EXPECT_LE(std::abs(last), kBounce);
  EXPECT_GT(std::abs(last), kBounce * 9 / 10);
  EXPECT_TRUE(ctrl_.IsPulled());

  // However the way is cut into moves, the finger's place decides.
  for (int y = 999; y >= 150; --y) ctrl_.TouchMove(0, y);
  const int slowly = bar_->value();
  // Goes out and back in two jumps, to be compared with the same way taken pixel by pixel. If each
  // move were damped on its own, the results would differ.
  ctrl_.TouchMove(0, 1000);
  ctrl_.TouchMove(0, 150);
  EXPECT_NEAR(bar_->value(), slowly, 1);

  Wait(0.5f);
  EXPECT_EQ(bar_->value(), slowly) << "held";
  ctrl_.TouchUp(0, 150);
  Wait(1);
  EXPECT_EQ(bar_->value(), 0);
  EXPECT_FALSE(ctrl_.IsPulled());
}

TEST_F(ScrollCtrlTest, TellsTapsFromDrags) {
  const int slop = TapSlop();
  ctrl_.TouchDown(50, 500);
  // Goes 100 across but just 2 along the bar, and only the way along it counts.
  ctrl_.TouchMove(150, 502);
  ctrl_.TouchUp(150, 501);
  EXPECT_LE(ctrl_.travelled(), slop) << "trembles, and moves across the list";

  ctrl_.TouchDown(50, 500);
  // Each move is a single pixel, and the release is back at the start. The way travelled is added
  // up, so neither small steps nor a return make this a tap.
  for (int y = 500; y < 500 + 2 * slop; ++y) ctrl_.TouchMove(50, y);
  ctrl_.TouchUp(50, 500);
  EXPECT_GT(ctrl_.travelled(), slop) << "slowly, and back again";

  Fling(-500, 0.2f);
  Wait(0.1f);
  // Touching a moving list stops it. The press counts as travelled, so that it doesn't also choose
  // what lies under the finger.
  ctrl_.TouchDown(50, 500);
  ctrl_.TouchUp(50, 500);
  EXPECT_GT(ctrl_.travelled(), slop) << "stops a fling";
  const int stopped = bar_->value();
  Wait(1);
  EXPECT_EQ(bar_->value(), stopped);
}

TEST_F(ScrollCtrlTest, AFingerThatRestsBeforeItLeavesFlingsNothing) {
  Drag(-500, 0.2f);
  Wait(0.3f);
  ctrl_.TouchUp(50, 0);
  Wait(1);
  EXPECT_NEAR(bar_->value(), 5500, 1);
}

TEST_F(ScrollCtrlTest, ALoopGoesOnAtTheOtherEnd) {
  ctrl_.SetLoop(true);
  bar_->SetRange(0, 1000);
  bar_->SetValue(900);
  ctrl_.TouchDown(0, 500);
  ctrl_.TouchMove(0, 300);
  // The finger has moved up by 200, so 900 becomes 1100, which wraps to 100 in a range of 1000.
  // Measured from the press, a finger at 600 then gives 900 - 100 = 800.
  EXPECT_EQ(bar_->value(), 100);
  ctrl_.TouchMove(0, 600);
  EXPECT_EQ(bar_->value(), 800);
}

TEST_F(ScrollCtrlTest, ScrollsToAValueUnlessTheUserDrags) {
  ctrl_.ScrollTo(6000, 1000);
  Wait(0.5f);
  EXPECT_NEAR(bar_->value(), 5500, 1);
  ctrl_.TouchDown(0, 500);
  ctrl_.TouchUp(0, 500);
  Wait(0.6f);
  EXPECT_EQ(bar_->value(), 6000) << "a tap doesn't stop it";

  ctrl_.ScrollTo(20000, 1e6f);
  Wait(0.1f);
  // A target outside the range ends at the nearest end.
  EXPECT_EQ(bar_->value(), 10000);

  ctrl_.ScrollTo(0, 1000);
  Wait(0.5f);
  // Half a second has taken the bar from 10000 to 9500, and the drag takes it to 9400. The drag
  // drops the target for good, and the pause before the release leaves no speed to fling with.
  Drag(100, 0.1f);
  Wait(1);
  ctrl_.TouchUp(50, 600);
  Wait(5);
  EXPECT_NEAR(bar_->value(), 9400, 2);
}

TEST_F(ScrollCtrlTest, FollowsWhatTheListDoesMeanwhile) {
  Fling(-500, 1 / 6.0f);
  Wait(0.1f);
  // Rows were added in front: the same content stays in view, and glides on.
  const int before = bar_->value();
  bar_->SetRange(0, 30000);
  bar_->SetValue(before + 20000);
  ctrl_.Attach(&*bar_, UI_ScrollCtrl::Motion::kKeep);
  Wait(5);
  // Without the change the fling would have ended at 7000, and it ends 20000 further on.
  EXPECT_NEAR(bar_->value(), 27000, 3);

  // More rows arrive while the end is pulled: the finger keeps its place.
  bar_->SetValue(30000);
  ctrl_.TouchDown(0, 500);
  ctrl_.TouchMove(0, 400);
  const int pulled = bar_->value();
  EXPECT_GT(pulled, 30000);
  bar_->SetRange(0, 40000);
  ctrl_.Attach(&*bar_);
  ctrl_.TouchMove(0, 300);
  // The old end no longer holds the bar back, so the finger's 100 pixels move it by the full 100.
  EXPECT_EQ(bar_->value(), pulled + 100);
}

TEST_F(ScrollCtrlTest, LeavesABarInItsRange) {
  KW_Scrollbar other;
  bar_->SetValue(0);
  ctrl_.TouchDown(0, 0);
  ctrl_.TouchMove(0, 300);
  EXPECT_LT(bar_->value(), 0);
  // Changing bars puts the first one back into its range, as nothing would pull it back
  // afterwards.
  ctrl_.Attach(&other);
  EXPECT_EQ(bar_->value(), 0);
  ctrl_.TouchMove(0, 500);
  EXPECT_EQ(other.value(), 0) << "the press was for the other list";

  ctrl_.Attach(&*bar_);
  // From here the controller is attached to a bar that is gone, and its calls must do nothing.
  // Wait can't be used, because it reads the bar; hence the direct Update.
  bar_.reset();
  ctrl_.TouchDown(0, 0);
  ctrl_.TouchMove(0, 300);
  ctrl_.Update(0.1f);
}

TEST_F(ScrollCtrlTest, LockedNothingMoves) {
  Drag(-100, 0.1f);
  ctrl_.SetLocked(true);
  // While locked, neither the move nor the speed of the drag counts, and unlocking doesn't bring
  // them back. The release is still noticed.
  ctrl_.TouchMove(50, 0);
  ctrl_.TouchUp(50, 0);
  Wait(1);
  ctrl_.SetLocked(false);
  Wait(1);
  EXPECT_EQ(bar_->value(), 5100);
  EXPECT_FALSE(ctrl_.IsPressed());
}

// --- UI_ScrollViewCtrl ---

class ScrollViewCtrlTest : public testing::Test {
 protected:
  ScrollViewCtrlTest() {
    // The content rectangle moves against the finger, and is kept inside this larger one.
    ctrl_.SetViewRect({-500, -500, 1500, 1500});
    ctrl_.SetContentRect({0, 0, 600, 900});
    ctrl_.SetBounce(100, 100);
    ctrl_.SetFriction(2);
  }

  UI_ScrollViewCtrl ctrl_;
};

TEST_F(ScrollViewCtrlTest, ADragKeepsToItsFirstAxis) {
  ctrl_.TouchDown(300, 300);
  ctrl_.TouchMove(301, 300);  // says nothing yet
  // Goes 10 across and 50 down the screen's height, which settles the axis as vertical. The later
  // way across is ignored, so only y changes, by the 100 from 300 to 200.
  ctrl_.TouchMove(290, 250);
  ctrl_.TouchMove(100, 200);
  EXPECT_EQ(ctrl_.content_rect(), Rect::At(0, 100, 600, 900));
  EXPECT_EQ(ctrl_.travelled(), 100);
  EXPECT_FALSE(ctrl_.CoversView());
}

TEST_F(ScrollViewCtrlTest, ComesBackFromBeyondTheView) {
  struct Case {
    bool elastic;
    bool is_far;
    int overshoot;
  };
  // Of the finger's 150 pixels an elastic axis yields 78, held back by the bounce of 100, and an
  // inelastic one all 150.
  for (const Case& c : {Case{true, true, 78}, Case{false, true, 150}}) {
    ctrl_.SetContentRect({-500, 0, 100, 900});
    ctrl_.SetElastic(c.elastic, true);
    ctrl_.TouchDown(300, 300);
    ctrl_.TouchMove(450, 300);
    ctrl_.TouchUp(450, 300);
    EXPECT_EQ(ctrl_.GetOvershoot(), (Point{-c.overshoot, 0}));
    EXPECT_EQ(ctrl_.IsPulledFarX(), c.is_far);
    EXPECT_FALSE(ctrl_.IsPulledFarY());
    for (int i = 0; i < 120; ++i) ctrl_.Update(1 / 60.0f);
    // Two seconds of frames bring the rectangle back exactly to the edge.
    EXPECT_EQ(ctrl_.content_rect().left, -500);
  }
  // The next page takes this one's place, and slides in.
  ctrl_.MoveContent(-600, 0);
  ctrl_.Update(1 / 60.0f);
  // One frame covers just part of the way back from -1100, so the movement can be seen.
  EXPECT_LT(ctrl_.content_rect().left, -500);
  for (int i = 0; i < 120; ++i) ctrl_.Update(1 / 60.0f);
  EXPECT_EQ(ctrl_.content_rect().left, -500);
}

}  // namespace
}  // namespace quorli
