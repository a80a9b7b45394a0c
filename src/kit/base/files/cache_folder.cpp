#include "kit/base/files/cache_folder.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

struct CachedFile {
  timespec used;
  int64_t size = 0;
  std::filesystem::path path;
};

std::vector<CachedFile> ListFiles(const std::string& folder) {
  std::vector<CachedFile> files;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
    struct stat status;
    if (stat(entry.path().c_str(), &status) == 0 && S_ISREG(status.st_mode)) {
      files.push_back({status.st_atim, status.st_size, entry.path()});
    }
  }
  return files;
}

}  // namespace

bool CacheFolder::Save(const std::string& name, std::string_view content) {
  MakeRoom(content.size());
  return SaveFileAtomically(path_ + name, content);
}

// The time of its last change tells whether it must be read again, and stays.
void CacheFolder::MarkUsed(const std::string& file) {
  const timespec times[] = {{.tv_sec = 0, .tv_nsec = UTIME_NOW},
                            {.tv_sec = 0, .tv_nsec = UTIME_OMIT}};
  utimensat(AT_FDCWD, file.c_str(), times, 0);
}

// More than is needed, so that the next files find room without another look at the folder.
void CacheFolder::MakeRoom(int64_t size) {
  const std::lock_guard lock(mutex_);
  if (size_ && *size_ + size <= max_size_) {
    *size_ += size;
    return;
  }
  std::vector<CachedFile> files = ListFiles(path_);
  size_ = size;
  for (const CachedFile& file : files) *size_ += file.size;
  if (*size_ <= max_size_) return;
  std::ranges::sort(files, {}, [](const CachedFile& file) {
    return std::pair(file.used.tv_sec, file.used.tv_nsec);
  });
  for (const CachedFile& file : files) {
    if (*size_ <= max_size_ / 10 * 9) break;
    std::error_code error;
    if (std::filesystem::remove(file.path, error)) *size_ -= file.size;
  }
}

}  // namespace quorli
