#pragma once

#include <cstdint>
#include <mutex>
#include <source_location>

namespace quorli {

// The kit's recursive lock. It is held by a Guard and in no other way:
//
//   CS_Lock::Guard guard(lock_);
//
// Every guard knows the place in the source where it stands; the lock tracer lists these places
// when threads block each other.
class CS_Lock {
 public:
  // With a time-out in milliseconds, a guard that waits longer gives up; 0 waits without limit.
  explicit CS_Lock(uint32_t timeout_ms = 0) : timeout_ms_(timeout_ms) {}
  CS_Lock(const CS_Lock&) = delete;
  CS_Lock& operator=(const CS_Lock&) = delete;

  class [[nodiscard]] Guard {
   public:
    explicit Guard(CS_Lock& lock, std::source_location site = std::source_location::current())
        : lock_(lock), held_(lock.Lock(site)) {}
    ~Guard() { lock_.Unlock(held_); }
    Guard(const Guard&) = delete;
    Guard& operator=(const Guard&) = delete;

    // False only when a lock with a time-out was not obtained.
    bool held() const { return held_; }

   private:
    CS_Lock& lock_;
    const bool held_;
  };

 private:
  bool Lock(const std::source_location& site);
  void Unlock(bool held);
  bool Enter(const std::source_location& site);

  std::recursive_mutex mutex_;
  const uint32_t timeout_ms_;
};

}  // namespace quorli
