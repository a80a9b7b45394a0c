#include "kit/base/tasks/async_task.h"

#include <algorithm>
#include <system_error>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

// One lock for all schedulers and the states of all tasks: a task may go from one scheduler to
// another. It is held for moments only, never while a task runs or is destroyed.
std::mutex g_mutex;

class FunctionTask : public AsyncTask {
 public:
  explicit FunctionTask(std::function<void()> work) : work_(std::move(work)) {}

 private:
  bool Run() override {
    work_();
    return false;
  }

  const std::function<void()> work_;
};

}  // namespace

void AsyncTask::set_delay(float seconds) {
  constexpr float kLongest = 1e9f;
  delay_ = std::chrono::milliseconds(
      seconds > 0 ? static_cast<int64_t>(std::min(seconds, kLongest) * 1000.0) : 0);
}

AsyncTask::State AsyncTask::state() const {
  const std::lock_guard lock(g_mutex);
  return state_;
}

bool AsyncTask::Schedule(TaskScheduler& scheduler) {
  return scheduler.Submit(RefPtr<AsyncTask>(this));
}

void AsyncTask::Cancel() {
  RefPtr<AsyncTask> queued;  // Outlives the lock: it may be the last reference.
  std::unique_lock lock(g_mutex);
  if (!scheduler_) return;
  if (state_ != State::kRunning) {
    queued = scheduler_->TakeOut(*this);
    return;
  }
  cancelled_ = true;
  if (runner_ == std::this_thread::get_id()) return;
  run_ended_.wait(lock, [this] { return state_ != State::kRunning || !cancelled_; });
}

bool TaskScheduler::Start(int worker_count) {
  const std::lock_guard lock(g_mutex);
  if (running_) return true;
  try {
    for (int i = 0; i < std::max(worker_count, 1); ++i) workers_.emplace_back([this] { Work(); });
  } catch (const std::system_error& error) {
    DebugLog("Can't start worker %zu: %s", workers_.size() + 1, error.what());
  }
  running_ = !workers_.empty();
  return running_;
}

bool TaskScheduler::Submit(RefPtr<AsyncTask> task) {
  const std::lock_guard lock(g_mutex);
  if (!task || task->scheduler_) return false;
  task->runs_ = 0;
  return Enqueue(task, AsyncTask::Clock::now() + task->delay_);
}

bool TaskScheduler::Submit(std::function<void()> work) {
  return Submit(MakeRef<FunctionTask>(std::move(work)));
}

bool TaskScheduler::IsRunning() const {
  const std::lock_guard lock(g_mutex);
  return running_;
}

void TaskScheduler::Stop() {
  decltype(queue_) dropped;
  decltype(workers_) workers;
  {
    const std::lock_guard lock(g_mutex);
    running_ = false;
    dropped.swap(queue_);
    workers.swap(workers_);
    for (const auto& [due, task] : dropped) {
      task->state_ = AsyncTask::State::kCancelled;
      task->scheduler_ = nullptr;
    }
  }
  wake_.notify_all();
  for (std::thread& worker : workers) worker.join();
}

bool TaskScheduler::Remove(AsyncTask& task) {
  RefPtr<AsyncTask> removed;  // Outlives the lock: it may be the last reference.
  const std::lock_guard lock(g_mutex);
  if (task.scheduler_ == this) removed = TakeOut(task);
  return removed.IsSet();
}

bool TaskScheduler::Enqueue(const RefPtr<AsyncTask>& task, AsyncTask::Clock::time_point due) {
  if (!running_) return false;
  const auto now = AsyncTask::Clock::now();
  task->state_ = due > now ? AsyncTask::State::kWaiting : AsyncTask::State::kPending;
  task->due_ = std::max(due, now);
  task->scheduler_ = this;
  task->cancelled_ = false;
  queue_.emplace(task->due_, task);
  wake_.notify_one();
  return true;
}

RefPtr<AsyncTask> TaskScheduler::TakeOut(AsyncTask& task) {
  const auto entry =
      std::ranges::find(queue_, &task, [](auto& entry) { return entry.second.get(); });
  if (entry == queue_.end()) return nullptr;
  task.state_ = AsyncTask::State::kCancelled;
  task.scheduler_ = nullptr;
  return std::move(queue_.extract(entry).mapped());
}

void TaskScheduler::Work() {
  std::unique_lock lock(g_mutex);
  while (running_) {
    if (queue_.empty()) {
      wake_.wait(lock);
      continue;
    }
    const auto due = queue_.begin()->first;
    if (due > AsyncTask::Clock::now()) {
      wake_.wait_until(lock, due);
      continue;
    }
    RefPtr<AsyncTask> task = std::move(queue_.extract(queue_.begin()).mapped());
    // Somebody else has to watch over the rest now.
    if (!queue_.empty()) wake_.notify_one();
    RunTask(task, lock);
    lock.unlock();
    task.Release();
    lock.lock();
  }
}

void TaskScheduler::RunTask(const RefPtr<AsyncTask>& task, std::unique_lock<std::mutex>& lock) {
  task->state_ = AsyncTask::State::kRunning;
  task->runner_ = std::this_thread::get_id();
  lock.unlock();
  const bool wants_more = task->Run();
  lock.lock();

  task->scheduler_ = nullptr;
  task->run_ended_.notify_all();
  if (!wants_more || task->cancelled_) {
    task->state_ = AsyncTask::State::kDone;
    return;
  }
  task->state_ = AsyncTask::State::kRepeat;
  const bool was_last = task->repeat_count_ > 0 && ++task->runs_ >= task->repeat_count_;
  if (!was_last) Enqueue(task, task->due_ + task->delay_);
}

}  // namespace quorli
