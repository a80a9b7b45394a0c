/*
 * Drives a TaskScheduler with small tasks whose Run calls a lambda, and checks order, repeats,
 * delays, cancelling, stopping and use from many threads. A run that returns true asks for
 * another; false ends the task. Latches tell the test when a worker has reached a point, and
 * Drain, on a scheduler with one worker, waits until earlier work is through. Tasks are shared by
 * reference count, so some cases check who still holds one after Cancel or Stop.
 */
#include "kit/base/tasks/async_task.h"

#include <gmock/gmock.h>

#include <atomic>
#include <functional>
#include <latch>

namespace quorli {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;
using testing::ElementsAre;

class TestTask : public AsyncTask {
 public:
  explicit TestTask(std::function<bool()> work, float delay = 0) : work_(std::move(work)) {
    set_delay(delay);
  }
  ~TestTask() override {
    if (on_destroyed) on_destroyed();
  }

  std::function<void()> on_destroyed;

 protected:
  bool Run() override { return work_(); }

 private:
  const std::function<bool()> work_;
};

// Returns when everything submitted before has run on a scheduler with one worker.
void Drain(TaskScheduler& scheduler, float delay = 0) {
  std::latch done(1);
  ASSERT_TRUE(scheduler.Submit(MakeRef<TestTask>([&] { return done.count_down(), false; }, delay)));
  done.wait();
}

TEST(AsyncTaskTest, RunsInTheOrderInWhichTasksBecomeDue) {
  TaskScheduler scheduler;
  ASSERT_TRUE(scheduler.Start(1));
  std::vector<int> order;
  const auto submit = [&](int number, float delay) {
    scheduler.Submit(
        MakeRef<TestTask>([&order, number] { return order.push_back(number), false; }, delay));
  };
  // A round counts only if all were submitted before the first of them was due.
  for (bool was_held_up = true; was_held_up;) {
    order.clear();
    const auto began = steady_clock::now();
    // 3 and 4 share a delay and must keep their order of submission, while 1 and 2 come later but
    // are due sooner.
    submit(3, 0.2f);
    submit(4, 0.2f);
    submit(1, 0);
    submit(2, 0.0005f);
    was_held_up = steady_clock::now() - began > milliseconds(190);
    // Due after 210 ms, later than 3 and 4 with their 200 ms, so even a rejected round is through
    // before the next one clears order.
    Drain(scheduler, 0.21f);
  }
  EXPECT_THAT(order, ElementsAre(1, 2, 3, 4));
}

TEST(AsyncTaskTest, RepeatsAsOftenAsAllowedAndWanted) {
  // A repeat_count above 0 limits the runs; 0 and -1 set no limit. The last state tells what ended
  // the task: with 3 allowed and 5 wanted the third run still returns true and leaves kRepeat,
  // with 2 wanted the second returns false and leaves kDone.
  const struct {
    int repeat_count, wanted, runs;
    AsyncTask::State state;
  } cases[] = {{1, 5, 1, AsyncTask::State::kRepeat},
               {3, 5, 3, AsyncTask::State::kRepeat},
               {3, 2, 2, AsyncTask::State::kDone},
               {0, 5, 5, AsyncTask::State::kDone},
               {-1, 5, 5, AsyncTask::State::kDone}};
  TaskScheduler scheduler;
  // Asking for 0 workers must still give one, or the first Drain would never return.
  ASSERT_TRUE(scheduler.Start(0));
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.repeat_count);
    int runs = 0;
    const auto task = MakeRef<TestTask>([&] { return ++runs < expected.wanted; });
    task->set_repeat_count(expected.repeat_count);
    // A second submission counts anew.
    for (int submission = 0; submission < 2; ++submission) {
      runs = 0;
      ASSERT_TRUE(task->Schedule(scheduler));
      for (int i = 0; i < 5; ++i) Drain(scheduler);
      EXPECT_EQ(runs, expected.runs);
      EXPECT_EQ(task->state(), expected.state);
    }
  }
}

TEST(AsyncTaskTest, MeasuresTheDelayFromThePreviousStart) {
  TaskScheduler scheduler;
  scheduler.Start(1);
  std::vector<steady_clock::time_point> starts;
  std::latch has_run(3);
  AsyncTask::State between_runs{};
  RefPtr<TestTask> task;
  task = MakeRef<TestTask>(
      [&] {
        starts.push_back(steady_clock::now());
        if (starts.size() == 1) {
          // The only worker is busy with this run, so the probe waits until it ends. The probe was
          // due at about 200 ms and the second run at 400 ms, so the probe goes first and sees the
          // state between the runs.
          scheduler.Submit(MakeRef<TestTask>([&] { return between_runs = task->state(), false; }));
          std::this_thread::sleep_for(milliseconds(250));
        }
        return has_run.count_down(), true;
      },
      0.2f);
  task->set_repeat_count(3);
  const auto submitted = steady_clock::now();
  task->Schedule(scheduler);
  has_run.wait();
  Drain(scheduler);
  ASSERT_EQ(starts.size(), 3u);
  EXPECT_GE(starts[0] - submitted, milliseconds(200));
  EXPECT_EQ(between_runs, AsyncTask::State::kPending) << "the first run has used up the delay";
  // The second run starts when the first ends, at 450 ms at the earliest, and the third 200 ms
  // after that.
  EXPECT_GE(starts[2] - submitted, milliseconds(200 + 250 + 200));
}

TEST(AsyncTaskTest, CancelWaitsForARunningTask) {
  TaskScheduler scheduler;
  scheduler.Start(2);
  std::latch started(1);
  std::atomic<bool> ended = false;
  const auto task = MakeRef<TestTask>([&] {
    started.count_down();
    std::this_thread::sleep_for(milliseconds(50));
    // Returning true without a limit on repeats leaves Cancel as the only end; ended shows that it
    // waited for the run.
    return ended = true;
  });
  task->set_repeat_count(0);
  task->Schedule(scheduler);
  started.wait();
  EXPECT_FALSE(task->Schedule(scheduler));
  task->Cancel();
  EXPECT_TRUE(ended);
  EXPECT_EQ(task->state(), AsyncTask::State::kDone);
}

TEST(AsyncTaskTest, ATaskMayCancelItself) {
  TaskScheduler scheduler;
  scheduler.Start(1);
  int runs = 0;
  RefPtr<TestTask> task;
  task = MakeRef<TestTask>([&] {
    // Waiting here for the running task would block on itself, so Cancel returns and only prevents
    // the repeat that the result asks for.
    task->Cancel();
    return ++runs < 10;
  });
  task->set_repeat_count(0);
  task->Schedule(scheduler);
  Drain(scheduler);
  Drain(scheduler);
  EXPECT_EQ(runs, 1);
  EXPECT_EQ(task->state(), AsyncTask::State::kDone);
}

TEST(AsyncTaskTest, ACancelledTaskIsReleasedAtOnceAndCanBeSubmittedAgain) {
  TaskScheduler scheduler;
  scheduler.Start(1);
  std::atomic<int> runs = 0;
  const auto task = MakeRef<TestTask>([&] { return ++runs, false; }, 3600);
  ASSERT_TRUE(scheduler.Submit(task));
  EXPECT_FALSE(scheduler.Submit(task));
  // One reference is held here and one by the scheduler; the refused second submission added none.
  EXPECT_EQ(task->ref_count(), 2);
  task->Cancel();
  EXPECT_EQ(task->ref_count(), 1);
  EXPECT_EQ(task->state(), AsyncTask::State::kCancelled);

  ASSERT_TRUE(scheduler.Submit(task));
  EXPECT_TRUE(scheduler.Remove(*task));
  EXPECT_FALSE(scheduler.Remove(*task));

  task->set_delay(0);
  ASSERT_TRUE(scheduler.Submit(task));
  Drain(scheduler);
  EXPECT_EQ(runs, 1);
}

TEST(AsyncTaskTest, StopEndsTheRunningTasksAndReleasesTheOthers) {
  TaskScheduler scheduler;
  const auto kept = MakeRef<TestTask>([] { return true; }, 3600);
  EXPECT_FALSE(kept->Schedule(scheduler));
  scheduler.Start(5);

  int destroyed = 0;
  bool run_ended = false;
  std::latch started(1);
  scheduler.Submit(MakeRef<TestTask>([&] {
    started.count_down();
    std::this_thread::sleep_for(milliseconds(20));
    return run_ended = true;
  }));
  auto delayed = MakeRef<TestTask>([] { return true; }, 3600);
  delayed->on_destroyed = [&] { ++destroyed; };
  // Moved in, so the scheduler holds the only reference and Stop must destroy the task.
  scheduler.Submit(std::move(delayed));
  kept->Schedule(scheduler);
  started.wait();
  scheduler.Stop();

  EXPECT_TRUE(run_ended);
  EXPECT_EQ(destroyed, 1);
  EXPECT_EQ(kept->state(), AsyncTask::State::kCancelled);
  EXPECT_EQ(kept->ref_count(), 1);
  EXPECT_FALSE(kept->Schedule(scheduler));

  ASSERT_TRUE(scheduler.Start(1));
  Drain(scheduler);
}

// The worker that waits for the delayed task may get the long one: then another has to take over.
TEST(AsyncTaskTest, ALongTaskDoesNotHoldUpADelayedOne) {
  for (int round = 0; round < 50; ++round) {
    std::latch delayed_ran(1), done(1);
    TaskScheduler scheduler;
    scheduler.Start(2);
    scheduler.Submit(MakeRef<TestTask>([&] { return delayed_ran.count_down(), false; }, 0.003f));
    // Holds one of the two workers until the delayed task has run, so the other must notice when
    // that is due.
    scheduler.Submit(MakeRef<TestTask>([&] {
      delayed_ran.wait();
      return done.count_down(), false;
    }));
    done.wait();
  }
}

TEST(AsyncTaskTest, NoTaskOfManyThreadsIsLost) {
  constexpr int kThreads = 4, kTasks = 500;
  std::latch all_ran(kThreads * kTasks);
  TaskScheduler scheduler;
  scheduler.Start(3);
  std::vector<std::thread> threads;
  for (int i = 0; i < kThreads; ++i) {
    threads.emplace_back([&] {
      for (int task = 0; task < kTasks; ++task) {
        const float delay = task % 3 * 0.001f;
        scheduler.Submit(MakeRef<TestTask>([&] { return all_ran.count_down(), false; }, delay));
        const auto cancelled = MakeRef<TestTask>([] { return true; }, delay);
        // Without a limit on repeats only Cancel ends this task, whether it finds it waiting or
        // running.
        cancelled->set_repeat_count(0);
        cancelled->Schedule(scheduler);
        cancelled->Cancel();
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  all_ran.wait();
}

}  // namespace
}  // namespace quorli
