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
  bool Takes(int64_t time, guint key) {
    SetClockForTest(time);
    GdkEvent event{};
    event.type = key == kPointer ? GDK_BUTTON_PRESS : GDK_KEY_PRESS;
    if (key != kPointer) event.key.keyval = key;
    return presses_.Take(event) > 0;
  }

  EarlyPresses presses_{true};
};

TEST_F(EarlyPressesTest, OnlyLettersDontPutOffTheEnd) {
  EXPECT_TRUE(Takes(5000, GDK_KEY_a)) << "not seen yet";
  presses_.OnSeen();
  EXPECT_TRUE(Takes(5400, GDK_KEY_a));
  EXPECT_FALSE(Takes(5500, GDK_KEY_b));
  for (const guint key : {GDK_KEY_Return, GDK_KEY_space, GDK_KEY_Down, GDK_KEY_Tab}) {
    SetClockForTest(5000);
    presses_.Begin();
    presses_.OnSeen();
    EXPECT_TRUE(Takes(5400, key)) << key;
    EXPECT_TRUE(Takes(5800, key)) << key;
    EXPECT_FALSE(Takes(5800, GDK_KEY_Escape)) << key;
    EXPECT_FALSE(Takes(6300, key)) << key;
  }
}

TEST_F(EarlyPressesTest, WhoeverMovesThePointerThereMayPressSooner) {
  const auto see = [this] {
    SetClockForTest(5000);
    presses_.Begin();
    presses_.OnSeen();
  };
  see();
  EXPECT_TRUE(Takes(5900, kPointer));
  Point(330);  // it only trembles
  EXPECT_TRUE(Takes(6900, kPointer));
  EXPECT_FALSE(Takes(7400, kPointer));
  Point(300);
  see();
  Point(350);
  EXPECT_TRUE(Takes(5900, kPointer));
  EXPECT_FALSE(Takes(6400, kPointer));
}

}  // namespace
}  // namespace quorli
