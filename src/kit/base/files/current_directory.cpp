/*
 * Gives each thread a stack of directory overrides, keyed by the CurrentDirectory object's
 * address: Get and Set use the top level while a push is open, and the mutex-guarded shared_
 * otherwise.
 */
#include "kit/base/files/current_directory.h"

#include <map>
#include <vector>

#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

// What the calling thread changed since each of its pushes.
using ChangedDirectories = std::map<const CurrentDirectory*, std::string>;
thread_local std::vector<ChangedDirectories> pushed;

}  // namespace

std::string CurrentDirectory::Get() const {
  if (!pushed.empty()) {
    const auto own = pushed.back().find(this);
    if (own != pushed.back().end()) return own->second;
  }
  // A pushed level without its own entry still follows the shared folder, including changes by
  // other threads.
  std::lock_guard lock(mutex_);
  return shared_;
}

void CurrentDirectory::Set(std::string directory) {
  if (!pushed.empty()) {
    pushed.back()[this] = std::move(directory);
    return;
  }
  std::lock_guard lock(mutex_);
  shared_ = std::move(directory);
}

// A nested push starts with a copy of the outer level, so its changes vanish with the pop and the
// outer folder returns.
void PushDirectory() { pushed.push_back(pushed.empty() ? ChangedDirectories() : pushed.back()); }

void PopDirectory() {
  if (!pushed.empty()) pushed.pop_back();
}

}  // namespace quorli
