/*
 * Checks that a CS_Lock can be entered again by its owner, gives up after a time-out, and reports
 * its holders through LockTracer. The fixture collects the debug log in log_ and reads dumps back
 * from a temporary file. Log sink and tracer outlive a test, so the destructor switches both off
 * for the next one.
 */
#include "kit/base/tasks/cs_lock.h"

#include <gmock/gmock.h>

#include <atomic>
#include <latch>
#include <memory>
#include <thread>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/lock_tracer.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::Not;

class LockTest : public testing::Test {
 protected:
  LockTest() {
    SetDebugLogSink([this](std::string_view line) { log_ += line; });
  }
  ~LockTest() override {
    LockTracer::Disable();
    SetDebugLogSink(nullptr);
  }

  std::string Dump() const {
    EXPECT_TRUE(LockTracer::Dump(folder_ / "locks.txt"));
    return folder_.Read("locks.txt");
  }

  const TemporaryFolder folder_;
  std::string log_;
};

bool CanLockElsewhere(CS_Lock& lock) {
  bool held = false;
  // A second thread is needed because the owner may enter again. The temporary guard lets go at
  // the end of the statement, so the lock is free before the thread ends.
  std::thread([&] { held = CS_Lock::Guard(lock).held(); }).join();
  return held;
}

TEST_F(LockTest, ALockWithATimeOutGivesUpAndLeavesTheOwnerAlone) {
  CS_Lock lock(10);
  {
    const CS_Lock::Guard outer(lock);
    {
      const CS_Lock::Guard inner(lock);
      EXPECT_TRUE(inner.held());
    }
    EXPECT_FALSE(CanLockElsewhere(lock));
    EXPECT_THAT(log_, ContainsRegex("Try failed at file .*cs_lock_test.cpp, line [0-9]+"));
    // The guard that gave up has not opened the lock.
    EXPECT_FALSE(CanLockElsewhere(lock));
  }
  EXPECT_TRUE(CanLockElsewhere(lock));
}

TEST_F(LockTest, TracerListsTheNewestPlaceFirst) {
  EXPECT_EQ(Dump(), "Call-stack tracing is disabled. No call stack info is dumped.\r\n");

  CS_Lock first, second;
  LockTracer::Enable();
  std::unique_ptr<CS_Lock::Guard> outer(new CS_Lock::Guard(first));
  // The expected lines count from outer: again stands 2 below it and inner 3, so adding or
  // removing lines in between changes the result.
  const int outer_line = __LINE__ - 1;
  const CS_Lock::Guard again(first);
  const CS_Lock::Guard inner(second);
  const auto call = [](int recursions, int line) {
    return "CRITICAL_SECTION 0x[0-9A-F]+ \\(OwningThread=[0-9]+ LockCount=" +
           std::to_string(recursions - 1) + " RecursionCount=" + std::to_string(recursions) +
           "\\) call from [^ ]*cs_lock_test.cpp, line " + std::to_string(line) + "\r\n";
  };
  EXPECT_THAT(Dump(), MatchesRegex("Call stack #1 \\[Thread [0-9]+\\]\r\n" +
                                   call(1, outer_line + 3) + call(2, outer_line + 2) +
                                   call(2, outer_line) + "\r\nDeadlock is not found.\r\n"));
  outer.reset();
  // Releasing outer removes the newest entry of first, so the line of outer stays listed, now with
  // a recursion count of 1.
  EXPECT_THAT(Dump(), ContainsRegex(call(1, outer_line + 3) + call(1, outer_line)));
}

TEST_F(LockTest, TracerNotes32PlacesOfAThread) {
  LockTracer::Enable();
  CS_Lock lock;
  std::vector<std::unique_ptr<CS_Lock::Guard>> guards;
  for (int i = 0; i < 32; ++i) guards.push_back(std::make_unique<CS_Lock::Guard>(lock));
  EXPECT_THAT(log_, IsEmpty());
  // The 33rd entry is logged as an overflow; the 33 releases below must still leave nothing
  // listed.
  guards.push_back(std::make_unique<CS_Lock::Guard>(lock));
  EXPECT_EQ(log_, "Invalid CS_Lock::Lock(), the call stack is overflow!");
  guards.clear();
  EXPECT_EQ(Dump(), "Deadlock is not found.\r\n");
}

TEST_F(LockTest, TracerFindsADeadlock) {
  LockTracer::Enable();
  // The time-out ends the deadlock when it has been seen.
  CS_Lock first(1000), second;
  std::latch both_hold_one(2);
  std::atomic<bool> over = false;
  const auto lock_both = [&](CS_Lock& one, CS_Lock& other) {
    const CS_Lock::Guard guard(one);
    // Neither thread asks for its second lock until both hold their first, which makes the
    // deadlock certain.
    both_hold_one.arrive_and_wait();
    const CS_Lock::Guard blocked(other);
    // Set also when the guard gave up, so the dumping loop ends even if it missed the deadlock.
    over = true;
  };
  std::thread a([&] { lock_both(first, second); });
  std::thread b([&] { lock_both(second, first); });
  std::string report;
  while (report.find("Deadlock found!") == report.npos && !over) report = Dump();
  a.join();
  b.join();

  const size_t path = report.find("Deadlock found! Call path: \r\n");
  ASSERT_NE(path, report.npos);
  const std::string_view calls = std::string_view(report).substr(path);
  EXPECT_EQ(std::ranges::count(calls, '\n'), 4);
  // The exclamation mark matters, since a dump without a deadlock also has the word found, but
  // with a full stop.
  EXPECT_THAT(Dump(), Not(HasSubstr("found!")));
}

}  // namespace
}  // namespace quorli
