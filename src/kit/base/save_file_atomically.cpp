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
#include "kit/base/file_system.h"

namespace quorli {
namespace {

// A file under a name that nobody else has. It goes away unless it took its target's place. Each
// step leaves the reason of a failure in errno.
class TemporaryFile {
 public:
  ~TemporaryFile() {
    if (descriptor_ >= 0) close(descriptor_);
    if (!path_.empty()) unlink(path_.c_str());
  }

  // The file gets the rights of the one that it will replace.
  bool CreateBeside(const std::string& target) {
    struct stat old = {};
    const bool replaces = stat(target.c_str(), &old) == 0;
    const mode_t mode = replaces ? old.st_mode & 07777 : 0666;
    if (!Create(SplitPath(target).directory, mode)) return false;
    return !replaces || fchmod(descriptor_, mode) == 0;
  }

  bool Write(std::string_view content) {
    while (!content.empty()) {
      const ssize_t written = write(descriptor_, content.data(), content.size());
      if (written >= 0) {
        content.remove_prefix(written);
      } else if (errno != EINTR) {
        return false;
      }
    }
    return true;
  }

  bool SyncAndClose() {
    return fsync(descriptor_) == 0 && close(std::exchange(descriptor_, -1)) == 0;
  }

  bool MoveTo(const std::string& target) {
    if (std::rename(path_.c_str(), target.c_str()) != 0) return false;
    path_.clear();
    return true;
  }

 private:
  bool Create(const std::string& directory, mode_t mode) {
    static std::atomic<unsigned> counter;
    do {
      const std::string path =
          directory + "/.save-" + std::to_string(getpid()) + '-' + std::to_string(counter++);
      descriptor_ = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
      if (descriptor_ >= 0) path_ = path;
    } while (descriptor_ < 0 && errno == EEXIST);
    return descriptor_ >= 0;
  }

  int descriptor_ = -1;
  std::string path_;
};

// A link stays a link: what it leads to is replaced.
std::string FollowLinks(const std::string& path) {
  std::error_code missing;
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

}  // namespace

bool SaveFileAtomically(const std::string& path, std::string_view content) {
  const std::string target = FollowLinks(GetFileSystem().RealPath(path));
  TemporaryFile file;
  if (!file.CreateBeside(target) || !file.Write(content) || !file.SyncAndClose() ||
      !file.MoveTo(target)) {
    DebugLog("Can't save %s: %s", target.c_str(), std::strerror(errno));
    return false;
  }
  SyncDirectory(SplitPath(target).directory);
  return true;
}

}  // namespace quorli
