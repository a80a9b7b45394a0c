/*
 * Replaces a file in one step by writing a temporary one in the same folder and renaming it over
 * the target. The calls go Create, Write as often as needed, then Commit, and each passes its
 * result through Report, which logs a failure and tells the handler. descriptor_ and path_ show
 * what is still open or still lying on the disk, and the destructor cleans up by them.
 */
#include "kit/base/files/atomic_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

// A link stays a link: what it leads to is replaced.
std::string FollowLinks(const std::string& path) {
  std::error_code missing;
  // This fails for a file that doesn't exist yet; the path is then used as it came.
  const std::filesystem::path target = std::filesystem::canonical(path, missing);
  return missing ? path : target.string();
}

// Without this a power cut may bring the old file back. That one is whole too, so saving succeeded.
void SyncDirectory(const std::string& directory) {
  const int descriptor = open(directory.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0 || fsync(descriptor) != 0) {
    DebugLog("Can't sync the folder %s: %s", directory.c_str(), std::strerror(errno));
  }
  if (descriptor >= 0) close(descriptor);
}

std::function<void(const std::string&)>& FailureHandler() {
  static std::function<void(const std::string&)> handler;
  return handler;
}

}  // namespace

void SetSaveFailureHandler(std::function<void(const std::string& path)> handler) {
  FailureHandler() = std::move(handler);
}

AtomicFile::~AtomicFile() {
  if (descriptor_ >= 0) close(descriptor_);
  // path_ is set only from a successful open until the rename, so an abandoned save leaves no
  // temporary file behind.
  if (!path_.empty()) unlink(path_.c_str());
}

bool AtomicFile::Create(const std::string& path) {
  target_ = FollowLinks(GetFileSystem().RealPath(path));
  return Report(CreateBesideTarget());
}

bool AtomicFile::Write(std::string_view content) { return Report(WriteAll(content)); }

bool AtomicFile::Commit() {
  if (!Report(SyncAndMove())) return false;
  SyncDirectory(SplitPath(target_).directory);
  return true;
}

// The file gets a name that nobody else has, and the rights of the one that it will replace.
bool AtomicFile::CreateBesideTarget() {
  struct stat old = {};
  const bool replaces = stat(target_.c_str(), &old) == 0;
  const mode_t mode = replaces ? old.st_mode & 07777 : 0666;
  static std::atomic<unsigned> counter;
  do {
    const std::string path = SplitPath(target_).directory + "/.save-" + std::to_string(getpid()) +
                             '-' + std::to_string(counter++);
    // O_EXCL refuses a name that exists, perhaps left by an earlier process with the same id; the
    // loop then tries the next number.
    descriptor_ = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (descriptor_ >= 0) path_ = path;
  } while (descriptor_ < 0 && errno == EEXIST);
  // The umask also cuts the mode given to open: with 022, an old file's 0664 would become 0644.
  // fchmod restores it.
  return descriptor_ >= 0 && (!replaces || fchmod(descriptor_, mode) == 0);
}

bool AtomicFile::WriteAll(std::string_view content) {
  while (!content.empty()) {
    const ssize_t written = write(descriptor_, content.data(), content.size());
    if (written >= 0) {
      // write may take only a part, so the loop goes on with the rest.
      content.remove_prefix(written);
    } else if (errno != EINTR) {
      return false;
    }
  }
  return true;
}

bool AtomicFile::SyncAndMove() {
  // The content must reach the disk before the rename, or a crash could leave the target's name on
  // an incomplete file. descriptor_ becomes -1 even if close fails, so the destructor won't close
  // that number again.
  if (fsync(descriptor_) != 0 || close(std::exchange(descriptor_, -1)) != 0 ||
      std::rename(path_.c_str(), target_.c_str()) != 0) {
    return false;
  }
  path_.clear();
  return true;
}

bool AtomicFile::Report(bool succeeded) {
  if (succeeded) return true;
  has_failed_ = true;
  // The reason comes from errno, so nothing that changes it may come between the failure and this
  // call.
  DebugLog("Can't save %s: %s", target_.c_str(), std::strerror(errno));
  if (FailureHandler()) FailureHandler()(target_);
  return false;
}

bool SaveFileAtomically(const std::string& path, std::string_view content) {
  AtomicFile file;
  return file.Create(path) && file.Write(content) && file.Commit();
}

}  // namespace quorli
