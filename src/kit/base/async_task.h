#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <list>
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
    kWaiting,    // delayed, or new
    kPending,    // about to run
    kRunning,
    kDone,
    kCancelled,
    kRepeat,     // ran, and asked to run again
  };

  // How many runs are allowed; 0 or less is without limit.
  void set_repeat_count(int count);
  // Seconds until the run. A repeated run starts that long after the start of the one before.
  void set_delay(float seconds);

  State state() const;

  // False while the task is about to run or running.
  bool Schedule(TaskScheduler& scheduler);

  // The task does not run again. Waits while it is running, so the frame loop never calls this for a
  // task that may take long; a task may cancel itself.
  void Cancel();

 protected:
  // The work, on a thread of the scheduler. True asks to be run again.
  virtual bool Run() = 0;

 private:
  friend class TaskScheduler;
  // The builder of the scheduler decides what else a task keeps.
};

// Worker threads and one timer thread for delayed tasks.
class TaskScheduler {
 public:
  TaskScheduler();
  ~TaskScheduler();
  TaskScheduler(const TaskScheduler&) = delete;
  TaskScheduler& operator=(const TaskScheduler&) = delete;

  bool Start(int worker_count);
  // False when the scheduler does not run, or when the task is already queued somewhere.
  bool Submit(RefPtr<AsyncTask> task);
  // Waits for the running tasks; the queued ones are cancelled and released.
  void Stop();
  // Takes the task out of the queues; how many entries that were.
  int Remove(AsyncTask& task);
};

}  // namespace quorli
