/*
 * Takes the recursive mutex for a guard, with or without a time limit, and keeps LockTracer
 * informed: the site is noted before the wait, marked once the mutex is held, and removed before
 * the unlock.
 */
#include "kit/base/tasks/cs_lock.h"

#include <chrono>
#include <thread>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/lock_tracer.h"

namespace quorli {

bool CS_Lock::Lock(const std::source_location& site) {
  LockTracer::Push(*this, site);
  const bool held = Enter(site);
  if (held) LockTracer::MarkHeld(*this);
  return held;
}

void CS_Lock::Unlock(bool held) {
  LockTracer::Pop(*this);
  if (held) mutex_.unlock();
}

bool CS_Lock::Enter(const std::source_location& site) {
  if (timeout_ms_ == 0) {
    mutex_.lock();
    return true;
  }
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(timeout_ms_);
  // The mutex is tried before the clock is read, so one that came free during the last sleep is
  // still taken.
  while (!mutex_.try_lock()) {
    if (std::chrono::steady_clock::now() >= deadline) {
      DebugLog("CS_Lock::Lock() Try failed at file %s, line %u", site.file_name(), site.line());
      return false;
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}

}  // namespace quorli
