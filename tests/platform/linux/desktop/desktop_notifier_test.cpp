/*
 * Runs the notifier against a recorded desktop that keeps what is shown now and what was ever
 * shown. Texts go in with an id and a time, and the id decides what a later call replaces, cancels
 * or reports as clicked. Results arrive with delay, so the tests wait for the exact list,
 * including its order.
 */
#include "platform/linux/desktop/desktop_notifier.h"

#include <gmock/gmock.h>

#include <ctime>
#include <optional>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/main_thread.h"
#include "tests/support/event_recorder.h"
#include "tests/support/notification_desktop.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class DesktopNotifierTest : public testing::Test {
 protected:
  ~DesktopNotifierTest() override { DropMainThreadWork(); }

  static std::time_t Now() { return std::time(nullptr); }
  void WaitFor(const std::vector<std::string>& shown) {
    EXPECT_TRUE(EventRecorder::WaitUntil([&] { return desktop_.shown() == shown; }))
        << testing::PrintToString(desktop_.shown());
  }

  // The notifier comes last because its callback writes to clicked_ and it talks to desktop_; it
  // is destroyed before both. As an optional it can also be ended within a test.
  NotificationDesktop desktop_;
  std::vector<int> clicked_;
  std::optional<DesktopNotifier> notifier_{[this](int id) { clicked_.push_back(id); }};
};

TEST_F(DesktopNotifierTest, ShowsWhatOthersWroteAsItStands) {
  // The first line becomes the title, left as it is, and the rest the body, where markup is
  // escaped. The invalid byte turns into U+FFFD. The literal is split because "ca" would be read
  // as more hex digits of \xFF.
  notifier_->Show(7,
                  "Mei <3\n<b>tea</b> & \xFF"
                  "cake",
                  Now());
  WaitFor(
      {"Mei <3: &lt;b&gt;tea&lt;/b&gt; &amp; \xEF\xBF\xBD"
       "cake"});
  notifier_->Show(8, "A class begins", Now());
  // The same id replaces the text in its old place, so Mei stays first.
  notifier_->Show(7, "Mei\nmore", Now());
  WaitFor({"Mei: more", "A class begins: "});
  notifier_->Cancel(7);
  WaitFor({"A class begins: "});
  notifier_.reset();
  WaitFor({});
}

TEST_F(DesktopNotifierTest, WaitsForItsTime) {
  notifier_->Show(5, "later", Now() + 1000);
  notifier_->Show(6, "cancelled", Now() + 1);
  notifier_->Show(7, "too soon", Now() + 1);
  notifier_->Show(7, "soon", Now() + 2);
  notifier_->Cancel(6);
  WaitFor({"soon: "});
  // The history proves that "too soon" never appeared, not even briefly: the second call for 7
  // replaced the planned one.
  EXPECT_THAT(desktop_.history(), ElementsAre("soon: "));
}

TEST_F(DesktopNotifierTest, TellsOnceWhatWasClicked) {
  notifier_->Show(7, "Mei", Now());
  notifier_->Show(8, "Ting", Now());
  WaitFor({"Mei: ", "Ting: "});
  desktop_.Click("Ting");
  desktop_.Click("Mei");
  EXPECT_TRUE(EventRecorder::WaitUntil([this] { return clicked_.size() >= 2; }));
  EXPECT_THAT(clicked_, ElementsAre(8, 7));
}

TEST_F(DesktopNotifierTest, TakesBackWhatIsOnlyInTheListAnyMore) {
  notifier_->Show(7, "Mei", Now());
  WaitFor({"Mei: "});
  desktop_.Expire();
  notifier_->Show(8, "Ting", Now());
  // Although it has expired, 7 is still replaced where it stood, ahead of Ting.
  notifier_->Show(7, "Mei\nmore", Now());
  WaitFor({"Mei: more", "Ting: "});
  notifier_->Cancel(7);
  WaitFor({"Ting: "});
}

TEST_F(DesktopNotifierTest, DoesAsTheUserWishes) {
  notifier_->SetWishes(/*are_wanted=*/true, /*have_sound=*/false);
  notifier_->Show(7, "Mei", Now());
  WaitFor({"Mei: "});
  notifier_->SetWishes(/*are_wanted=*/false, /*have_sound=*/true);
  EXPECT_FALSE(notifier_->IsWorking());
  WaitFor({});
  // A later notification obeys the wishes of its time.
  notifier_->Show(8, "Ting", Now() + 2);
  // The wish is restored before the two seconds are over, so what counts is the wish when a
  // notification is due, not when it was asked for.
  notifier_->SetWishes(/*are_wanted=*/true, /*have_sound=*/true);
  WaitFor({"Ting: "});
  EXPECT_THAT(desktop_.history(), testing::Contains("(silent) Mei: "));
}

TEST(DesktopWithoutNotificationsTest, IsMentionedOnceInTheLog) {
  setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere", 1);
  // Atomic, since the sink may be called from another thread.
  std::atomic<int> lines = 0;
  SetDebugLogSink([&](std::string_view) { ++lines; });
  {
    DesktopNotifier notifier([](int) {});
    EXPECT_TRUE(notifier.IsWorking());
    notifier.Show(7, "Mei", std::time(nullptr));
    EXPECT_TRUE(EventRecorder::WaitUntil([&] { return !notifier.IsWorking(); }));
    // The failure is known by now; these calls must add no further line to the log.
    notifier.Show(8, "Ting", std::time(nullptr));
    notifier.Cancel(8);
  }
  // The sink refers to the local counter, so it is removed before the test ends, and after the
  // notifier is gone.
  SetDebugLogSink(nullptr);
  unsetenv("DBUS_SESSION_BUS_ADDRESS");
  EXPECT_EQ(lines, 1);
}

}  // namespace
}  // namespace quorli
