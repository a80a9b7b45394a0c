/*
 * Keeps a list for each thread of the CS_Lock sites that it holds or awaits, and writes these
 * lists to a file together with a circle of waits, if one is found. Push adds a site, MarkHeld
 * marks it and Pop takes it out, all under g_mutex, a plain mutex that the tracer doesn't trace.
 * The helpers that read g_threads don't lock it themselves: their caller must hold g_mutex, as
 * Dump does.
 */
#include "kit/base/tasks/lock_tracer.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <map>
#include <mutex>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

constexpr size_t kMostSites = 32;

// A place where a thread holds or awaits a lock.
struct Site {
  const CS_Lock* lock;
  std::source_location place;
  bool held = false;
};
using Sites = std::vector<Site>;

std::atomic<bool> g_enabled = false;
std::mutex g_mutex;
// By thread, the newest site last.
std::map<pid_t, Sites> g_threads;

Sites::iterator NewestSite(Sites& sites, const CS_Lock& lock) {
  const auto newest = std::find_if(sites.rbegin(), sites.rend(),
                                   [&](const Site& site) { return site.lock == &lock; });
  // A reverse iterator's base() is one place behind the element that it stands for, hence the step
  // back.
  return newest == sites.rend() ? sites.end() : newest.base() - 1;
}

struct LockUse {
  pid_t owner = 0;
  // With one holder and two waiting threads this ends at 2, and recursion_count at 1.
  int count = -1;  // one less than all who hold or await it
  int recursion_count = 0;
};

LockUse UseOf(const CS_Lock* lock) {
  LockUse use;
  for (const auto& [thread, sites] : g_threads) {
    for (const Site& site : sites) {
      if (site.lock != lock) continue;
      ++use.count;
      if (!site.held) continue;
      ++use.recursion_count;
      use.owner = thread;
    }
  }
  return use;
}

std::string Describe(const Site& site) {
  const LockUse use = UseOf(site.lock);
  char lock[128];
  std::snprintf(lock, sizeof(lock),
                "CRITICAL_SECTION 0x%08zX (OwningThread=%d LockCount=%d RecursionCount=%d)",
                reinterpret_cast<uintptr_t>(site.lock), use.owner, use.count, use.recursion_count);
  return std::string(lock) + " call from " + site.place.file_name() + ", line " +
         std::to_string(site.place.line()) + "\r\n";
}

// Where the thread is blocked, or null.
const Site* AwaitedSite(pid_t thread) {
  const auto sites = g_threads.find(thread);
  // A thread waits for one lock at a time, and that is the one it noted last.
  const bool waits =
      sites != g_threads.end() && !sites->second.empty() && !sites->second.back().held;
  return waits ? &sites->second.back() : nullptr;
}

// Follows each thread to the one that it waits for, until a lock comes up for the second time.
Sites FindDeadlock() {
  for (const auto& [thread, sites] : g_threads) {
    Sites path;
    // If thread 1 holds A and awaits B while thread 2 holds B and awaits A, the path from thread 1
    // is B, A, B. Each step adds a new lock or returns, so the walk ends. It also ends at an owner
    // of 0, which has no sites.
    for (const Site* site = AwaitedSite(thread); site;
         site = AwaitedSite(UseOf(site->lock).owner)) {
      // Must be looked up before the push, or each site would find itself.
      const bool closes_circle = NewestSite(path, *site->lock) != path.end();
      path.push_back(*site);
      if (closes_circle) return path;
    }
  }
  return {};
}

std::string Report() {
  std::string report;
  int number = 0;
  for (const auto& [thread, sites] : g_threads) {
    // Threads that have left all their locks keep an empty list in the map.
    if (sites.empty()) continue;
    report +=
        "Call stack #" + std::to_string(++number) + " [Thread " + std::to_string(thread) + "]\r\n";
    for (auto site = sites.rbegin(); site != sites.rend(); ++site) report += Describe(*site);
    report += "\r\n";
  }
  const Sites deadlock = FindDeadlock();
  report += deadlock.empty() ? "Deadlock is not found.\r\n" : "Deadlock found! Call path: \r\n";
  for (const Site& site : deadlock) report += Describe(site);
  return report;
}

}  // namespace

void LockTracer::Enable() {
  const std::lock_guard lock(g_mutex);
  // While tracing is off Pop removes nothing, so lists from an earlier run may name locks that
  // were left long ago.
  g_threads.clear();
  g_enabled = true;
}

void LockTracer::Disable() { g_enabled = false; }

bool LockTracer::Dump(const std::string& path) {
  std::string report = "Call-stack tracing is disabled. No call stack info is dumped.\r\n";
  if (g_enabled) {
    // Covers only the making of the text. The file is written after the mutex is free, so that
    // threads taking locks don't wait for the disk.
    const std::lock_guard lock(g_mutex);
    report = Report();
  }
  File file(path, "wb");
  return file.WriteAll(report) && file.Close();
}

void LockTracer::Push(const CS_Lock& lock, const std::source_location& place) {
  if (!g_enabled) return;
  {
    const std::lock_guard guard(g_mutex);
    Sites& sites = g_threads[gettid()];
    if (sites.size() < kMostSites) {
      sites.push_back({&lock, place});
      return;
    }
  }
  DebugLog("Invalid CS_Lock::Lock(), the call stack is overflow!");
}

void LockTracer::MarkHeld(const CS_Lock& lock) {
  if (!g_enabled) return;
  const std::lock_guard guard(g_mutex);
  Sites& sites = g_threads[gettid()];
  const auto site = NewestSite(sites, lock);
  if (site != sites.end()) site->held = true;
}

void LockTracer::Pop(const CS_Lock& lock) {
  if (!g_enabled) return;
  const std::lock_guard guard(g_mutex);
  Sites& sites = g_threads[gettid()];
  // The newest site of this lock needn't be the last in the list, as guards may end in another
  // order than they began. There is none when the lock was taken before tracing was turned on.
  const auto site = NewestSite(sites, lock);
  if (site != sites.end()) sites.erase(site);
}

}  // namespace quorli
