/*
 * Feeds made-up key and button events at set times to the filter that swallows presses made before
 * the user can have seen a window. Time comes from the test clock, while the pointer is really
 * moved, since the filter looks at its place.
 */
#include "platform/linux/desktop/early_presses.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "kit/base/clock.h"
#include "platform/linux/desktop/gtk_host.h"
#include "tests/platform/linux/desktop_session.h"

namespace quorli {
namespace {

constexpr guint kPointer = 0;

class EarlyPressesTest : public testing::Test {
 protected:
  EarlyPressesTest() {
    DesktopSession::Get();
    EXPECT_TRUE(GtkHost::Init());
    Point(300);
    SetClockForTest(5000);
  }
  ~EarlyPressesTest() override { ReleaseClockForTest(); }

  void Point(int x) {
    const std::string place = std::to_string(x) + " 300";
    EXPECT_EQ(std::system(("xdotool mousemove " + place).c_str()), 0);
  }
  // True means that the filter swallowed the press. The event is zeroed but for the fields set
  // here, and Shift is marked as a modifier as GDK would do.
  bool Takes(int64_t time, guint key) {
    SetClockForTest(time);
    GdkEvent event{};
    event.type = key == kPointer ? GDK_BUTTON_PRESS : GDK_KEY_PRESS;
    if (key != kPointer) event.key.keyval = key;
    if (key == GDK_KEY_Shift_L) event.key.is_modifier = 1;
    return presses_.Take(event) > 0;
  }

  EarlyPresses presses_{true};
};

TEST_F(EarlyPressesTest, WritingCountsSoonAndLeavesThePauseAsItIs) {
  EXPECT_TRUE(Takes(5000, GDK_KEY_a)) << "not seen yet";
  presses_.OnSeen();
  EXPECT_TRUE(Takes(5400, GDK_KEY_a));
  for (const guint key : {GDK_KEY_b, GDK_KEY_Shift_L, GDK_KEY_B, GDK_KEY_BackSpace}) {
    EXPECT_FALSE(Takes(5500, key)) << key;
  }
  EXPECT_TRUE(Takes(5900, GDK_KEY_Return));
  EXPECT_TRUE(Takes(6300, GDK_KEY_a));
  // This is 1000 after the last Return but only 600 after the swallowed letter, so letters don't
  // start the pause anew.
  EXPECT_FALSE(Takes(6900, GDK_KEY_Return));
}

TEST_F(EarlyPressesTest, NoBeatIsHeardButAllThatFollowsAPause) {
  for (const guint key : {guint{GDK_KEY_Return}, guint{GDK_KEY_space}, guint{GDK_KEY_Down},
                          guint{GDK_KEY_Tab}, kPointer}) {
    SetClockForTest(5000);
    presses_.Begin();
    presses_.OnSeen();
    // The presses at 5100, 6000 and so on to 59100 are 900 apart, too close to count as a pause,
    // so none gets through however long it goes on.
    for (int64_t time = 5100; time < 60000; time += 900) EXPECT_TRUE(Takes(time, key)) << key;
    EXPECT_FALSE(Takes(60000, GDK_KEY_Escape)) << key;
    EXPECT_FALSE(Takes(62000, key)) << key;
    // Once a press has passed after a pause, quick ones are let through too.
    EXPECT_FALSE(Takes(62100, key)) << key;
    EXPECT_FALSE(Takes(62200, kPointer)) << key;
  }
}

TEST_F(EarlyPressesTest, WhoeverMovesThePointerThereMayPressSooner) {
  presses_.OnSeen();
  Point(310);  // it only trembles
  EXPECT_TRUE(Takes(6900, kPointer));
  Point(320);
  EXPECT_TRUE(Takes(7800, kPointer));
  // After the move by 20 pixels a pause of 1000 is enough; the 900 before the last press was not.
  EXPECT_FALSE(Takes(8800, kPointer));
}

}  // namespace
}  // namespace quorli
