/*
 * Clicks at computed places along the row of dots on the intro screen and tells from the sky
 * panel's colour which page came up.
 */
#include "app/screens/account/intro_ui.h"

#include "kit/ui/controls/panel.h"
#include "kit/ui/look.h"
#include "tests/app/core/screen_fixture.h"

namespace quorli {
namespace {

using IntroTest = ScreenTest;

TEST_F(IntroTest, ADotLeadsToItsPage) {
  const KW_Project& layout = Open<IntroUI>().project();
  const Rect dots = layout.Find("PageLabel")->bounds();
  const auto tap = [&](int x) {
    Do("click=" + std::to_string(x) + "," + std::to_string(dots.top + 2));
    stage_.Wait(1);
    return layout.Find<KW_Panel>("SkyPanel")->color();
  };
  EXPECT_EQ(tap(dots.right - 2), look::kSkyStocks);
  EXPECT_EQ(tap(dots.left + 2), look::kSkyTalk);
  EXPECT_EQ(tap((dots.left + dots.right) / 2 + dots.height()), look::kSkyLearn);
  // With left 100 and width 60 this clicks at 220, beyond the right end, so the page stays.
  EXPECT_EQ(tap(dots.left + dots.width() * 2), look::kSkyLearn);
}

}  // namespace
}  // namespace quorli
