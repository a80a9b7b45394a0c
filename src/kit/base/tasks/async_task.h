#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "kit/base/ref_countable.h"

namespace quorli {

class TaskScheduler;

// Work that must not run on the main thread: transfers, connects, decoding. Make one, set how often
// and when it runs, and submit it; the scheduler keeps it alive until it has run for the last time.
class AsyncTask : public RefCountable {
 public:
  enum class State {
    kWaiting,  // new, or delayed
    kPending,  // about to run
    kRunning,
    kDone,
    kCancelled,
    kRepeat,  // ran, and asked to run again
  };

  // How many runs a submission allows; 0 or less is without limit. This and the delay are set
  // before the task is submitted, or by its own run.
  void set_repeat_count(int count) { repeat_count_ = count; }
  // Seconds until the run. A repeated run starts that long after the start of the one before.
  void set_delay(float seconds);

  State state() const;

  // False while the task is queued or running.
  bool Schedule(TaskScheduler& scheduler);

  // The task does not run again. Waits while it is running, so the frame loop never calls this for
  // a task that may take long; a task may cancel itself.
  void Cancel();

 protected:
  // The work, on a thread of the scheduler. True asks to be run again.
  virtual bool Run() = 0;

 private:
  friend class TaskScheduler;
  using Clock = std::chrono::steady_clock;

  int repeat_count_ = 1;
  std::chrono::milliseconds delay_{0};

  State state_ = State::kWaiting;
  TaskScheduler* scheduler_ = nullptr;  // while queued or running
  Clock::time_point due_;
  int runs_ = 0;  // since it was submitted, when they are limited
  std::thread::id runner_;
  bool cancelled_ = false;  // during its run
  std::condition_variable run_ended_;
};

// A pool of worker threads. Tasks run in the order in which they become due.
class TaskScheduler {
 public:
  TaskScheduler() = default;
  ~TaskScheduler() { Stop(); }
  TaskScheduler(const TaskScheduler&) = delete;
  TaskScheduler& operator=(const TaskScheduler&) = delete;

  // At least one worker is started. False when the system has no thread left.
  bool Start(int worker_count);
  // False when the scheduler does not run, or when the task is already queued somewhere.
  bool Submit(RefPtr<AsyncTask> task);
  // The same for work that runs once, and that nobody will want to cancel.
  bool Submit(std::function<void()> work);
  bool IsRunning() const;
  // Waits for the running tasks; the queued ones are cancelled and released.
  void Stop();
  // Takes the task out of the queue; false when it isn't there.
  bool Remove(AsyncTask& task);

 private:
  friend class AsyncTask;

  bool Enqueue(const RefPtr<AsyncTask>& task, AsyncTask::Clock::time_point due);
  RefPtr<AsyncTask> TakeOut(AsyncTask& task);
  void Work();
  void RunTask(const RefPtr<AsyncTask>& task, std::unique_lock<std::mutex>& lock);

  bool running_ = false;
  std::vector<std::thread> workers_;
  std::multimap<AsyncTask::Clock::time_point, RefPtr<AsyncTask>> queue_;
  // Signalled when a worker should look at the queue again.
  std::condition_variable wake_;
};

}  // namespace quorli
