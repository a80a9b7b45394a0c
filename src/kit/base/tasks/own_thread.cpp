/*
 * Starts a detached thread for the work and turns a failed start into a log line and false.
 * Exceptions from the work itself aren't caught here.
 */
#include "kit/base/tasks/own_thread.h"

#include <system_error>
#include <thread>

#include "kit/base/debug_log.h"

namespace quorli {

bool RunOnOwnThread(std::function<void()> work) {
  try {
    std::thread(std::move(work)).detach();
    return true;
  } catch (const std::system_error& error) {
    DebugLog("No thread of its own: %s", error.what());
    return false;
  }
}

}  // namespace quorli
