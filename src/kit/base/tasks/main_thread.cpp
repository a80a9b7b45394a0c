/*
 * Hands work from any thread to the main one through a queue under a mutex. RunOnMainThread
 * appends and then wakes the main thread, and DrainMainThreadWork takes the work out piece by
 * piece. Work and the wake-up function run outside the mutex, which isn't recursive, so they may
 * call back into this queue.
 */
#include "kit/base/tasks/main_thread.h"

#include <atomic>
#include <cstdint>
#include <deque>
#include <mutex>
#include <thread>

namespace quorli {
namespace {

struct WorkQueue {
  std::mutex mutex;
  std::deque<std::function<void()>> work;
  uint64_t queued = 0;  // since the start of the program
  std::function<void()> wake_up;
};

// Never destroyed: workers may queue until the very end.
WorkQueue& Queue() {
  static WorkQueue& queue = *new WorkQueue;
  return queue;
}

// The oldest work, if it was queued as one of the first `limit`.
std::function<void()> TakeWork(uint64_t limit) {
  WorkQueue& queue = Queue();
  const std::lock_guard lock(queue.mutex);
  // The difference is how many have left the queue. With 5 queued and 2 remaining, 3 are gone, so
  // a limit of 5 still gives out the fourth. An empty queue also stops here, since no limit
  // exceeds `queued`.
  if (queue.queued - queue.work.size() >= limit) return nullptr;
  std::function<void()> work = std::move(queue.work.front());
  queue.work.pop_front();
  return work;
}

std::atomic<std::thread::id> g_main_thread;

}  // namespace

void RunOnMainThread(std::function<void()> work) {
  {
    WorkQueue& queue = Queue();
    const std::lock_guard lock(queue.mutex);
    queue.work.push_back(std::move(work));
    ++queue.queued;
  }
  WakeMainThread();
}

void DrainMainThreadWork() {
  uint64_t limit;
  {
    WorkQueue& queue = Queue();
    const std::lock_guard lock(queue.mutex);
    limit = queue.queued;
  }
  while (const std::function<void()> work = TakeWork(limit)) work();
}

void DropMainThreadWork() {
  // Declared before the lock, so the dropped work is destroyed after the unlock, and its
  // destructors may queue again without a deadlock.
  std::deque<std::function<void()>> dropped;
  const std::lock_guard lock(Queue().mutex);
  dropped.swap(Queue().work);
}

void WakeMainThread() {
  std::function<void()> wake_up;
  {
    const std::lock_guard lock(Queue().mutex);
    wake_up = Queue().wake_up;
  }
  if (wake_up) wake_up();
}

void SetMainThreadWakeUp(std::function<void()> wake_up) {
  const std::lock_guard lock(Queue().mutex);
  Queue().wake_up = std::move(wake_up);
}

void MarkMainThread() {
  std::thread::id nobody;
  // Succeeds only while the stored id is still that of no thread, so later calls change nothing.
  g_main_thread.compare_exchange_strong(nobody, std::this_thread::get_id());
}

bool IsMainThread() { return g_main_thread.load() == std::this_thread::get_id(); }

}  // namespace quorli
