/*
 * Checks the queue that carries work from other threads to the main one: RunOnMainThread adds,
 * DrainMainThreadWork runs what was waiting, DropMainThreadWork discards. The queue and the
 * wake-up function outlive a test, so each one must leave no work behind.
 */
#include "kit/base/tasks/main_thread.h"

#include <gmock/gmock.h>

#include <atomic>
#include <memory>
#include <thread>
#include <vector>

namespace quorli {
namespace {

using testing::ElementsAre;

TEST(MainThread, RunsWorkInOrderAndLeavesNewWorkForTheNextFrame) {
  std::vector<int> ran;
  RunOnMainThread([&ran] {
    ran.push_back(1);
    RunOnMainThread([&ran] { ran.push_back(3); });
  });
  RunOnMainThread([&ran] { ran.push_back(2); });
  DrainMainThreadWork();
  EXPECT_THAT(ran, ElementsAre(1, 2));
  DrainMainThreadWork();
  EXPECT_THAT(ran, ElementsAre(1, 2, 3));
}

TEST(MainThread, KeepsTheOrderWhenWorkRunsAFrameOfItsOwn) {
  std::vector<int> ran;
  RunOnMainThread([&ran] {
    ran.push_back(1);
    RunOnMainThread([&ran] { ran.push_back(3); });
    // 2 was waiting before 3 was added, so the inner drain must first finish what the outer one
    // had left.
    DrainMainThreadWork();
  });
  RunOnMainThread([&ran] { ran.push_back(2); });
  DrainMainThreadWork();
  EXPECT_THAT(ran, ElementsAre(1, 2, 3));
}

TEST(MainThread, DroppedWorkIsReleasedAndNeverRuns) {
  auto held = std::make_shared<int>(0);
  // Drops work that the running drain was about to reach; the use count shows that its captures go
  // too.
  RunOnMainThread([] { DropMainThreadWork(); });
  RunOnMainThread([held] { ++*held; });
  DrainMainThreadWork();
  EXPECT_EQ(*held, 0);
  EXPECT_EQ(held.use_count(), 1);
}

TEST(MainThread, TakesWorkFromManyThreadsAndWakesTheWindowForEach) {
  constexpr int kThreads = 4, kPieces = 500;
  std::atomic<int> woken = 0;
  SetMainThreadWakeUp([&woken] { ++woken; });
  int done = 0;  // only touched here, although many threads ask for it
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < kThreads; ++i) {
      threads.emplace_back([&done] {
        for (int j = 0; j < kPieces; ++j) RunOnMainThread([&done] { ++done; });
      });
    }
    while (done < kThreads * kPieces) DrainMainThreadWork();
  }
  // The function refers to woken, so it must be gone before that local ends; the threads have been
  // joined above.
  SetMainThreadWakeUp(nullptr);
  EXPECT_EQ(woken, kThreads * kPieces);
}

TEST(MainThread, TheFirstThreadThatIsMarkedStaysTheMainOne) {
  MarkMainThread();
  std::jthread([] {
    MarkMainThread();
    EXPECT_FALSE(IsMainThread());
  }).join();
  EXPECT_TRUE(IsMainThread());
}

}  // namespace
}  // namespace quorli
