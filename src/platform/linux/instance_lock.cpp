/*
 * Finds out by a lock on a file whether another run uses the same writable folder, and lets a
 * later run ask the first to show its window. The file's content is the message: AskFirstToShow
 * writes a byte, and TakeShowRequest empties the file again.
 */
#include "platform/linux/instance_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "kit/base/debug_log.h"
#include "kit/base/digest.h"

namespace quorli {
namespace {

std::string LockFile(const std::string& writable_folder) {
  const char* runtime_folder = std::getenv("XDG_RUNTIME_DIR");
  if (!runtime_folder || *runtime_folder != '/') return writable_folder + "/quorli.app.lock";
  // The runtime folder is shared, so the digest keeps runs with different writable folders apart.
  return std::string(runtime_folder) + "/quorli.app-" + Md5Hex(writable_folder) + ".lock";
}

}  // namespace

InstanceLock::InstanceLock(const std::string& writable_folder) {
  const std::string path = LockFile(writable_folder);
  file_ = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (file_ < 0) DebugLog("%s: %s; a second start won't be noticed", path.c_str(), strerror(errno));
  // Only a lock held elsewhere makes this a later run; after any other error the program counts as
  // the first.
  is_first_ = file_ < 0 || flock(file_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
  if (is_first_) TakeShowRequest();  // of a run that has ended
}

InstanceLock::~InstanceLock() {
  if (file_ >= 0) close(file_);
}

void InstanceLock::AskFirstToShow() {
  if (pwrite(file_, "!", 1, 0) != 1) DebugLog("The running window can't be asked to show itself");
}

bool InstanceLock::TakeShowRequest() {
  struct stat status;
  return file_ >= 0 && fstat(file_, &status) == 0 && status.st_size > 0 && ftruncate(file_, 0) == 0;
}

}  // namespace quorli
