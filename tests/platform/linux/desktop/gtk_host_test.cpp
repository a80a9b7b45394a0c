/*
 * Unsets DISPLAY in a child process, where Init, Pump and HasWindow must all return false and the
 * missing display be reported on stderr.
 */
#include "platform/linux/desktop/gtk_host.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace quorli {
namespace {

TEST(GtkHostTest, DoesWithoutADisplay) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto start = [] {
    unsetenv("DISPLAY");
    const bool started = GtkHost::Init() || GtkHost::Pump() || GtkHost::HasWindow();
    std::exit(started ? 1 : 0);
  };
  EXPECT_EXIT(start(), testing::ExitedWithCode(0), "no X display");
}

}  // namespace
}  // namespace quorli
