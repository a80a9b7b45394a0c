#include "platform/linux/desktop/early_presses.h"

#include <gtest/gtest.h>

#include "kit/base/clock.h"
#include "platform/linux/desktop/gtk_host.h"
#include "tests/platform/linux/desktop_session.h"

namespace quorli {
namespace {

TEST(EarlyPressesTest, OnlyLettersDontPutOffTheEnd) {
  DesktopSession::Get();
  ASSERT_TRUE(GtkHost::Init());
  EarlyPresses presses;
  const auto takes = [&](int64_t time, guint key) {
    SetClockForTest(time);
    GdkEvent event{};
    event.type = key ? GDK_KEY_PRESS : GDK_BUTTON_PRESS;
    if (key) event.key.keyval = key;
    return presses.Take(event);
  };
  EXPECT_TRUE(takes(5000, GDK_KEY_a)) << "not seen yet";
  presses.OnSeen();
  EXPECT_TRUE(takes(5400, GDK_KEY_a));
  EXPECT_FALSE(takes(5500, GDK_KEY_b));
  for (const guint key : {0, GDK_KEY_Return, GDK_KEY_space, GDK_KEY_Down, GDK_KEY_Tab}) {
    SetClockForTest(5000);
    presses.Begin();
    presses.OnSeen();
    EXPECT_TRUE(takes(5400, key)) << key;
    EXPECT_TRUE(takes(5800, key)) << key;
    EXPECT_FALSE(takes(5800, GDK_KEY_Escape)) << key;
    EXPECT_FALSE(takes(6300, key)) << key;
  }
  ReleaseClockForTest();
}

}  // namespace
}  // namespace quorli
